/*
 * Gives terminals names that do not collide within one project or folder. Sessions are first
 * grouped by a scope key; within a group, existing names are claimed before suffixed and numbered
 * ones are looked for, all against one set of taken keys. Results come back in the order of the
 * input.
 */
import type { WorkspaceSession } from '../../../shared/workspace';

type Scoped = Pick<WorkspaceSession, 'projectId' | 'projectFolder' | 'cwd'>;

/** Two names are the same when only letter case or outer blanks differ. */
export const nameKey = (name: string) => name.trim().toLowerCase();

/** Names are unique within a project, or within a folder for sessions without one. */
export function projectScopeKey(session: Scoped): string {
  const projectId = session.projectId?.trim();
  // The prefixes keep a project id from ever equalling a folder path.
  if (projectId) return `id:${projectId}`;
  const folder = normalizeScopePath(session.projectFolder?.trim() || session.cwd.trim());
  return folder ? `path:${folder}` : 'default';
}

function normalizeScopePath(path: string): string {
  // `C:\Work\` and `c:/work` give the same key; paths without a drive letter keep their case.
  const normalized = path.replaceAll('\\', '/').replace(/\/+$/, '');
  return /^[a-z]:/i.test(normalized) ? normalized.toLowerCase() : normalized;
}

/** The name that a session without one will get. */
export function nextProjectDefaultTitle(sessions: readonly WorkspaceSession[], scope: Scoped): string {
  const key = projectScopeKey(scope);
  const taken = new Set(sessions.filter((s) => projectScopeKey(s) === key).map((s) => nameKey(s.title)));
  return firstFree(1, (n) => `#${n}`, taken).name;
}

/** Gives every session a name of its own within its project; names that did not change keep theirs first. */
export function uniqueTerminalNames(
  next: readonly WorkspaceSession[],
  previous: readonly WorkspaceSession[],
): WorkspaceSession[] {
  const before = new Map(previous.map((session) => [session.id, session.title]));
  const names = new Map<WorkspaceSession, string>();
  for (const group of groupByScope(next)) nameGroup(group, before, names);
  return next.map((session) => {
    const title = names.get(session) ?? session.title;
    // A padded title also differs from its trimmed form, so it gets a new record.
    return title === session.title ? session : { ...session, title };
  });
}

function groupByScope(sessions: readonly WorkspaceSession[]): Iterable<WorkspaceSession[]> {
  const groups = new Map<string, WorkspaceSession[]>();
  for (const session of sessions) {
    const key = projectScopeKey(session);
    const group = groups.get(key);
    if (group) group.push(session);
    else groups.set(key, [session]);
  }
  return groups.values();
}

function nameGroup(
  group: WorkspaceSession[],
  before: Map<string, string>,
  names: Map<WorkspaceSession, string>,
): void {
  const taken = new Set<string>();
  const take = (session: WorkspaceSession, name: string) => {
    taken.add(nameKey(name));
    names.set(session, name);
  };
  const named = group.filter((session) => session.title.trim() !== '');
  const unchanged = named.filter((session) => before.get(session.id) === session.title);
  const changed = named.filter((session) => before.get(session.id) !== session.title);
  const duplicates: WorkspaceSession[] = [];
  // Unchanged names claim first; a rename to a name in use becomes the duplicate.
  for (const session of [...unchanged, ...changed]) {
    const name = session.title.trim();
    if (taken.has(nameKey(name))) duplicates.push(session);
    else take(session, name);
  }
  // Suffixes wait until all plain names are claimed: `x`, `x`, `x (2)` becomes `x`, `x (3)`, `x
  // (2)`.
  for (const session of duplicates) {
    take(session, firstFree(2, (n) => `${session.title.trim()} (${n})`, taken).name);
  }
  // Blank titles come last and the count runs on: blank, `#1`, blank becomes `#2`, `#1`, `#3`.
  let number = 1;
  for (const session of group.filter((candidate) => candidate.title.trim() === '')) {
    const free = firstFree(number, (n) => `#${n}`, taken);
    take(session, free.name);
    number = free.number + 1;
  }
}

function firstFree(start: number, make: (n: number) => string, taken: Set<string>) {
  // Ends because `taken` is finite and `make` gives another name for each number.
  for (let number = start; ; number += 1) {
    const name = make(number);
    if (!taken.has(nameKey(name))) return { name, number };
  }
}
