/*
 * Reads makefiles as plain text, without running `make`. A command's arguments are first reduced
 * to a folder and its targets; the targets then select either the recipe lines to look through or
 * the names that `make` would take for files. An empty list of targets stands for the default one
 * in both cases.
 */
import { posix } from 'node:path';
import { joinInside } from './paths';

export const MAKE_EXECUTABLES = new Set(['make', 'gmake']);
export const MAKEFILE_NAMES = ['Makefile', 'makefile', 'GNUmakefile'];

export const isMakefile = (path: string) => MAKEFILE_NAMES.includes(posix.basename(path));

export function readMakeArguments(args: readonly string[], startFolder: string) {
  const waiting = [...args];
  const targets: string[] = [];
  let folder = startFolder;
  for (let arg = waiting.shift(); arg !== undefined; arg = waiting.shift()) {
    // Each `-C` builds on the one before, so `-C a -C b` ends in `a/b`; a step out of the worktree
    // is ignored.
    if (arg === '-C') folder = joinInside(folder, waiting.shift() ?? '') ?? folder;
    else if (!arg.startsWith('-') && !arg.includes('=')) targets.push(arg);
  }
  return { folder, targets };
}

/** The recipe lines of those targets, or of the default one. Variables and includes are not expanded. */
export function recipesOf(makefile: string, targets: readonly string[]): string[] {
  const recipes: string[] = [];
  let isWanted = false;
  let hasDefault = false;
  for (const line of makefile.split(/\r?\n/)) {
    const begun = recipes.at(-1);
    // Checked before all else: a continued line belongs to the recipe even if it looks like a
    // target.
    if (begun?.endsWith('\\')) {
      recipes.splice(-1, 1, `${begun.slice(0, -1)} ${line.trim()}`);
      continue;
    }
    const target = /^([\w.-]+)[ \t]*:/.exec(line)?.[1];
    if (target) {
      // After `.PHONY: all`, which the dot rules out, `all:` becomes the default; `hasDefault`
      // keeps later targets from being taken too.
      isWanted = targets.length > 0 ? targets.includes(target) : !hasDefault && !target.startsWith('.');
      if (isWanted) hasDefault = true;
    } else if (isWanted && line.startsWith('\t')) {
      recipes.push(line.trim().replace(/^[@+-]+/, ''));
    } else if (line.trim() && !line.startsWith('#')) {
      isWanted = false;
    }
  }
  return recipes;
}

/** Those targets, or the default one, and all that they need made: where a file of that name makes `make` do nothing. */
export function fileTargetsOf(makefile: string, targets: readonly string[]): string[] {
  const rules = rulesOf(makefile);
  const made = new Set(rules.flatMap(({ names }) => names));
  const usual = [...made].filter((name) => !name.startsWith('.')).slice(0, 1);
  const reached = new Set(targets.length > 0 ? targets : usual);
  // A Set's loop also visits names added during it, so needs of needs are followed, and a cycle
  // ends because no name enters twice.
  for (const target of reached) {
    const needs = rules.filter(({ names }) => names.includes(target)).flatMap((rule) => rule.needs);
    for (const need of needs) if (made.has(need)) reached.add(need);
  }
  const phony = rules.filter(({ names }) => names.includes('.PHONY')).flatMap(({ needs }) => needs);
  return [...reached].filter((target) => !phony.includes(target));
}

export function hasRule(makefile: string, target: string): boolean {
  return rulesOf(makefile).some(({ names }) => names.includes(target));
}

function rulesOf(makefile: string): { names: string[]; needs: string[] }[] {
  // Continued lines are joined first, as needs may span several. The lookahead rejects `FILES :=
  // x:y`. A rule without needs yields `['']`, which equals no target name.
  return Array.from(
    makefile.replace(/\\\r?\n/g, ' ').matchAll(/^([^\s#:=][^#:=\n]*)::?(?!=)([^#;=\n]*)/gm),
    ([, names = '', needs = '']) => ({ names: names.trim().split(/\s+/), needs: needs.trim().split(/\s+/) }),
  );
}
