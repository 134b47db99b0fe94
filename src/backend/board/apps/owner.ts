import { statSync } from 'node:fs';
import { join } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { shellSingleQuote } from '../../process/quoting';
import { homeOf, type Owner, shortName } from './projectIdentity';
import { appOf, type BoardRegistry, entriesOf } from './registry';

/** Whether a project may replace what an entry stands for. What was adopted is no project's. */
export async function isOwnEntry(entry: JsonObject, owner: Owner): Promise<boolean> {
  const path = trimmed(entry.project_path);
  if (!path) return true;
  if (!entry.project_computer) return isOwnOldEntry(path, trimmed(entry.project_host), owner);

  const isSame = (name: keyof Owner) => owner[name] !== '' && entry[name] === owner[name];
  if (!isSame('project_computer')) return isSame('project_remote');
  if (isSame('project_home') || isSame('project_folder')) return true;
  // Moved to another disk, or the next checkout on a build server.
  return isSame('project_remote') && isGone(path) && isGone(trimmed(entry.project_home));
}

/** Older builds tell the path and at most the computer's name. A folder that is gone may be another computer's. */
async function isOwnOldEntry(path: string, host: string, owner: Owner): Promise<boolean> {
  const mayBeFromHere = !host || shortName(host) === shortName(owner.project_host);
  return mayBeFromHere && !isGone(path) && (await homeOf(path)) === owner.project_home;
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
    const [tool, app, path] = [join(backendState.SKILL_SCRIPT_DIR, 'board_tool.mjs'), id, binary].map(
      shellSingleQuote,
    );
    const handOver = `node ${tool} app-ctl --action adopt --app ${app} --path ${path}`;
    return `${foreignText(entry, owner)} Nothing was replaced. Give this target an id and a target_bin_path of its own. Only if both are the same project, hand the program over and deploy again: ${handOver}`;
  }
  return undefined;
}

/** Says whose it is. */
export function foreignText(entry: JsonObject, owner: Owner): string {
  const { id, binary } = appOf(entry);
  const [path, home, host] = [entry.project_path, entry.project_home, entry.project_host].map(trimmed);
  const worktree = home && home !== path ? `, a worktree of ${home}` : '';
  const isFromHere = entry.project_computer
    ? entry.project_computer === owner.project_computer
    : host === owner.project_host;
  const place = host && !isFromHere ? ` on another computer, ${host}` : '';
  return `'${id}' (${binary}) on the board belongs to another project: ${path}${worktree}${place}.`;
}
