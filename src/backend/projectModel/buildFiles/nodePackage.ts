import { join } from 'node:path';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonValue } from '../../../shared/settings/records';
import { readJsonRecord } from '../../paths/jsonRecords';

/** What a package.json says, as far as it can be understood. */
export interface NodePackage {
  name: string;
  main: string;
  /** The programs that the package installs: name to file. Without names of their own they are named "". */
  programs: [name: string, file: string][];
  scripts: ReadonlySet<string>;
  /** The script that Node is started with; empty when something else is started. */
  startFile: string;
  dependencies: ReadonlySet<string>;
  /** What it turns out to be by its dependencies: a program with windows, a page for browsers, a server. */
  uses: { electron: boolean; page: boolean; server: boolean };
  /** It says with which tools it may be worked on. */
  hasDevEngines: boolean;
  isWorkspace: boolean;
  /** It offers code to other packages, and nothing in it is started by itself. */
  isLibrary: boolean;
}

const ELECTRON = ['electron', 'electron-vite', 'electron-builder', '@electron-forge/cli'];
const PAGES = ['react', 'react-dom', 'vue', 'svelte'];
const SERVERS = ['express', 'fastify', 'hono', 'koa', '@nestjs/core'];

export function readNodePackage(folder: string): NodePackage {
  const { name, main, bin, workspaces, ...description } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const scripts = new Set(namesOf(description.scripts));
  const dependencies = new Set([
    ...namesOf(description.dependencies),
    ...namesOf(description.devDependencies),
  ]);
  const startFile = startFileOf(description.scripts);
  // Without a page or a command, what Node is started with serves something; "server.mjs" serves a page.
  const isPlainService = !['', 'server.mjs'].includes(startFile) && !bin && !workspaces;
  // The tests of a service may need Vite too; then no script calls it.
  const isViteForTests = dependencies.has('vitest') && !/\bvite\b/.test(JSON.stringify(description.scripts));
  const usesOneOf = (names: string[]) => names.some((dependency) => dependencies.has(dependency));
  return {
    name: text(name),
    main: text(main).trim().replace(/^\.\//, ''),
    programs: isJsonObject(bin)
      ? Object.entries(bin).map(([program, file]) => [program, text(file)])
      : bin
        ? [['', text(bin)]]
        : [],
    scripts,
    startFile,
    dependencies,
    uses: {
      electron: usesOneOf(ELECTRON),
      page: usesOneOf(PAGES) || (dependencies.has('vite') && !isViteForTests),
      server: usesOneOf(SERVERS) || isPlainService,
    },
    hasDevEngines: description.devEngines !== undefined,
    isWorkspace: Boolean(workspaces),
    isLibrary:
      [main, description.module, description.exports, description.types].some(Boolean) &&
      !['start', 'dev', 'serve', 'preview'].some((script) => scripts.has(script)),
  };
}

/** No command is longer, and a search in a longer one could take minutes. */
const MAX_COMMAND = 2000;

function startFileOf(scripts: JsonValue | undefined): string {
  const start = isJsonObject(scripts) ? text(scripts.start).slice(0, MAX_COMMAND) : '';
  return /\bnode(?:[ \t]+-\S+)*[ \t]+(?:\.\/)?([\w./-]+\.[cm]?js)\b/.exec(start)?.[1] ?? '';
}

const namesOf = (value: JsonValue | undefined) => (isJsonObject(value) ? Object.keys(value) : []);
const text = (value: JsonValue | undefined) => (value ? String(value) : '');
