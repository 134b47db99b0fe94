import { posix } from 'node:path';
import { pythonText } from '../../projectModel/buildFiles/python';
import { hostSystem } from '../../projectModel/hostSystem';

/** A Python file as its own import would name it. */
export interface PythonModule {
  folder: string;
  text: string;
  /** The folder in which the search for it begins. */
  holder: string;
  name: string;
}

const FRAMEWORK = /\b(Flask|FastAPI|Starlette|Litestar)\(/;
const MADE = /^(\w+)\b[^=\n]*=\s*[\w.]*\b(?:Flask|FastAPI|Starlette|Litestar)\(/m;
/** It may consist of others. */
const NAMED = /^(app|application)\b[^=\n]*=[^=]/m;
/** Another file makes it. */
const TAKEN =
  /^(?:(app|application)\b[^=\n]*=\s*[\w.]*(?:create|make|get)_\w+\(|from\s+[\w.]+\s+import\b.*\b(app|application)\b)/m;
/** Whoever calls it gives it nothing. */
const MAKER = /^def ((?:create|make)_app)\((?:\)|[^,)]*=)/m;

/** How the application that a file defines is served by its framework; nothing when it defines none. */
export function serverStart({ folder, text, holder, name }: PythonModule, mayBeTaken: boolean): string {
  const own = FRAMEWORK.exec(text)?.[1];
  const taken = own || !mayBeTaken ? null : TAKEN.exec(text);
  const application = own ? (NAMED.exec(text) ?? MADE.exec(text))?.[1] : (taken?.[1] ?? taken?.[2]);
  const maker = own && MAKER.exec(text)?.[1];
  if (!application && !maker) return '';
  const framework = own ?? frameworkOf(folder);
  if (framework === 'Flask') {
    const path = holder === '.' ? name : posix.join(holder, name.replaceAll('.', '/'));
    return `python3 -m flask --app ${hostSystem.word(path)} run`;
  }
  const place = holder === '.' ? '' : `--app-dir ${hostSystem.word(holder)} `;
  const what = application ? `${hostSystem.word(name)}:${application}` : `--factory ${name}:${maker}`;
  return framework && `python3 -m uvicorn ${place}${what}`;
}

/** What a project uses whose application is made elsewhere. */
function frameworkOf(folder: string): string {
  const text = pythonText(folder, []);
  if (/\bflask\b/i.test(text)) return 'Flask';
  return /\b(fastapi|starlette|litestar|uvicorn)\b/i.test(text) ? 'FastAPI' : '';
}
