import { posix } from 'node:path';
import type { GateSpec } from '../../../shared/autopilot/gates';
import { safeRealpath } from '../../git/paths';
import { MAKE_EXECUTABLES, MAKEFILE_NAMES, readMakeArguments, recipesOf } from './makeRecipes';
import { extractPkgManagerInvocation, PKG_MANAGERS, resolvePackageJsonScripts } from './packageScripts';
import { isSafeRelativeSubpath, joinInside, normalizeExecBasename } from './paths';
import { commandsOf } from './shellWords';
import { isWorkspaceFile, readWorkspaceFile, tryResolveWorkspaceFile } from './workspaceFiles';

const NODE_LIKE = new Set(['node', 'tsx', 'ts-node', 'bun', 'deno', 'npx']);
const DEEPEST_LEVEL = 6;

export type GateCommand = Pick<GateSpec, 'executable' | 'argv' | 'cwdRel'>;

/** Every file of the worktree that the gates' commands name, through package scripts and make recipes too. */
export function extractGateScriptRelPaths(root: string, gates: readonly GateCommand[]): Set<string> {
  const realRoot = safeRealpath(root);
  const found = new Set<string>();
  for (const { executable, argv, cwdRel } of gates) {
    const folder = isSafeRelativeSubpath(cwdRel) ? joinInside('', cwdRel) : '';
    new ReferenceWalk(realRoot, found).collectCommandRefs([executable, ...argv], folder ?? '', 0);
  }
  return found;
}

class ReferenceWalk {
  private readonly visited = new Set<string>();

  constructor(
    private readonly root: string,
    private readonly found: Set<string>,
  ) {}

  collectCommandRefs(command: readonly string[], folder: string, level: number): void {
    if (level > DEEPEST_LEVEL) return;
    const [executable = '', ...args] = command;
    const program = normalizeExecBasename(executable);
    this.addFiles(command, folder, NODE_LIKE.has(program));
    if (PKG_MANAGERS.has(program)) this.followPackageScript(program, args, folder, level);
    else if (MAKE_EXECUTABLES.has(program)) this.followMake(args, folder, level);
  }

  private addFiles(words: readonly string[], folder: string, tryExtensions: boolean): void {
    for (const word of words) {
      const file = tryResolveWorkspaceFile(this.root, folder, word, tryExtensions);
      if (file) this.found.add(file);
    }
  }

  private followPackageScript(manager: string, args: string[], from: string, level: number): void {
    const invocation = extractPkgManagerInvocation(manager, args, from, this.root);
    const manifest = invocation && resolvePackageJsonScripts(this.root, invocation.folder);
    if (!invocation || !manifest) return;
    const { script, folder, extraArgs } = invocation;
    this.found.add(manifest.path);
    this.addFiles(extraArgs, folder, true);
    for (const name of [`pre${script}`, script, `post${script}`]) {
      const text = manifest.scripts.get(name);
      if (text && this.isFirstVisit(`pkg:${folder}:${name}`)) this.followScript(text, folder, level);
    }
  }

  private followMake(args: string[], from: string, level: number): void {
    const { folder, targets } = readMakeArguments(args, from);
    if (!this.isFirstVisit(`make:${folder}:${targets.join(' ')}`)) return;
    const makefile = MAKEFILE_NAMES.map((name) => posix.join(folder, name)).find((path) =>
      isWorkspaceFile(this.root, path),
    );
    if (!makefile) return;
    this.found.add(makefile);
    for (const recipe of recipesOf(readWorkspaceFile(this.root, makefile), targets)) {
      this.followScript(recipe, folder, level);
    }
  }

  private followScript(script: string, folder: string, level: number): void {
    for (const command of commandsOf(script)) this.collectCommandRefs(command, folder, level + 1);
  }

  private isFirstVisit(key: string): boolean {
    if (this.visited.has(key)) return false;
    this.visited.add(key);
    return true;
  }
}
