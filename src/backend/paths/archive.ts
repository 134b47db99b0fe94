import { mkdir, mkdtemp, readdir, realpath, rm } from 'node:fs/promises';
import { dirname, join, posix, relative } from 'node:path';
import { renamePatiently } from '../../node/patiently';
import type { CommandResult } from '../../node/process/commandResult';
import { runCommand } from '../../node/process/runCommand';
import { hasSymlinkSegment, isInside } from './containment';

export type ExtractionResult = { ok: true; extractedDir: string } | { ok: false; error: string };

export interface ExtractionOptions {
  /** The one folder, relative to the archive's root, under which every member must lie. */
  expectedTopDir?: string;
  /** Limit of each run of `tar`. */
  timeoutMs?: number;
}

/**
 * Extracts a tar archive so that no member can land outside the destination: the listing is checked before anything
 * is written, and what was written is checked in a staging folder before it is moved into place.
 */
export async function safeExtractArchive(
  archive: string,
  destination: string,
  { expectedTopDir, timeoutMs = 30_000 }: ExtractionOptions = {},
): Promise<ExtractionResult> {
  if (!archive || hasSymlinkSegment(destination, dirname(destination))) {
    return refuse('Refusing archive extraction into symlinked destination directory.');
  }
  await mkdir(destination, { recursive: true });
  const root = await realpath(destination);
  const tar = (...args: string[]) => runTar(args, timeoutMs / 1000);

  const listing = await tar('-tf', archive);
  if (listing.rc !== 0) return refuse(`Failed to inspect archive: ${listing.stderr}`);
  const members = lines(listing.stdout);
  const memberError = checkMembers(members, expectedTopDir);
  if (memberError) return refuse(memberError);

  const details = await tar('-tvf', archive);
  if (details.rc !== 0) return refuse(`Failed to inspect archive metadata: ${details.stderr}`);
  for (const line of lines(details.stdout)) {
    const error = checkEntry(line, members, expectedTopDir);
    if (error) return refuse(error);
  }

  const staging = await mkdtemp(join(root, '.extract-'));
  try {
    const extraction = await tar('-xf', archive, '-C', staging);
    if (extraction.rc !== 0) return refuse(`Archive extraction failed: ${extraction.stderr}`);
    const treeError = await verifyStagingTreeNoEscapingSymlinks(staging, staging, expectedTopDir);
    if (treeError) return refuse(treeError);
    return await moveIntoPlace(staging, root, expectedTopDir);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

/** The cleaned name of an archive member, or nothing for a name that could lead elsewhere. */
export function isSafeArchiveMemberPath(name: string): string | undefined {
  if (/^\/|[\0\\]/.test(name)) return undefined;
  const cleaned = name.replace(/^\.\//, '').replace(/\/+$/, '');
  return cleaned.split('/').some((segment) => ['', '.', '..'].includes(segment)) ? undefined : cleaned;
}

/** Whether a link of an archive points to something inside it. Hard links are named from the archive's root. */
export function isSafeLinkTargetWithinRoot(
  member: string,
  target: string,
  type: 'l' | 'h',
  expectedTopDir?: string,
): boolean {
  if (target === '' || /^\/|[\0\\]/.test(target)) return false;
  const end = posix.normalize(type === 'h' ? target : posix.join(posix.dirname(member), target));
  if (['', '.', './', '..'].includes(end) || end.startsWith('../') || end.startsWith('/')) return false;
  return isUnder(end, expectedTopDir);
}

/** Looks at what an extraction really made. Answers what is wrong with it, or nothing. */
export async function verifyStagingTreeNoEscapingSymlinks(
  staging: string,
  realStaging: string,
  expectedTopDir = '',
): Promise<string | undefined> {
  const anchor = join(realStaging, expectedTopDir);
  const checkFolder = async (folder: string): Promise<string | undefined> => {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name);
      const name = relative(staging, path);
      if (entry.isSymbolicLink()) {
        const end = await realpath(path).catch(() => undefined);
        if (end === undefined) return `Archive contains dangling symlink '${name}'.`;
        if (!isInside(anchor, end)) return `Archive symlink escapes target root: ${name}`;
      } else if (entry.isDirectory()) {
        const error = await checkFolder(path);
        if (error) return error;
      } else if (!entry.isFile()) {
        return `Archive contains unsupported non-file entry '${name}'.`;
      }
    }
    return undefined;
  };
  return checkFolder(staging);
}

function runTar(args: string[], timeout: number): Promise<CommandResult> {
  // Under the C locale tar escapes names that are not ASCII, and the names would no longer match. Macs have no C.UTF-8.
  const LC_ALL = process.platform === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8';
  return runCommand(['tar', ...args], { timeout, env: { ...process.env, LC_ALL } });
}

function checkMembers(members: string[], topDir?: string): string | undefined {
  if (members.length === 0) return 'Archive contains no entries.';
  for (const member of members) {
    const cleaned = isSafeArchiveMemberPath(member);
    if (cleaned === undefined) return `Unsafe archive entry path rejected: '${member}'.`;
    if (!isUnder(cleaned, topDir)) {
      return `Archive entry '${member}' is outside expected root '${topDir}'.`;
    }
  }
  return undefined;
}

/** Checks one line of the verbose listing: the first letter is the kind, a link's target stands at the end. */
function checkEntry(line: string, members: string[], topDir?: string): string | undefined {
  const type = line.charAt(0);
  if ('cbpD'.includes(type)) return `Archive contains forbidden special device/FIFO entry: ${line}`;
  if (type !== 'l' && type !== 'h') return undefined;

  const separator = [' -> ', ' link to '].find((text) => line.includes(text));
  if (separator === undefined) return `Unrecognized archive link entry: ${line}`;
  const at = line.lastIndexOf(separator);
  const member = memberNamedBy(line.slice(0, at), members);
  const cleaned = member && isSafeArchiveMemberPath(member);
  const target = line.slice(at + separator.length);
  return cleaned && isSafeLinkTargetWithinRoot(cleaned, target, type, topDir)
    ? undefined
    : `Archive link escapes extraction root: ${line}`;
}

/** Names may hold blanks, so the longest member that ends the text is the one that is meant. */
function memberNamedBy(prefix: string, members: string[]): string | undefined {
  return members
    .filter((member) => prefix.endsWith(` ${member}`) || prefix.endsWith(` ${member}/`))
    .reduce<string | undefined>(
      (best, member) => (member.length > (best?.length ?? 0) ? member : best),
      undefined,
    );
}

async function moveIntoPlace(staging: string, root: string, topDir?: string): Promise<ExtractionResult> {
  const names = topDir === undefined ? await readdir(staging) : [topDir];
  for (const name of names) {
    const place = join(root, name);
    if (hasSymlinkSegment(place, root)) {
      return refuse(
        `Destination path${topDir === undefined ? ` '${name}' contains` : ' contains'} a symbolic link.`,
      );
    }
    await rm(place, { recursive: true, force: true });
    await mkdir(dirname(place), { recursive: true });
    await renamePatiently(join(staging, name), place, 10_000);
  }
  return { ok: true, extractedDir: topDir === undefined ? root : join(root, topDir) };
}

const refuse = (error: string): ExtractionResult => ({ ok: false, error });

const isUnder = (path: string, topDir?: string) =>
  topDir === undefined || path === topDir || path.startsWith(`${topDir}/`);

const lines = (output: string) =>
  output
    .split(/\r?\n/)
    .map((line) => line.trimEnd())
    .filter((line) => line !== '');
