import { parseJsonFile } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { joinInside } from './paths';
import { readWorkspaceFile } from './workspaceFiles';

export const PKG_MANAGERS = new Set(['npm', 'pnpm', 'yarn', 'bun']);
const PKG_MANAGER_BUILTINS = new Set(
  `install i ci add remove rm uninstall update up init create publish pack link unlink exec dlx x audit
  outdated ls list info view config cache why version help login logout whoami prune dedupe rebuild`.split(
    /\s+/,
  ),
);

export interface PackageScripts {
  /** Of the `package.json`, from the worktree's root. */
  path: string;
  scripts: Map<string, string>;
}

export interface ScriptInvocation {
  script: string;
  folder: string;
  extraArgs: string[];
}

export function resolvePackageJsonScripts(realRoot: string, folder: string): PackageScripts | undefined {
  const path = joinInside(folder, 'package.json');
  if (!path) return undefined;
  try {
    const manifest: unknown = parseJsonFile(readWorkspaceFile(realRoot, path));
    if (!isPlainObject(manifest) || !isPlainObject(manifest.scripts)) return undefined;
    const scripts = new Map<string, string>();
    for (const [name, text] of Object.entries(manifest.scripts)) {
      if (typeof text === 'string' && text.trim()) scripts.set(name, text);
    }
    return { path, scripts };
  } catch {
    return undefined;
  }
}

/** Which script of which folder a package manager is asked to run. */
export function extractPkgManagerInvocation(
  manager: string,
  args: readonly string[],
  startFolder: string,
  realRoot: string,
): ScriptInvocation | undefined {
  const { folder, positional, passedOn } = readArguments(args, startFolder);
  const [first, ...rest] = positional;
  if (first === undefined) return undefined;
  const invoke = (script: string, extra: string[]) => ({
    script,
    folder,
    extraArgs: [...extra, ...passedOn],
  });
  if (first === 'run' || first === 'run-script') return rest[0] ? invoke(rest[0], rest.slice(1)) : undefined;
  if (['test', 't', 'tst'].includes(first)) return invoke('test', rest);
  if (['start', 'stop', 'restart'].includes(first)) return invoke(first, rest);
  const mayBeScript = (manager === 'pnpm' || manager === 'yarn') && !PKG_MANAGER_BUILTINS.has(first);
  return mayBeScript && resolvePackageJsonScripts(realRoot, folder)?.scripts.has(first)
    ? invoke(first, rest)
    : undefined;
}

function readArguments(args: readonly string[], startFolder: string) {
  const waiting = [...args];
  const positional: string[] = [];
  let folder = startFolder;
  for (let arg = waiting.shift(); arg !== undefined && arg !== '--'; arg = waiting.shift()) {
    const named = ['--prefix', '-C', '--cwd'].includes(arg)
      ? waiting.shift()
      : /^--(?:prefix|cwd)=(.+)$/s.exec(arg)?.[1];
    if (named !== undefined) folder = joinInside(folder, named) ?? folder;
    else if (['-w', '--workspace', '--filter'].includes(arg)) waiting.shift();
    else if (!arg.startsWith('-')) positional.push(arg);
  }
  return { folder, positional, passedOn: waiting };
}
