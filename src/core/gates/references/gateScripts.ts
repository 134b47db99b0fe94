import { posix } from 'node:path';
import type { GateSpec } from '../../../shared/autopilot/gates';
import { safeRealpath } from '../../git/paths';
import { fileTargetsOf, MAKE_EXECUTABLES, MAKEFILE_NAMES, readMakeArguments, recipesOf } from './makeRecipes';
import { extractPkgManagerInvocation, PKG_MANAGERS, resolvePackageJsonScripts } from './packageScripts';
import { isSafeRelativeSubpath, joinInside, normalizeExecBasename } from './paths';
import { commandsOf } from './shellWords';
import {
  isWorkspaceFile,
  isWorkspaceFolder,
  lookInside,
  readWorkspaceFile,
  tryResolveWorkspaceFile,
} from './workspaceFiles';

const NODE_LIKE = new Set(['node', 'tsx', 'ts-node', 'bun', 'deno', 'npx']);
/** They run the first file that they are given. */
const INTERPRETERS = /^(?:(?:ba|da|k|z)?sh|node|tsx|ts-node|bun|deno|python[\d.]*|perl|ruby|php)$/;
const FOLDER_CHANGES = new Set(['cd', 'pushd', 'popd']);
const CD_OPTION = /^(?:--|-[LP]|\/d)$/i;
const UNREADABLE = /^[-/~]|[$`%]/;
/** A variable or a command at the beginning of a path, such as "$PWD/". */
const BEGINNING = /^(?=[$`%]).*(?:\$\w+|[`%)}])[\\/]*/s;
const DEEPEST_LEVEL = 6;
/** In bytes. What is larger is mostly data that a gate works on. */
const LARGEST_SHELL_SCRIPT = 250_000;

export type GateCommand = Pick<GateSpec, 'executable' | 'argv' | 'cwdRel'>;

export interface FoundCommand {
  /** The program and its arguments. */
  words: readonly string[];
  /** From the worktree's root. */
  folder: string;
}

/** Every file of the worktree that the gates' commands name, through package scripts and make recipes too. */
export function extractGateScriptRelPaths(root: string, gates: readonly GateCommand[]): Set<string> {
  return new Set(walkGates(root, gates).flatMap((walk) => [...walk.found]));
}

/** Where a file or folder would let a `make` behind a gate find its target "up to date", and check nothing. */
export function extractMakeTargetPaths(root: string, gates: readonly GateCommand[]): Set<string> {
  return new Set(walkGates(root, gates).flatMap((walk) => [...walk.makeTargets]));
}

/**
 * The programs that the gates, and the scripts and recipes behind them, call by name. In a shell's script files any word
 * may be one.
 */
export function extractGatePrograms(root: string, gates: readonly GateCommand[]): Set<string> {
  const walks = walkGates(root, gates);
  const called = walks.flatMap(({ commands }) => commands.map(({ words: [program = ''] }) => program));
  const inFiles = walks.flatMap(({ found }) => [...found].flatMap((path) => wordsOfShellScript(root, path)));
  return new Set([...called, ...inFiles].filter((program) => !program.includes('/')));
}

function wordsOfShellScript(root: string, path: string): string[] {
  const realRoot = safeRealpath(root);
  if ((lookInside(realRoot, path)?.size ?? 0) > LARGEST_SHELL_SCRIPT) return [];
  const text = readWorkspaceFile(realRoot, path);
  const isShellScript = /\.(?:ba|z)?sh$/.test(path) || /^#!.*sh\b/.test(text);
  return (isShellScript && text.match(/[\w.+/-]+/g)) || [];
}

/** The gates' own commands, and those of the scripts and recipes behind them. */
export function extractCommands(root: string, gates: readonly GateCommand[]): FoundCommand[] {
  return walkGates(root, gates).flatMap((walk) => walk.commands);
}

function walkGates(root: string, gates: readonly GateCommand[]): ReferenceWalk[] {
  const realRoot = safeRealpath(root);
  return gates.map(({ executable, argv, cwdRel }) => {
    const folder = isSafeRelativeSubpath(cwdRel) ? joinInside('', cwdRel) : '';
    const walk = new ReferenceWalk(realRoot);
    walk.collectCommandRefs([executable, ...argv], folder ?? '', 0);
    return walk;
  });
}

class ReferenceWalk {
  readonly found = new Set<string>();
  readonly makeTargets = new Set<string>();
  readonly commands: FoundCommand[] = [];
  private readonly visited = new Set<string>();

  constructor(private readonly root: string) {}

  collectCommandRefs(command: readonly string[], folder: string, level: number): void {
    if (level > DEEPEST_LEVEL) return;
    const [executable = '', ...args] = command;
    this.commands.push({ words: command, folder });
    const program = normalizeExecBasename(executable);
    const tryExtensions = NODE_LIKE.has(program);
    this.addFiles(command, folder, tryExtensions);
    // Outside its folder a command mostly names what it checks, such as sources to compile: only what it runs counts.
    const run = INTERPRETERS.test(program) ? args.find((arg) => !arg.startsWith('-')) : executable;
    const outside = run?.startsWith('../') && joinInside(folder, run);
    if (outside) this.addFiles([outside], '', tryExtensions);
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
    const rules = makefile ? readWorkspaceFile(this.root, makefile) : '';
    if (makefile) this.found.add(makefile);
    for (const target of fileTargetsOf(rules, targets)) {
      const path = joinInside(folder, target);
      if (path) this.makeTargets.add(path);
    }
    for (const recipe of recipesOf(rules, targets)) this.followScript(recipe, folder, level);
  }

  private followScript(script: string, folder: string, level: number): void {
    /** Undefined where it cannot be read from the script. That is mostly the script's own folder. */
    let place: string | undefined = folder;
    const around: (string | undefined)[] = [];
    for (const command of commandsOf(script)) {
      const [program = ''] = command;
      if (program === '(') around.push(place);
      else if (program === ')') place = around.pop();
      else if (FOLDER_CHANGES.has(program)) place = this.placeAfter(command, place, folder);
      else this.collectCommandRefs(command, place ?? folder, level + 1);
    }
  }

  private placeAfter([, ...words]: string[], place: string | undefined, own: string): string | undefined {
    const given = words.filter((word) => !CD_OPTION.test(word));
    const [goal = '~'] = given;
    if (!UNREADABLE.test(goal)) {
      const isAboveUnknown = place === undefined && goal.startsWith('..');
      return isAboveUnknown ? undefined : (joinInside(place ?? own, goal) ?? place);
    }
    const known = given.join(' ').replace(BEGINNING, '');
    const folder = known ? joinInside(own, known) : undefined;
    return folder !== undefined && isWorkspaceFolder(this.root, folder) ? folder : undefined;
  }

  private isFirstVisit(key: string): boolean {
    if (this.visited.has(key)) return false;
    this.visited.add(key);
    return true;
  }
}
