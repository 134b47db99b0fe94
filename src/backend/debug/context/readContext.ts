/*
 * Answers with the stored record of the last failure, completed with what a window passes in and
 * with the present end of the program's log. The exported function takes the folder's turn; within
 * it an expired record is removed, the additions are collected, and the stored record is completed
 * or a new one started. Additions are written only when the caller allows it and they bring
 * something new. An expired record is removed even when the caller allows no writing.
 */
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { replaceJsonFile } from '../../../node/replaceFile';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { isDir, isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { _strip_ansi_and_redact } from '../cleanOutput';
import { _read_bounded_file_tail } from '../runtime/logTail';
import { _compute_project_source_mtime, firstText, lookupProjectMetaSafe } from '../runtime/projectFacts';
import { DEBUG_APP_LOG_FILENAME } from '../runtime/runtimeFolder';
import { cleanContext } from './cleanContext';
import {
  contextTurns,
  DEBUG_CONTEXT_FILENAME,
  DEBUG_SCREENSHOT_FILENAME,
  type RuntimePlace,
  runtimeFile,
  runtimePlace,
  saveScreenshot,
} from './contextFiles';
import { DEBUG_TTL_SECONDS, type DebugContext } from './record';
import { _sanitize_ui_selection } from './uiSelection';
import { writeContext } from './writeContext';

/** What a window sees of the problem and the backend does not. */
export interface DebugSupplements {
  target_id?: string;
  terminal_tail?: string;
  ui_error?: string;
  ui_selection?: JsonValue;
  screenshot_b64?: string;
  /** Off when the project is only looked at: nothing is written into it then. */
  persist_if_supplemented?: boolean;
  /** The program still runs: its log does not expire with an old record. */
  keep_live_app_log?: boolean;
}

export type DebugContextReadResult =
  | {
      ok: true;
      /**
       * True when at least one of SIGNS_OF_ERROR holds something in the answered record.
       */
      has_captured_error: boolean;
      /**
       * Tells of the old record only: a new one may have taken its place within the same call.
       */
      expired_pruned: boolean;
      /**
       * Where the record belongs, also while there is none; null when a link is on the way.
       */
      context_path: string | null;
      rel_path: string;
      context: DebugContext | null;
    }
  | { ok: false; error: string };

/** The record of the last failure, completed with what windows add and with how the program's log ends now. */
export async function read_or_collect_debug_context(
  projectDir: string,
  supplements: DebugSupplements = {},
): Promise<DebugContextReadResult> {
  // The key is built from the real path just as clean_debug_runtime builds it, so reading and
  // cleaning one folder share one turn.
  const place = runtimePlace(projectDir, supplements.target_id);
  return contextTurns.take(join(place.root, place.rel), () => readContext(place, supplements));
}

async function readContext(
  place: RuntimePlace,
  supplements: DebugSupplements,
): Promise<DebugContextReadResult> {
  const { root, rel } = place;
  if (!isDir(root)) return { ok: false, error: `Project directory not found: ${root}` };
  if (!place.folder) return { ok: false, error: `Unsafe or symlinked runtime directory: ${rel}` };
  const file = runtimeFile(place, DEBUG_CONTEXT_FILENAME);
  const stored = file ? readJsonRecord(file) : undefined;
  const expired = stored !== undefined && isExpired(stored);
  const { keep_live_app_log } = supplements;
  // This call holds the folder's turn already, so it uses the cleaning that does not ask for it
  // again.
  if (expired) await cleanContext(place, { reason: 'ttl_expired', keep_live_app_log });

  const mayStore = supplements.persist_if_supplemented ?? true;
  // Collected after the cleaning, so that a log deleted with the expired record is not quoted in a
  // new one.
  const added = await collect(place, supplements);
  // A live record is completed. Without one, a new record needs both leave to store and at least
  // one addition that is not empty; otherwise the answer is null and the additions are dropped.
  const context =
    stored && !expired
      ? await complete(stored, added, place, mayStore)
      : mayStore && Object.values(added).some(Boolean)
        ? await startRecord(place, supplements, added)
        : null;
  return {
    ok: true,
    has_captured_error: context !== null && SIGNS_OF_ERROR.some((name) => Boolean(context[name])),
    expired_pruned: expired,
    context_path: file ?? null,
    rel_path: `${rel}/${DEBUG_CONTEXT_FILENAME}`,
    context,
  };
}

/**
 * A log's end alone is enough to count. A record in which all of these are empty, null or false is
 * still answered, but not as a captured error.
 */
const SIGNS_OF_ERROR = [
  'error',
  'stderr',
  'crashed',
  'ui_error',
  'ui_selection',
  'screenshot_path',
  'app_log_tail',
  'terminal_tail',
];

/**
 * A record of exactly 86,400 seconds is still good, one of 86,401 is not, unless it names another
 * lifetime. Without a usable capture time it does not expire.
 */
function isExpired({ captured_at_epoch, ttl_seconds }: DebugContext): boolean {
  const captured = Number(captured_at_epoch) || 0;
  return captured > 0 && Date.now() / 1000 - captured > (Number(ttl_seconds) || DEBUG_TTL_SECONDS);
}

interface Additions {
  app_log_tail: string;
  terminal_tail: string;
  ui_error: string;
  ui_selection: JsonObject | null;
  screenshot_b64?: string;
}

/**
 * Texts that were not given become empty and so count as nothing added. When both logs exist, the
 * target's own wins over the project's.
 */
async function collect(place: RuntimePlace, supplements: DebugSupplements): Promise<Additions> {
  // A program that was started for the project as a whole writes the project's log.
  const log = [place, runtimePlace(place.root)]
    .map((folder) => runtimeFile(folder, DEBUG_APP_LOG_FILENAME))
    .find((file) => file !== undefined && isFile(file));
  return {
    app_log_tail: log ? await _read_bounded_file_tail(log) : '',
    terminal_tail: _strip_ansi_and_redact(supplements.terminal_tail),
    ui_error: _strip_ansi_and_redact(supplements.ui_error, 4096),
    ui_selection: _sanitize_ui_selection(supplements.ui_selection),
    screenshot_b64: supplements.screenshot_b64,
  };
}

async function complete(
  stored: DebugContext,
  { screenshot_b64, ...additions }: Additions,
  place: RuntimePlace,
  mayStore: boolean,
): Promise<DebugContext> {
  // Only values that are filled and differ from the stored ones are changes. A window that repeats
  // itself therefore causes no write, and an empty addition wipes nothing out.
  const changes: JsonObject = Object.fromEntries(
    Object.entries(additions).filter(([name, value]) => value && !isDeepStrictEqual(value, stored[name])),
  );
  // A request about the interface knows whether that has failed; an older error is mended by now.
  if (additions.ui_selection && !additions.ui_error && stored.ui_error) changes.ui_error = '';
  // The picture is saved first and its path noted only on success, so that a failed save leaves
  // the earlier path in place.
  if (mayStore && screenshot_b64 && (await saveScreenshot(place, screenshot_b64))) {
    changes.screenshot_path = `${place.rel}/${DEBUG_SCREENSHOT_FILENAME}`;
  }
  // Freshness is spread last, because it must replace the values that were stored with the record.
  const context = { ...stored, ...changes, ...(await freshnessOf(stored, place.root)) };
  const file = runtimeFile(place, DEBUG_CONTEXT_FILENAME);
  // Freshness is no change by itself: it is worked out at each read, so looking again does not
  // rewrite the file.
  if (mayStore && file && Object.keys(changes).length > 0) await replaceJsonFile(file, context);
  return context;
}

/** Whether the sources were edited after the failure: it may be mended already. */
async function freshnessOf({ source_mtime_at_capture, captured_at_epoch }: DebugContext, root: string) {
  const current_source_mtime = await _compute_project_source_mtime(root);
  // The capture time stands in when no source time was recorded. With neither, the baseline is 0
  // and the record is not called stale.
  const baseline = Number(source_mtime_at_capture) || Number(captured_at_epoch) || 0;
  // With a baseline of 1000, a source time of 1000.04 counts as unchanged and 1000.06 as edited.
  return { stale_since_edit: baseline > 0 && current_source_mtime > baseline + 0.05, current_source_mtime };
}

/** Nothing has failed that the backend knows of; what the user sees is worth a record all the same. */
async function startRecord(
  place: RuntimePlace,
  { target_id }: DebugSupplements,
  { ui_selection, ...additions }: Additions,
): Promise<DebugContext | null> {
  // The manifest's list of targets may hold anything, so whatever is not an object is passed over.
  const { isDesktop, studioEntry, manifest } = await lookupProjectMetaSafe(place.root);
  const targets = Array.isArray(manifest?.targets) ? manifest.targets.filter(isJsonObject) : [];
  const target = targets.find(({ id }) => id === target_id);
  const result = await writeContext(place, {
    source: 'quick_action_collect',
    stage: 'live_output',
    target_id,
    target_cwd: firstText('cwd', target),
    project_id: firstText('id', studioEntry),
    project_name: firstText('name', studioEntry),
    project_type:
      firstText('project_type', target, studioEntry, manifest) ??
      (isDesktop ? 'desktop-app' : 'arm-embedded-app'),
    lang: firstText('lang', target, studioEntry),
    ui_selection: ui_selection ?? undefined,
    ...additions,
  });
  // When the write fails, the caller gets no record instead of one that is stored nowhere.
  return result.ok ? result.context : null;
}
