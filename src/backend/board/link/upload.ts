import { posix } from 'node:path';
import { sha256Large, sha256Text } from '../../../node/digest';
import type { CommandResult } from '../../../node/process/commandResult';
import { shellSingleQuote } from '../../process/quoting';
import { runOnBoard } from './boardShell';

// When the link breaks, the board's `cat` sees the end of its input and succeeds: only a digest tells a whole file.
// And it may hang on with the staging file open, so every upload begins with a new file.

export interface StagedUpload extends CommandResult {
  ok: boolean;
  hostSha256: string;
  /** When the board told none, why, so that all who name it tell of a full disk. */
  boardSha256: string;
}

/** Writes a file that the caller will move into its place. One that did not arrive whole is removed again. */
export async function uploadStaged(
  sshTarget: string,
  content: Uint8Array,
  staging: string,
  { timeout = 30, executable = false, alsoFolders = [] as string[] } = {},
): Promise<StagedUpload> {
  const file = shellSingleQuote(staging);
  const command = [
    `mkdir -p ${[posix.dirname(staging), ...alsoFolders].map(shellSingleQuote).join(' ')}`,
    `rm -f ${file}`,
    `cat > ${file}`,
    ...(executable ? [`chmod +x ${file}`] : []),
    flush(file),
    `sha256sum < ${file}`,
  ].join(' && ');
  const result = await runOnBoard(sshTarget, command, { timeout, input: content });
  const hostSha256 = await sha256Large(content);
  const boardSha256 = result.stdout.split(/\s/)[0] || result.stderr;
  const ok = result.rc === 0 && boardSha256 === hostSha256;
  if (!ok) await runOnBoard(sshTarget, `rm -f ${file}`, { timeout: 5 });
  return { ...result, ok, hostSha256, boardSha256 };
}

/** Replaces a file on the board in one command: with rc 0 it is the new one, and in any case it is whole. */
export function installOnBoard(
  sshTarget: string,
  content: Uint8Array | string,
  path: string,
  { timeout = 10, executable = false } = {},
): Promise<CommandResult> {
  const input = typeof content === 'string' ? Buffer.from(content) : content;
  return runOnBoard(sshTarget, checkedWrite(path, sha256Text(input), { executable }), { timeout, input });
}

/**
 * Shell text that replaces a file by its standard input, if that has the given digest. The file keeps its mode and
 * owner, and a link to it stays a link. It is one command, so `&&` and `<` may follow.
 */
export function checkedWrite(path: string, sha256: string, { executable = false } = {}): string {
  const steps = [
    'mkdir -p "$folder"',
    'rm -f "$stem".*',
    '{ [ ! -d "$file" ] || ! echo "$file is a directory" >&2; }',
    '{ [ ! -e "$file" ] || cp -p "$file" "$staging"; }',
    'cat > "$staging"',
    ...(executable ? ['chmod +x "$staging"'] : []),
    flush('"$staging"'),
    `{ ${hasDigest('"$staging"', sha256)} || ! echo "SHA-256 mismatch: $file" >&2; }`,
    'mv -f "$staging" "$file"',
  ];
  return `(
file=${shellSingleQuote(path)}
[ ! -L "$file" ] || file=$(readlink -f "$file") || exit 1
folder="\${file%/*}/"; stem="$folder.\${file##*/}.staging"; staging="$stem.$$"
${steps.join(' && ')} || { rm -f "$staging"; exit 1; }
)`;
}

/** Shell text that succeeds when a file, given as a shell word, has this digest. */
export function hasDigest(file: string, sha256: string): string {
  return `[ "$(sha256sum 2>/dev/null < ${file})" = ${shellSingleQuote(`${sha256}  -`)} ]`;
}

/** Shell text that brings a file, given as a shell word, onto the disk. An older `sync` knows no single files. */
export function flush(file: string): string {
  return `{ sync ${file} 2>/dev/null || sync; }`;
}

/** The digests of those of the files that are on the board; none when the board did not answer. */
export async function boardDigests(
  sshTarget: string,
  paths: readonly string[],
): Promise<Map<string, string>> {
  const each = 'do echo "$(sha256sum 2>/dev/null < "$file") $file"; done';
  const command = `for file in ${paths.map(shellSingleQuote).join(' ')}; ${each}`;
  const { stdout } = await runOnBoard(sshTarget, command, { timeout: 15 });
  const lines = [...stdout.matchAll(/^([0-9a-f]{64}) +- (.+)$/gm)];
  return new Map(lines.map(([, digest = '', path = '']) => [path, digest]));
}
