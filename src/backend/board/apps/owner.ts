import { statSync } from 'node:fs';
import { hostname } from 'node:os';
import { basename } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { resolveRealPath } from '../../paths/realPath';
import { shellSingleQuote } from '../../process/quoting';
import { appOf, type BoardRegistry, entriesOf } from './registry';

/** What a project leaves in its entries on the board, to be known again there. */
export type Owner = Awaited<ReturnType<typeof ownerOf>>;

export async function ownerOf(project: string) {
  return {
    project_id: basename(project),
    project_path: project,
    project_host: hostname(),
    project_origin: await originOf(project),
  };
}

/** The same in every worktree and clone of a project, and after a move; empty without a repository. */
async function originOf(project: string): Promise<string> {
  const ask = (...words: string[]) => runCommand(['git', ...words], { cwd: project, timeout: 10 });
  const [first, place] = await Promise.all([
    ask('rev-list', '--first-parent', '--max-parents=0', 'HEAD'),
    ask('rev-parse', '--show-prefix'),
  ]);
  return first.rc === 0 && place.rc === 0 ? `${first.stdout}:${place.stdout}` : '';
}

/** Whether a project may replace what an entry stands for. What was adopted is no project's. */
export async function isOwnEntry(entry: JsonObject, owner: Owner): Promise<boolean> {
  const path = trimmed(entry.project_path);
  if (!path || resolveRealPath(path) === resolveRealPath(owner.project_path)) return true;
  const isFromHere = [owner.project_host, ''].includes(trimmed(entry.project_host));
  // It was moved, or nobody could deploy it again.
  if (isFromHere && isGone(path)) return true;
  const origin = trimmed(entry.project_origin) || (isFromHere ? await originOf(path) : '');
  return origin !== '' && origin === owner.project_origin;
}

/** What another user of this computer has locked is there. */
function isGone(folder: string): boolean {
  try {
    return !statSync(folder, { throwIfNoEntry: false })?.isDirectory();
  } catch {
    return false;
  }
}

/**
 * Why a project may not put a program onto the board: two may have chosen the same id or path without knowing of each
 * other. Nothing when it may.
 */
export async function reasonAgainst(
  wanted: { id?: string; binary: string },
  owner: Owner,
  registry: BoardRegistry,
): Promise<string | undefined> {
  for (const entry of entriesOf(registry)) {
    const { id, binary } = appOf(entry);
    const isMeant = id === wanted.id || binary === wanted.binary;
    if (!isMeant || (await isOwnEntry(entry, owner))) continue;
    const handOver = `app-ctl --action adopt --app ${shellSingleQuote(id)} --path ${shellSingleQuote(binary)}`;
    return `${foreignText(entry, owner)} Nothing was replaced. Give this target an id and a target_bin_path of its own. Only if both are the same project, have the board tool hand the program over: ${handOver}`;
  }
  return undefined;
}

/** Says whose it is. */
export function foreignText(entry: JsonObject, owner: Owner): string {
  const { id, binary } = appOf(entry);
  const host = trimmed(entry.project_host);
  const place = host && host !== owner.project_host ? ` on ${host}` : '';
  return `'${id}' (${binary}) on the board belongs to another project: ${entry.project_path}${place}.`;
}
