import { open, stat } from 'node:fs/promises';
import { resolve, win32 } from 'node:path';
import { MAX_GOAL_CHARS } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';

const MAX_FILES = 5;
const MAX_FILE_BYTES = 65_536;
const MAX_CONTEXT_CHARS = 32_000;

const ONLY_AGENT_GOAL = 'Goal supplied by the user:';
const ONLY_GLOBAL_GOAL = 'Global workspace goal supplied by the user:';
const AGENT_GOAL = 'Agent-specific goal (HIGH PRIORITY — overrides the global goal whenever they conflict):';
const GLOBAL_GOAL =
  'Global workspace goal (lower priority — follow only where compatible with the agent-specific goal):';

const TEXT_FILE_RE = /^(?!\w+:\/\/).*\.(?:md|txt|markdown)$/i;
const PATH_RE = /^(?:[a-z]:|\.{1,2})?[\\/]/i;
/** A Chinese sentence goes on without a blank, right behind a file's ending. */
const AFTER_NAME_RE = /(?:(?<=\.\w+)\P{ASCII}.*|[.,;:!?)\]}'"，。；：！？、）」]+)$/u;

export interface Goals {
  agentGoal?: string;
  globalGoal?: string;
  /** The end of the agent's goal, when that is a plan. Nobody has typed it: it names no files and has no limits. */
  lockedPlan?: string;
  cwd: string;
  /**
   * Comes with a goal that runs: the files that it has named so far. What its agents do to them must keep nobody from
   * looking at their work, so nothing fails any more, and what cannot be given is only named.
   */
  filesSoFar?: Set<string>;
}

interface Section {
  header: string;
  goal: string;
  /** What the user has written of it. */
  typed: string;
}

/**
 * The goals with the files that they name, as a reviewer is given them. Reviewers compare two readings to see whether
 * the goal has changed meanwhile. Fails with a reason for the user.
 */
export async function readCombinedGoalContext({
  agentGoal = '',
  globalGoal = '',
  lockedPlan = '',
  cwd,
  filesSoFar,
}: Goals): Promise<string> {
  const [own, global] = [agentGoal.trim(), globalGoal.trim()];
  const typed = own.slice(0, own.length - lockedPlan.length).trim();
  const all = [
    { header: global ? AGENT_GOAL : ONLY_AGENT_GOAL, goal: own, typed },
    { header: own ? GLOBAL_GOAL : ONLY_GLOBAL_GOAL, goal: global, typed: global },
  ];
  const sections = all.filter(({ goal }) => goal !== '');
  if (filesSoFar) return describeSections(sections, cwd, filesSoFar);
  const context = await readSections(sections, cwd);
  if (context.length - lockedPlan.length > MAX_CONTEXT_CHARS) {
    throw new Error(say('Combined goal text exceeds {max} characters', { max: MAX_CONTEXT_CHARS }));
  }
  return context;
}

/** "@name" anywhere, or a goal that is nothing but a path. */
export function extractGoalReferences(goal: string): string[] {
  return findReferences(goal).map(({ name }) => name);
}

export async function readReferencedGoalFile(path: string, reference: string): Promise<string> {
  // Opening a pipe would wait for ever.
  if (!(await stat(path)).isFile())
    throw new Error(say('Goal reference is not a regular file: {name}', { name: reference }));
  const file = await open(path, 'r');
  try {
    const opened = await file.stat();
    if (!opened.isFile() || opened.size > MAX_FILE_BYTES) {
      throw new Error(say('Goal file must be a text file of at most 64 KiB: {name}', { name: reference }));
    }
    const { buffer, bytesRead } = await file.read(Buffer.alloc(MAX_FILE_BYTES + 1), 0, MAX_FILE_BYTES + 1, 0);
    const bytes = buffer.subarray(0, bytesRead);
    if (bytesRead > MAX_FILE_BYTES || bytes.includes(0)) {
      throw new Error(say('Goal file is too large or is not text: {name}', { name: reference }));
    }
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } finally {
    await file.close();
  }
}

async function readSections(sections: Section[], cwd: string): Promise<string> {
  if (sections.some(({ typed }) => typed.length > MAX_GOAL_CHARS)) {
    throw new Error(say('Goal exceeds {max} characters', { max: MAX_GOAL_CHARS }));
  }
  const files = await findFiles(sections, cwd);
  if (files.size > MAX_FILES) throw new Error(say('Use at most five goal file references'));
  const texts = sections.map(textOf);
  for (const [path, { name, section }] of files) {
    texts[section] += blockOf(path, await readReferencedGoalFile(path, name));
  }
  return texts.join('\n\n');
}

/** As much of the same as can be had. */
async function describeSections(sections: Section[], cwd: string, filesSoFar: Set<string>): Promise<string> {
  const texts = sections.map(textOf);
  let filesLeft = MAX_FILES;
  let room = MAX_CONTEXT_CHARS - sections.reduce((sum, { typed }) => sum + typed.length, 0);
  for (const [path, { name, section }] of await findFiles(sections, cwd, filesSoFar)) {
    filesSoFar.add(path);
    const block = await readReferencedGoalFile(path, name).then(
      (text) => blockOf(path, text),
      () => undefined,
    );
    if (block && filesLeft > 0 && block.length <= room) {
      texts[section] += block;
      filesLeft -= 1;
      room -= block.length;
    } else texts[section] += `\nReferenced file, not shown here: ${path} (${await stateOf(path, block)})`;
  }
  return texts.join('\n\n');
}

async function stateOf(path: string, block: string | undefined): Promise<string> {
  const found = await stat(path).catch(() => undefined);
  if (!found) return 'it is gone';
  if (found.isDirectory()) return 'it is a folder';
  return block || found.size > MAX_FILE_BYTES ? 'it is too long' : 'it is no readable text';
}

function textOf({ header, goal }: Section): string {
  return `${header}\n${goal}`;
}

function blockOf(path: string, text: string): string {
  return `\nReferenced file: ${path}\n<<< goal file >>>\n${text}\n<<< end goal file >>>`;
}

/** By path. A file belongs to the first goal that names it. */
async function findFiles(sections: Section[], cwd: string, filesSoFar?: Set<string>) {
  const files = new Map<string, { name: string; section: number }>();
  for (const [section, { typed }] of sections.entries()) {
    for (const reference of findReferences(typed)) {
      const name = await meantFile(reference, cwd, filesSoFar);
      if (name !== undefined && !files.has(pathOf(name, cwd)))
        files.set(pathOf(name, cwd), { name, section });
    }
  }
  return files;
}

interface Reference {
  name: string;
  isQuoted: boolean;
}

function findReferences(goal: string): Reference[] {
  const marked = Array.from(
    goal.matchAll(/(?<!\S)@(?:"([^"]+)"|'([^']+)'|(\S+))/g),
    ([, double, single, bare]) => ({
      name: double ?? single ?? bare ?? '',
      isQuoted: bare === undefined,
    }),
  );
  if (marked.length > 0) return marked;
  const [, double, single, bare] = /^(?:"([^"\r\n]+)"|'([^'\r\n]+)'|(\S+))$/.exec(goal.trim()) ?? [];
  const name = double ?? single ?? bare ?? '';
  return PATH_RE.test(name) || TEXT_FILE_RE.test(name) ? [{ name, isQuoted: bare === undefined }] : [];
}

/** "@anna" and "@angular/core" name no file, and the comma in "@plan.md, then test" is not part of one. */
async function meantFile(
  { name, isQuoted }: Reference,
  cwd: string,
  filesSoFar = new Set<string>(),
): Promise<string | undefined> {
  if (isQuoted) return name;
  const isThere = async (path: string) => !(await isMissing(pathOf(path, cwd)));
  const withoutRest = name.replace(AFTER_NAME_RE, '');
  // In "must contain an @." the dot is no folder.
  if (withoutRest === '') return undefined;
  const bare = (await isThere(name)) ? name : withoutRest;
  if (TEXT_FILE_RE.test(bare) || filesSoFar.has(pathOf(bare, cwd))) return bare;
  // "/review" is a command of the agent, and "@/lib/store" an import, also where the system has a folder "/lib".
  if (bare.startsWith('/')) return (await isFile(bare)) ? bare : undefined;
  return PATH_RE.test(bare) || (await isThere(bare)) ? bare : undefined;
}

function pathOf(name: string, cwd: string): string {
  return win32.isAbsolute(name) ? name : resolve(cwd, name);
}

function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
}

function isMissing(path: string): Promise<boolean> {
  return stat(path).then(
    () => false,
    ({ code }: NodeJS.ErrnoException) => ['ENOENT', 'ENOTDIR', 'ENAMETOOLONG'].includes(code ?? ''),
  );
}
