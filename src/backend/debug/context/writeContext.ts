import { join } from 'node:path';
import { replaceJsonFile } from '../../../node/replaceFile';
import { isDir, isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { _ensure_debug_runtime_dir } from '../runtime/runtimeFolder';
import {
  contextTurns,
  DEBUG_CONTEXT_FILENAME,
  DEBUG_SCREENSHOT_FILENAME,
  type RuntimePlace,
  runtimeFile,
  runtimePlace,
  saveScreenshot,
} from './contextFiles';
import { type DebugContext, type DebugFacts, describeFailure } from './record';

export interface DebugWriteRequest extends DebugFacts {
  /** A picture of the program's window. */
  screenshot_b64?: string;
  /** Without a new picture the last one still shows what is meant. */
  keep_screenshot?: boolean;
  /** The same for the element that the user picked. */
  keep_ui_selection?: boolean;
}

export type DebugWriteResult =
  { ok: true; context_path: string; rel_path: string; context: DebugContext } | { ok: false; error: string };

/** Records a failure in the project. The record before it is gone: only the last one counts. */
export async function write_debug_context(
  projectDir: string,
  request: DebugWriteRequest,
): Promise<DebugWriteResult> {
  const place = runtimePlace(projectDir, request.target_id);
  return contextTurns.take(join(place.root, place.rel), () => writeContext(place, request));
}

/** The same for one that has the folder's turn already. */
export async function writeContext(
  place: RuntimePlace,
  request: DebugWriteRequest,
): Promise<DebugWriteResult> {
  const { root, rel } = place;
  if (!isDir(root)) return { ok: false, error: `Project directory not found: ${root}` };
  await _ensure_debug_runtime_dir(root, request.target_id);
  const file = runtimeFile(place, DEBUG_CONTEXT_FILENAME);
  const screenshot = runtimeFile(place, DEBUG_SCREENSHOT_FILENAME);
  if (!file || !screenshot) {
    return { ok: false, error: 'Refusing to write debug context through a symbolic link.' };
  }
  const { screenshot_b64, keep_screenshot, keep_ui_selection, ...facts } = request;
  if (facts.ui_selection === undefined && keep_ui_selection) {
    facts.ui_selection = readJsonRecord(file)?.ui_selection;
  }
  const hasScreenshot = screenshot_b64
    ? await saveScreenshot(place, screenshot_b64)
    : keep_screenshot && isFile(screenshot);
  const screenshotPath = hasScreenshot ? `${rel}/${DEBUG_SCREENSHOT_FILENAME}` : null;
  const context = await describeFailure(root, facts, screenshotPath);
  await replaceJsonFile(file, context);
  return { ok: true, context_path: file, rel_path: `${rel}/${DEBUG_CONTEXT_FILENAME}`, context };
}
