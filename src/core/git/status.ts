import { type GitRunOptions, runGit } from './runGit';

export interface StatusEntry {
  /** Two letters, such as " M" or "??". */
  code: string;
  path: string;
}

/** The repository's own settings may name a program for this, which would run as soon as a project is shown. */
export const NO_WATCHER = ['-c', 'core.fsmonitor=false'];

/** What git status reports in a folder, without taking locks that an agent at work there may need. */
export async function readStatus(
  folder: string,
  args: string[],
  limits: GitRunOptions,
): Promise<StatusEntry[] | undefined> {
  const run = await runGit(
    folder,
    [...NO_WATCHER, '--no-optional-locks', 'status', '--porcelain=v1', '-z', ...args],
    limits,
  );
  return run.ok ? parseStatus(run.stdout) : undefined;
}

export function parseStatus(text: string): StatusEntry[] {
  const entries: StatusEntry[] = [];
  const fields = text.split('\0').values();
  for (const field of fields) {
    if (field.length < 4) continue;
    const code = field.slice(0, 2);
    entries.push({ code, path: field.slice(3) });
    // A moved or copied file is followed by the place it came from.
    if (/[RC]/.test(code)) fields.next();
  }
  return entries;
}
