import { rm, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { DEBUG_APP_LOG_FILENAME } from '../runtime/runtimeFolder';
import {
  contextTurns,
  DEBUG_CONTEXT_FILENAME,
  DEBUG_SCREENSHOT_FILENAME,
  type RuntimePlace,
  runtimeFile,
  runtimePlace,
} from './contextFiles';

export interface CleanOptions {
  /** Who cleans, and why; only answered. */
  reason?: string;
  target_id?: string;
  /** A program that still runs goes on writing its log. */
  keep_live_app_log?: boolean;
}

export type DebugCleanResult =
  { ok: true; project_dir: string; reason: string; removed_files: string[] } | { ok: false; error: string };

/** Removes what is recorded about the last failure. Logs of builds stay. */
export async function clean_debug_runtime(
  projectDir: string,
  options: CleanOptions = {},
): Promise<DebugCleanResult> {
  const place = runtimePlace(projectDir, options.target_id);
  return contextTurns.take(join(place.root, place.rel), () => cleanContext(place, options));
}

/** The same for one that has the folder's turn already. */
export async function cleanContext(
  place: RuntimePlace,
  { reason = 'manual', keep_live_app_log }: CleanOptions,
): Promise<DebugCleanResult> {
  const { root, rel, folder } = place;
  if (!folder) {
    return { ok: false, error: `Refusing to clean unsafe or symlinked runtime directory: ${rel}` };
  }
  const names = [
    DEBUG_CONTEXT_FILENAME,
    DEBUG_SCREENSHOT_FILENAME,
    ...(keep_live_app_log ? [] : [DEBUG_APP_LOG_FILENAME]),
  ];
  const removed_files: string[] = [];
  for (const name of names) {
    const file = runtimeFile(place, name);
    if (file && isFile(file) && (await succeeds(rm(file)))) removed_files.push(`${rel}/${name}`);
  }
  // Refused, as it should be, when something is left in it.
  await succeeds(rmdir(folder));
  return { ok: true, project_dir: root, reason, removed_files };
}

const succeeds = (work: Promise<void>) =>
  work.then(
    () => true,
    () => false,
  );
