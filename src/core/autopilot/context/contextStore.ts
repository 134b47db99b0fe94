/*
 * Writes a reduced form of the agents' shared contexts to a JSON file and builds full contexts
 * from it at the next start. `save` picks the fields named in `SAVED`; `load` drops entries that
 * fail `isSaved` and has `restored` fill in the rest with values that claim nothing about the
 * present. Both reach the file through `withFile`, which gives it up after the first error, so
 * that the application goes on without it. Writing ends later than `save`, so `written` has to be
 * awaited before the process ends.
 */
import { join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { KeyValueFile } from '../../files/keyValueFile';
import { resolveProjectGroupKey } from '../../git/projectGroup';
import { truncateText } from '../../models/answers/text';
import { withoutKeys, withoutPasswords } from '../state/givenKeys';
import {
  MAX_INSTRUCTIONS_PER_AGENT,
  MAX_RESULTS_PER_AGENT,
  MAX_WORK_SUMMARY_CHARS,
  type SharedContext,
} from '../state/records';
import { markDelivery } from './sharedContext';

const FILE_NAME = 'autopilot-context.json';
/**
 * Applies to saving and to loading. The last ones count, so contexts later in the order win.
 */
const MAX_RECORDS = 40;

const RESTORED = '[Restored; needs revalidation] ';
/** Earlier versions put one before the other, until the last was cut. */
const RESTORED_BEFORE_RE = /\[Restored(?:; needs revalidation\] |[^\]]*…$)/g;
/**
 * `restored` removes this text from a saved summary before it adds the mark, so it never comes
 * back as "[Restored…] Restored session…".
 */
const NOTHING_KNOWN = 'Restored session; current work unknown until revalidated';

/**
 * A name added here is both saved and checked: an entry with another type than a string under it
 * is dropped as a whole.
 */
const SAVED_TEXTS = [
  'sessionId',
  'generation',
  'title',
  'agentType',
  'projectKey',
  'projectId',
  'persona',
  'cwd',
  'workSummary',
  'workSummarySource',
  'workSummaryAt',
] as const;
/**
 * The names added here are saved without a check by `isSaved`, so `restored` has to cope with any
 * value in them.
 */
const SAVED = [...SAVED_TEXTS, 'cancelled', 'instructions', 'results', 'updatedAt'] as const;

type SavedContext = Pick<SharedContext, 'sessionId' | 'cwd'> &
  Partial<Pick<SharedContext, (typeof SAVED)[number]>>;

/** Keeps what the agents were doing beyond the application's end. Nothing here fails. */
export class AutopilotContextStore {
  /** Absent when it could not be read: it is not written over then. */
  private file: KeyValueFile | undefined;

  constructor(dataFolder: string) {
    this.file = new KeyValueFile(
      join(dataFolder, FILE_NAME),
      {
        setAside: (kept, error) =>
          console.warn(`[Autopilot] Damaged shared context is kept as ${kept}:`, error),
        writeFailed: (error) => console.warn('[Autopilot] Could not persist shared context:', error),
      },
      (content) => [`${JSON.stringify(content, null, 2)}\n`],
    );
  }

  /** All that was known counts as unconfirmed. */
  load(): SharedContext[] {
    const sessions = this.withFile((file) => file.get('sessions'));
    // Filtered before it is cut, so damaged entries do not take the place of good ones.
    return Array.isArray(sessions) ? sessions.filter(isSaved).slice(-MAX_RECORDS).map(restored) : [];
  }

  save(contexts: Iterable<SharedContext>): void {
    const sessions = [...contexts]
      .slice(-MAX_RECORDS)
      .map(withoutPasswords)
      .map((context) => Object.fromEntries(SAVED.map((name) => [name, context[name]])));
    this.withFile((file) => {
      file.set('version', 1);
      // The copy cuts the tie to the live contexts, whose lists may change before the file is
      // written.
      file.set('sessions', structuredClone(withoutKeys(sessions)));
    });
  }

  async written(): Promise<void> {
    // A failure is not passed on; it has its own report in `writeFailed`.
    await this.file?.written().catch(() => {});
  }

  private withFile(use: (file: KeyValueFile) => unknown): unknown {
    try {
      return this.file && use(this.file);
    } catch (error) {
      console.warn('[Autopilot] Could not read the shared context; it stays in memory only:', error);
      // From here on `save` does nothing and `load` gives an empty list.
      this.file = undefined;
      return undefined;
    }
  }
}

function isSaved(entry: unknown): entry is SavedContext {
  if (!isPlainObject(entry) || typeof entry.sessionId !== 'string' || typeof entry.cwd !== 'string') {
    return false;
  }
  // Missing and null both count as an empty string here and pass.
  return SAVED_TEXTS.every((name) => typeof (entry[name] ?? '') === 'string');
}

function restored(saved: SavedContext): SharedContext {
  const { sessionId, cwd, projectId, persona } = saved;
  // It may have been restored before, and not been worked on since.
  const workSummary = saved.workSummary?.replace(RESTORED_BEFORE_RE, '').replace(NOTHING_KNOWN, '');
  const updatedAt = saved.updatedAt || new Date().toISOString();
  const instructions = lastEntries(saved.instructions, MAX_INSTRUCTIONS_PER_AGENT, 'text');
  // Changes the entries in place, which is possible because `lastEntries` has returned copies.
  markDelivery(instructions, 'uncertain');
  // 'Writes tests' becomes '[Restored; needs revalidation] Writes tests'. As an earlier mark was
  // removed above, the next start gives the same text again and not two marks.
  return {
    sessionId,
    generation: saved.generation ?? '',
    title: saved.title || sessionId,
    agentType: saved.agentType || 'claude',
    projectKey: saved.projectKey || resolveProjectGroupKey({ cwd, projectId, persona }),
    projectId,
    persona,
    cwd,
    status: 'unknown',
    statusAt: updatedAt,
    autopilotEnabled: false,
    activeDraft: false,
    pendingSubmit: false,
    needsRevalidation: true,
    cancelled: Boolean(saved.cancelled),
    workSummary: workSummary ? truncateText(RESTORED + workSummary, MAX_WORK_SUMMARY_CHARS) : NOTHING_KNOWN,
    workSummarySource: 'unknown',
    workSummaryAt: saved.workSummaryAt || updatedAt,
    instructions,
    results: lastEntries(saved.results, MAX_RESULTS_PER_AGENT, 'summary'),
    clarificationAttempts: 0,
    updatedAt,
  };
}

/** One entry without its text would make every view of the project fail. */
function lastEntries<Entry>(list: Entry[] | undefined, count: number, text: keyof Entry): Entry[] {
  // `entry?.` lets null and numbers through to the type check, where they are dropped instead of
  // throwing.
  const entries = Array.isArray(list) ? list.filter((entry) => typeof entry?.[text] === 'string') : [];
  return structuredClone(entries.slice(-count));
}
