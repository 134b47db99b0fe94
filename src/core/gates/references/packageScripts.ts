/*
 * Works out which script a package manager's arguments would start, in which folder, and with what
 * further arguments. Options are read first, then a named member is looked up from the folder they
 * lead to, and only then is the first positional word taken as a command or script name. What
 * cannot be placed gives undefined.
 */
import { posix } from 'node:path';
import { parseJsonObject, textList } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { joinInside } from './paths';
import { foldersIn, readWorkspaceFile } from './workspaceFiles';

export const PKG_MANAGERS = new Set(['npm', 'pnpm', 'yarn', 'bun']);
const PKG_MANAGER_BUILTINS = new Set(
  `install i ci add remove rm uninstall update up init create publish pack link unlink exec dlx x audit
  outdated ls list info view config cache why version help login logout whoami prune dedupe rebuild`.split(
    /\s+/,
  ),
);

/** With pnpm, "-w" only names the root. */
const MEMBER_OPTIONS = ['-w', '--workspace', '-F', '--filter'];
/**
 * These set the member to `*`, which is then looked up like a name and not expanded as a pattern.
 */
const ALL_MEMBERS = ['-ws', '--workspaces', '-r', '--recursive'];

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
  const found = readManifest(realRoot, folder)?.scripts;
  if (!isPlainObject(found)) return undefined;
  const scripts = new Map<string, string>();
  for (const [name, text] of Object.entries(found)) {
    // Blank and non-string entries are left out, so `has` answers only for scripts with text. A
    // Map also keeps inherited names such as `constructor` from passing for scripts.
    if (typeof text === 'string' && text.trim()) scripts.set(name, text);
  }
  return { path: posix.join(folder, 'package.json'), scripts };
}

function readManifest(realRoot: string, folder: string) {
  return parseJsonObject(readWorkspaceFile(realRoot, posix.join(folder, 'package.json')));
}

/** Which script of which folder a package manager is asked to run. */
export function extractPkgManagerInvocation(
  manager: string,
  args: readonly string[],
  startFolder: string,
  realRoot: string,
): ScriptInvocation | undefined {
  const { folder: start, member, positional, passedOn } = readArguments(manager, args, startFolder);
  // An unknown member gives undefined; falling back to `start` would report the root's script
  // instead.
  const folder = member === undefined ? start : findMember(realRoot, start, member);
  const [first, ...rest] = positional;
  if (first === undefined || folder === undefined) return undefined;
  const invoke = (script: string, extra: string[]) => ({
    script,
    folder,
    extraArgs: [...extra, ...passedOn],
  });
  // The name after `run` is not checked against the manifest, unlike the shorthand below.
  if (first === 'run' || first === 'run-script') return rest[0] ? invoke(rest[0], rest.slice(1)) : undefined;
  if (['test', 't', 'tst'].includes(first)) return invoke('test', rest);
  if (['start', 'stop', 'restart'].includes(first)) return invoke(first, rest);
  // `yarn build` may mean a script, but `yarn install` stays the manager's own command even where
  // a script has that name.
  const mayBeScript = (manager === 'pnpm' || manager === 'yarn') && !PKG_MANAGER_BUILTINS.has(first);
  return mayBeScript && resolvePackageJsonScripts(realRoot, folder)?.scripts.has(first)
    ? invoke(first, rest)
    : undefined;
}

function readArguments(manager: string, args: readonly string[], startFolder: string) {
  // `workspace web lint` becomes `-w web lint`, so the member is read by the same branch as the
  // option.
  const waiting = args[0] === 'workspace' ? ['-w', ...args.slice(1)] : [...args];
  const positional: string[] = [];
  let folder = startFolder;
  let member: string | undefined;
  for (let arg = waiting.shift(); arg !== undefined && arg !== '--'; arg = waiting.shift()) {
    const named = ['--prefix', '-C', '--cwd'].includes(arg)
      ? waiting.shift()
      : /^--(?:prefix|cwd)=(.+)$/s.exec(arg)?.[1];
    // A folder outside the worktree is ignored: `--prefix ../other` leaves the earlier one in
    // force.
    if (named !== undefined) folder = joinInside(folder, named) ?? folder;
    else if (MEMBER_OPTIONS.includes(arg) && `${manager} ${arg}` !== 'pnpm -w') member = waiting.shift();
    else if (!arg.startsWith('-')) positional.push(arg);
    // Not the root's own script, and which it is depends on the member.
    else if (ALL_MEMBERS.includes(arg)) member = '*';
    else member = /^--(?:workspace|filter)=(.+)$/s.exec(arg)?.[1] ?? member;
  }
  // The loop has removed `--` itself, so `run build -- a b` leaves `a b` here; without `--`
  // nothing is left.
  return { folder, member, positional, passedOn: waiting };
}

/** The folder of one package of several, which is called by its name or by its path. */
function findMember(realRoot: string, folder: string, member: string): string | undefined {
  const declared = readManifest(realRoot, folder)?.workspaces;
  const ofPnpm = readWorkspaceFile(realRoot, posix.join(folder, 'pnpm-workspace.yaml'));
  // `workspaces` may be a list or an object with `packages`. The YAML is matched line by line, so
  // `- 'web' # the shop` gives `web`.
  const patterns = [
    ...textList(isPlainObject(declared) ? declared.packages : declared),
    ...Array.from(ofPnpm.matchAll(/^\s*- *["']?([^"'\s]+)/gm), ([, pattern = '']) => pattern),
  ];
  const folders = patterns.flatMap((pattern) => {
    const place = joinInside(folder, pattern.replace(/\/?\*+$/, '')) ?? '';
    return pattern.endsWith('*') ? foldersIn(realRoot, place) : [place];
  });
  const path = joinInside(folder, member);
  // Only declared folders count. Since `joinInside` has cleaned the path, `./web` equals `web`; a
  // manifest is read only where the path differs.
  return folders.find((one) => one === path || readManifest(realRoot, one)?.name === member);
}
