import { join, posix } from 'node:path';
import { makefileOutput } from './makefile';
import { textIfReadable } from './readText';

/** Whether a "configure" script makes the project's makefiles. `has` tells what files its folder has. */
export function usesAutotools(has: (name: string) => boolean): boolean {
  return has('configure.ac') || has('configure.in') || (has('configure') && has('Makefile.in'));
}

export interface AutotoolsProject {
  packageName?: string;
  /** Where its programs lie after a build, relative to the project. */
  programs: string[];
}

export function readAutotoolsProject(folder: string): AutotoolsProject {
  const description = ['configure.ac', 'configure.in']
    .map((name) => textIfReadable(join(folder, name)))
    .join('\n');
  const [, quoted, plain] = /^[ \t]*AC_INIT\(\s*(?:\[([^\][]*)\]|([\w.+-]+))/m.exec(description) ?? [];
  const programs = installedPrograms(folder);
  const output = makefileOutput(textIfReadable(join(folder, 'Makefile.in')));
  return {
    packageName: (quoted ?? plain)?.trim() || undefined,
    programs: programs.length > 0 || !output ? programs : [output],
  };
}

const MAX_DEPTH = 4;
/** Folders that name each other in many ways would be read for ever. */
const MAX_FOLDERS = 500;

/** The programs that the makefiles of a folder, and of the folders that they add, install. */
function installedPrograms(folder: string, path = '', depth = 0, seen = new Set<string>()): string[] {
  if (seen.has(path) || seen.size === MAX_FOLDERS) return [];
  seen.add(path);
  const text = textIfReadable(join(folder, path, 'Makefile.am'));
  const own = listIn(text, 's?bin_PROGRAMS').map((name) => posix.join(path, name));
  const inner = depth < MAX_DEPTH ? listIn(text, 'SUBDIRS') : [];
  const further = inner.flatMap((name) => installedPrograms(folder, posix.join(path, name), depth + 1, seen));
  return [...new Set([...own, ...further])];
}

/** The plain names in the values of a variable. */
function listIn(text: string, variable: string): string[] {
  const lines = text.replace(/#.*$/gm, '').replace(/\\\r?\n/g, ' ');
  const values = [...lines.matchAll(new RegExp(`^[ \\t]*${variable}[ \\t]*\\+?=(.*)$`, 'gm'))];
  const words = values.flatMap(([, value = '']) => value.trim().split(/\s+/));
  return [...new Set(words)].filter((word) => /^\w[\w./-]*$/.test(word) && !word.includes('..'));
}
