/*
 * Keeps questions, notes, and counts of panels and components for all personas in one state
 * object, which MemoryFile reads and writes. A recording method first tidies its input, then hands
 * a change function to #change, which stamps the time and returns a copy of the new state. The
 * helpers below the class edit that state in place and hold the rules for repeats and limits.
 * Counts are filed under "persona|id", and the readers and clearers of one persona's share rely on
 * that prefix.
 */
import { join } from 'node:path';
import {
  emptyGuideMemory,
  type GuideMemoryState,
  type GuideNote,
  type GuideQuestionRecord,
} from '../../../shared/guide/memory';
import type { WorkbenchPersona } from '../../../shared/persona';
import { compactText } from '../compactText';
import { MemoryFile } from './memoryFile';
import {
  componentIdsOf,
  MAX_ANSWER_SUMMARY_CHARS,
  MAX_NOTE_CHARS,
  MAX_NOTES,
  MAX_QUESTION_CHARS,
  MAX_RECENT_QUESTIONS,
  newRecordId,
  noteCategoryOf,
} from './storedMemory';

/**
 * Counted over all personas together, not for each one.
 */
const MAX_HIGHLIGHTED_COMPONENTS = 60;
/** The same question within this time is one question. */
const REPEAT_WINDOW_MS = 120_000;

export type AskedQuestion = Omit<GuideQuestionRecord, 'id' | 'at'> & { persona: WorkbenchPersona };

export type GuideNoteResult = { state: GuideMemoryState } & (
  | { ok: true; note: GuideNote }
  | { ok: false; error: string }
);

/** One persona's share, its panels and components under their own ids. */
export type GuideScopedMemory = Omit<GuideMemoryState, 'version' | 'updatedAt'>;

/** What the guide keeps between conversations and restarts. It hands out copies only. */
export class GuideMemoryStore {
  readonly #file: MemoryFile;

  constructor(userDataDir: string) {
    this.#file = new MemoryFile(join(userDataDir, 'guide-memory.json'));
  }

  getState(): GuideMemoryState {
    // Callers may alter what they get without touching the state that is written next.
    return structuredClone(this.#file.state);
  }

  /**
   * Keys lose their prefix here: 'kest-arm|dock' becomes 'dock'. An entry must match both by its
   * persona field and by its key, so one without a persona appears in nobody's share.
   */
  getScoped(persona: WorkbenchPersona): GuideScopedMemory {
    const { notes, recentQuestions, exploredPanels, highlightedComponents } = this.getState();
    const prefix = keyOf(persona, '');
    const share = <T extends OfPersona>(counts: Record<string, T>) =>
      Object.fromEntries(
        Object.entries(counts)
          .filter(([key, entry]) => entry.persona === persona && key.startsWith(prefix))
          .map(([key, entry]) => [key.slice(prefix.length), entry]),
      );
    return {
      notes: notes.filter((note) => note.persona === persona),
      recentQuestions: recentQuestions.filter((record) => record.persona === persona),
      exploredPanels: share(exploredPanels),
      highlightedComponents: share(highlightedComponents),
    };
  }

  recordQuestion(asked: AskedQuestion): GuideMemoryState {
    const question = compactText(asked.question, MAX_QUESTION_CHARS);
    // A blank question changes nothing and causes no write, but the caller still gets the state.
    if (!question) return this.getState();
    const { persona, source, tourId, panelId = '' } = asked;
    return this.#change((state, at) => {
      addQuestion(state, {
        id: newRecordId('gq_'),
        at,
        persona,
        source,
        question,
        tourId: tourId || undefined,
        panelId: panelId.trim() || undefined,
        answerSummary: compactText(asked.answerSummary, MAX_ANSWER_SUMMARY_CHARS) || undefined,
        highlightedComponents: componentIdsOf(asked.highlightedComponents ?? []),
      });
      // Counts even when the question was merged as a repeat. Without a panel it does nothing.
      countVisit(state, persona, panelId, at);
    });
  }

  recordPanelVisit(persona: WorkbenchPersona, panelId: string): GuideMemoryState {
    if (!panelId.trim()) return this.getState();
    return this.#change((state, at) => countVisit(state, persona, panelId, at));
  }

  /**
   * The panel is optional: a blank one leaves the visits alone while the highlight still counts.
   */
  recordComponentHighlight(persona: WorkbenchPersona, componentId: string, panelId = ''): GuideMemoryState {
    if (!componentId.trim()) return this.getState();
    return this.#change((state, at) => {
      countHighlight(state, persona, componentId, at);
      countVisit(state, persona, panelId, at);
    });
  }

  saveNote(wish: { persona: WorkbenchPersona; category?: string; text: string }): GuideNoteResult {
    const text = compactText(wish.text, MAX_NOTE_CHARS);
    if (!text) return { ok: false, error: 'Note text cannot be empty.', state: this.getState() };
    const category = noteCategoryOf(wish.category?.trim().toLowerCase());
    // Made outside the change, because MemoryFile may run a change a second time on the file's
    // content, and the note should have the same id and time in both runs.
    const fresh = { id: newRecordId('gn_'), at: Date.now(), persona: wish.persona, category, text };
    const state = this.#change((state) => addNote(state, fresh));
    // addNote puts the saved note first, so notes[0] is either the fresh note or the known one it
    // repeated. Spread last, the known note's id and wording win.
    return { ok: true, note: { ...fresh, ...state.notes[0] }, state };
  }

  /** Records that name no persona stay. */
  clearPersona(persona: WorkbenchPersona): GuideMemoryState {
    // The opposite test to getScoped: a count goes if either its persona field or its key names
    // the persona, so entries stored without the field are cleared too.
    const isOthers = (record: OfPersona) => record.persona !== persona;
    const others = <T extends OfPersona>(counts: Record<string, T>) =>
      Object.fromEntries(
        Object.entries(counts).filter(
          ([key, entry]) => isOthers(entry) && !key.startsWith(keyOf(persona, '')),
        ),
      );
    return this.#change((state) => {
      state.recentQuestions = state.recentQuestions.filter(isOthers);
      state.notes = state.notes.filter(isOthers);
      state.exploredPanels = others(state.exploredPanels);
      state.highlightedComponents = others(state.highlightedComponents);
    });
  }

  clear(): GuideMemoryState {
    // Fills the existing object, since a change function cannot replace it. It goes round #change,
    // so updatedAt is the one of an empty memory and not the present time.
    this.#file.change((state) => Object.assign(state, emptyGuideMemory()));
    return this.getState();
  }

  /**
   * Resolves after the latest write that has begun, also when that write failed, as MemoryFile
   * logs the error. Changes still waiting for a readable file are not covered.
   */
  written(): Promise<void> {
    return this.#file.written();
  }

  #change(change: (state: GuideMemoryState, at: number) => void): GuideMemoryState {
    // Taken once, outside the change, so a change that is replayed later keeps the time at which
    // it happened.
    const at = Date.now();
    this.#file.change((state) => {
      change(state, at);
      state.updatedAt = at;
    });
    return this.getState();
  }
}

interface OfPersona {
  persona?: WorkbenchPersona;
}

/**
 * Compares with the newest record only: A, B, A within a minute gives three records. Source,
 * persona and text must all match, ignoring case.
 */
function addQuestion(state: GuideMemoryState, asked: GuideQuestionRecord): void {
  const [last] = state.recentQuestions;
  const isRepeat =
    last?.source === asked.source &&
    last.persona === asked.persona &&
    isSameText(last.question, asked.question) &&
    asked.at - last.at < REPEAT_WINDOW_MS;
  if (!isRepeat) {
    state.recentQuestions = [asked, ...state.recentQuestions].slice(0, MAX_RECENT_QUESTIONS);
    return;
  }
  // Moving the time makes the window slide, so a question repeated every 100 s stays one record.
  // The id, tour and panel of the first asking are kept.
  last.at = asked.at;
  last.answerSummary = asked.answerSummary ?? last.answerSummary;
  // Earlier ids come first, so once the list is at its limit, new ones are dropped.
  last.highlightedComponents = componentIdsOf(
    [last, asked].flatMap((record) => record.highlightedComponents ?? []),
  );
}

/**
 * Unlike questions, a note is matched against the whole list and at any age. A match moves to the
 * front with a new time but its old id and wording, and the last note falls off when the list is
 * too long.
 */
function addNote(state: GuideMemoryState, fresh: GuideNote): void {
  const known = state.notes.find(
    ({ persona, category, text }) =>
      persona === fresh.persona && category === fresh.category && isSameText(text, fresh.text),
  );
  const others = state.notes.filter((note) => note !== known);
  state.notes = [{ ...(known ?? fresh), at: fresh.at }, ...others].slice(0, MAX_NOTES);
}

function countVisit(state: GuideMemoryState, persona: WorkbenchPersona, panelId: string, at: number): void {
  if (!panelId.trim()) return;
  const key = keyOf(persona, panelId);
  state.exploredPanels[key] = { persona, count: (state.exploredPanels[key]?.count ?? 0) + 1, lastSeenAt: at };
}

function countHighlight(state: GuideMemoryState, persona: WorkbenchPersona, id: string, at: number): void {
  const counts = state.highlightedComponents;
  const key = keyOf(persona, id);
  counts[key] = { persona, count: (counts[key]?.count ?? 0) + 1, lastAt: at };
  // Runs after the new entry is in, so the entry just touched has the latest time and the one seen
  // longest ago is deleted.
  const newestFirst = Object.entries(counts).sort(([, a], [, b]) => b.lastAt - a.lastAt);
  for (const [old] of newestFirst.slice(MAX_HIGHLIGHTED_COMPONENTS)) delete counts[old];
}

/**
 * An empty id gives the bare prefix, 'kest-arm|', that getScoped and clearPersona look for.
 */
const keyOf = (persona: WorkbenchPersona, id: string) => `${persona}|${id.trim()}`;
const isSameText = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();
