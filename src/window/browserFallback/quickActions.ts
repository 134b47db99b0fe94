/*
 * Keeps the quick actions as raw JSON text in the page's storage and answers reads, saves and
 * resets with a snapshot of that text. A snapshot pairs the text as given with a normalized
 * config, so the two may differ in content.
 */
import type { CodingArea } from '../../shared/contract/codingArea';
import { formatJson } from '../../shared/settings/jsonc';
import { isPlainObject } from '../../shared/settings/plainObjects';
import {
  DEFAULT_QUICK_ACTIONS_CONFIG,
  normalizeQuickActionsConfig,
} from '../../shared/settings/quickActions';
import type { JsonValue, QuickActionsSnapshot } from '../../shared/settings/records';
import { StoredText } from './pageStorage';

export const QUICK_ACTIONS_PATH = 'browser://localStorage/quickActions.json';

const stored = new StoredText('quickActions');

type QuickActionMembers = Pick<CodingArea, 'getQuickActions' | 'saveQuickActions' | 'resetQuickActions'>;

export const quickActionMembers: QuickActionMembers = {
  getQuickActions: async () => {
    try {
      return snapshotOf(stored.read() ?? defaultText());
    } catch {
      // Stored text that does not parse is answered with the defaults but stays in storage until a
      // save or reset.
      return snapshotOf(defaultText());
    }
  },
  saveQuickActions: async (rawText) => {
    try {
      // Parsing comes before writing, so text that is not valid JSON is refused and the stored
      // text survives.
      const snapshot = snapshotOf(rawText);
      stored.write(rawText);
      return { ok: true, snapshot };
    } catch (error) {
      return { ok: false, error: String(error) };
    }
  },
  resetQuickActions: async () => {
    stored.remove();
    return { ok: true, snapshot: snapshotOf(defaultText()) };
  },
};

const defaultText = () => formatJson(DEFAULT_QUICK_ACTIONS_CONFIG);

function snapshotOf(rawText: string): QuickActionsSnapshot {
  // Valid JSON that is no object, such as 3, yields the config of an empty object, while rawText
  // stays '3'.
  const root: JsonValue = JSON.parse(rawText);
  return {
    path: QUICK_ACTIONS_PATH,
    config: normalizeQuickActionsConfig(isPlainObject(root) ? root : {}),
    rawText,
  };
}
