import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { LaunchBlocker } from '../../../shared/answers/desktop';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { firstText } from '../../debug/runtime/projectFacts';
import { requireHostExecution, type TargetExecutionScope } from '../../host/executionScope';
import { LIVE_INSPECTOR_LANGS } from '../../host/runner/liveInspector';
import { isInside } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { declaredTargets } from '../../projectModel/manifest/readManifest';

/** A command that starts a program with a DevTools port, which stands for "{port}". */
export interface LaunchPlan {
  ok: true;
  template: string;
  source: string;
  display: string;
}

type NoPlan = { ok: false } & LaunchBlocker;

const PORT_OPTION = '--remote-debugging-port={port}';
const ENTRY_MODULE = 'electron-main.mjs';

export function planOf(template: string, source: string): LaunchPlan {
  return { ok: true, template, source, display: template.replaceAll('{port}', '<port>') };
}

export function resolve_launch_plan(scope: TargetExecutionScope): LaunchPlan | NoPlan {
  requireHostExecution(scope);
  const { workDir, rootDir, spec } = scope;
  const folders = collectAncestorDirsWithinRoot(workDir, rootDir);
  const hasEntry = isFile(join(workDir, ENTRY_MODULE));
  const mayInherit = hasEntry || LIVE_INSPECTOR_LANGS.has(trimmed(spec?.lang));
  const packages = (mayInherit ? folders : [workDir]).map(packageIn).filter(isJsonObject);
  const own = packageIn(workDir);
  const depending = packages.find(hasElectronDep);
  if (!depending) {
    const error =
      packages.length > 0
        ? 'package.json does not depend on electron.'
        : 'No package.json found; this is not an Electron project.';
    return { ok: false, code: 'not_electron', error };
  }
  if (!folders.some((folder) => existsSync(join(folder, 'node_modules', 'electron')))) {
    const error = 'Dependencies are not installed. Run `npm install` in the project first.';
    return { ok: false, code: 'needs_install', error, install_cmd: 'npm install' };
  }
  const byEntry = hasEntry ? planOf(`npx electron ${ENTRY_MODULE} ${PORT_OPTION}`, ENTRY_MODULE) : undefined;
  const plan =
    configuredPlan(scope, own ?? depending) ?? (own ? (scriptPlan(own) ?? mainPlan(own)) : byEntry);
  const error =
    'No Electron dev script found. Add a `dev` script to package.json or set applications[0].dev_cmd in ipc-deploy.json (use {port} for the DevTools port).';
  return plan ?? { ok: false, code: 'no_dev_cmd', error };
}

function collectAncestorDirsWithinRoot(start: string, root: string): string[] {
  return isInside(root, start, false)
    ? [start, ...collectAncestorDirsWithinRoot(dirname(start), root)]
    : [start];
}

function packageIn(folder: string): JsonObject | undefined {
  const file = join(folder, 'package.json');
  return isFile(file) ? (readJsonRecord(file) ?? {}) : undefined;
}

function hasElectronDep({ dependencies, devDependencies }: JsonObject): boolean {
  return [dependencies, devDependencies].some((list) => isJsonObject(list) && 'electron' in list);
}

function configuredPlan(
  { spec, rootDir, workDir, targetId }: TargetExecutionScope,
  pkg: JsonObject,
): LaunchPlan | undefined {
  const entries = declaredTargets(rootDir).filter(isJsonObject);
  const command =
    trimmed(spec?.dev_cmd) || trimmed(spec?.run_cmd) || (workDir === rootDir && trimmed(entries[0]?.dev_cmd));
  if (!command) return undefined;
  const script = scriptOf(pkg, /^npm(?:\.cmd)?\s+(?:run\s+)?([\w:-]+)(?:\s|$)/.exec(command)?.[1] ?? '');
  const entry = entries.find(({ id }) => id === targetId);
  // A command that was only guessed may start the page's server without a window.
  const isGuessed = !firstText('dev_cmd', entry) && !firstText('run_cmd', entry);
  const better = isGuessed && script && !script.includes('electron') && scriptPlan(pkg);
  if (better) return better;
  const isDirect = /\belectron(\.exe)?["']?\s/.test(command) && !command.includes('electron-vite');
  const option = optionForScript(script) || (isDirect ? ` ${PORT_OPTION}` : '');
  return planOf(command.includes('{port}') ? command : command + option, 'ipc-deploy.json dev_cmd');
}

function scriptPlan(pkg: JsonObject): LaunchPlan | undefined {
  const name = ['dev', 'start'].find((each) => scriptOf(pkg, each).includes('electron'));
  return name
    ? planOf(`npm run ${name}${optionForScript(scriptOf(pkg, name))}`, `package.json scripts.${name}`)
    : undefined;
}

function mainPlan({ main }: JsonObject): LaunchPlan | undefined {
  return trimmed(main) ? planOf(`npx electron . ${PORT_OPTION}`, 'package.json main') : undefined;
}

const scriptOf = ({ scripts }: JsonObject, name: string) =>
  isJsonObject(scripts) ? trimmed(scripts[name]) : '';

/** electron-vite takes the port from its environment. */
function optionForScript(script: string): string {
  if (script.includes('electron-forge')) return ` -- -- ${PORT_OPTION}`;
  return script.includes('electron') && !script.includes('electron-vite') ? ` -- ${PORT_OPTION}` : '';
}
