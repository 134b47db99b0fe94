import { posix } from 'node:path';
import { partsWithoutSources } from '../../../shared/projects/typeScriptParts';
import { extractCommands, type FoundCommand, type GateCommand } from './gateScripts';
import { joinInside, normalizeExecBasename } from './paths';
import { isWorkspaceFile, readWorkspaceFile } from './workspaceFiles';

const COMPILERS = new Set(['tsc', 'vue-tsc']);
/** What may stand before a compiler's name and still runs it in the same folder. */
const RUNNERS = new Set('npx bunx npm pnpm yarn bun node exec x -- --no --no-install -y --yes'.split(' '));

/** Whether all that a gate has `tsc` look at is a `tsconfig.json` that names no file and only refers to others. */
export function looksAtNoSource(root: string, gate: GateCommand): boolean {
  const checks = extractCommands(root, [gate]).flatMap(typeCheckIn);
  return checks.length > 0 && checks.every((check) => isIdle(root, check));
}

/** The arguments of the compiler, and its folder. */
function typeCheckIn({ words, folder }: FoundCommand): FoundCommand[] {
  const at = words.findIndex((word) => !RUNNERS.has(normalizeExecBasename(word)));
  return COMPILERS.has(normalizeExecBasename(words[at] ?? ''))
    ? [{ words: words.slice(at + 1), folder }]
    : [];
}

function isIdle(root: string, { words, folder }: FoundCommand): boolean {
  if (words.some((word) => /^--?b(?:uild)?$|\.[cm]?[jt]sx?$/i.test(word))) return false;
  const option = words.findIndex((word) => /^--?p(?:roject)?$/i.test(word));
  const named = option < 0 ? undefined : joinInside(folder, words[option + 1] ?? '');
  const places = named === undefined ? foldersAround(folder) : [named];
  const config = places
    .flatMap((place) => [place, posix.join(place, 'tsconfig.json')])
    .find((path) => isWorkspaceFile(root, path));
  return config !== undefined && partsWithoutSources(readWorkspaceFile(root, config)) !== undefined;
}

/** The folder itself first, the root last. */
function foldersAround(folder: string): string[] {
  const names = folder.split('/');
  return [...names.map((_, left) => names.slice(0, names.length - left).join('/')), ''];
}
