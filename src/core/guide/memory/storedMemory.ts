/*
 * Turns whatever a memory file holds into a valid GuideMemoryState, and sets the limits and id
 * format that the store uses for new records as well. Lists are cleared of unusable entries first
 * and cut to length second, so bad entries take no places. Within an entry kept, each field is
 * read by itself: a bad one gets a default or is left out, and the rest survives.
 */
import { randomUUID } from 'node:crypto';
import {
  GUIDE_NOTE_CATEGORIES,
  type GuideMemoryState,
  type GuideNote,
  type GuideQuestionRecord,
} from '../../../shared/guide/memory';
import { textOf } from '../../../shared/jsonValues';
import { PERSONAS } from '../../../shared/persona';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { compactText } from '../compactText';

export const MAX_RECENT_QUESTIONS = 25;
export const MAX_NOTES = 20;
export const MAX_QUESTION_CHARS = 400;
export const MAX_ANSWER_SUMMARY_CHARS = 300;
export const MAX_NOTE_CHARS = 240;
const MAX_COMPONENTS_OF_QUESTION = 8;

type Stored = Record<string, unknown>;

/** What a memory file says, without the entries that make no sense. */
export function readStoredMemory(stored: Stored): GuideMemoryState {
  // Every field is built anew, so unknown ones in the file are gone after the next write.
  return {
    version: 1,
    updatedAt: timeOf(stored.updatedAt),
    recentQuestions: entriesWith('question', stored.recentQuestions)
      .slice(0, MAX_RECENT_QUESTIONS)
      .map(readQuestion),
    notes: entriesWith('text', stored.notes).slice(0, MAX_NOTES).map(readNote),
    exploredPanels: readCounts(stored.exploredPanels, (entry) => ({ lastSeenAt: timeOf(entry.lastSeenAt) })),
    highlightedComponents: readCounts(stored.highlightedComponents, (entry) => ({
      lastAt: timeOf(entry.lastAt),
    })),
  };
}

export function newRecordId(prefix: 'gq_' | 'gn_'): string {
  // The first 8 characters of a UUID are the hex digits before its first dash, so an id is 11
  // characters long.
  return prefix + randomUUID().slice(0, 8);
}

/**
 * The match is exact, so callers that take free text must trim and lower-case it first, as
 * saveNote does.
 */
export function noteCategoryOf(value: unknown): GuideNote['category'] {
  return GUIDE_NOTE_CATEGORIES.find((category) => category === value) ?? 'progress';
}

/** Nothing in place of an empty list. */
export function componentIdsOf(values: readonly unknown[]): string[] | undefined {
  // Duplicates and blanks go before the cut: [' a', 'a', '', 7] gives ['a', '7'].
  const ids = [...new Set(values.map((value) => String(value).trim()).filter(Boolean))];
  return ids.length > 0 ? ids.slice(0, MAX_COMPONENTS_OF_QUESTION) : undefined;
}

function entriesWith(text: string, list: unknown): Stored[] {
  // Anything but an array counts as an empty list. An entry needs its main text, as a record
  // without it would show nothing.
  return Array.isArray(list) ? list.filter(isPlainObject).filter((entry) => textOf(entry[text]).trim()) : [];
}

function readQuestion(entry: Stored): GuideQuestionRecord {
  const { highlightedComponents: components } = entry;
  return {
    id: textOf(entry.id) || newRecordId('gq_'),
    at: timeOf(entry.at),
    persona: personaOf(entry.persona),
    source: entry.source === 'pi-guide' ? 'pi-guide' : 'ask-guide',
    question: compactText(entry.question, MAX_QUESTION_CHARS),
    tourId: textOf(entry.tourId) || undefined,
    panelId: textOf(entry.panelId) || undefined,
    answerSummary: compactText(textOf(entry.answerSummary), MAX_ANSWER_SUMMARY_CHARS) || undefined,
    highlightedComponents: Array.isArray(components) ? componentIdsOf(components) : undefined,
  };
}

function readNote(entry: Stored): GuideNote {
  return {
    id: textOf(entry.id) || newRecordId('gn_'),
    at: timeOf(entry.at),
    persona: personaOf(entry.persona),
    category: noteCategoryOf(entry.category),
    text: compactText(entry.text, MAX_NOTE_CHARS),
  };
}

function readCounts<Time>(stored: unknown, readTime: (entry: Stored) => Time) {
  const counts = Object.entries(isPlainObject(stored) ? stored : {}).flatMap(([key, entry]) => {
    // An entry without a usable number is dropped, not counted as 1.
    if (!key.trim() || !isPlainObject(entry) || !isNumber(entry.count)) return [];
    // Whole and at least 1, since an entry means at least one visit: 2.7 becomes 2, and 0 or -4
    // becomes 1.
    const count = Math.max(1, Math.floor(entry.count));
    return [[key.trim(), { persona: personaOf(entry.persona), count, ...readTime(entry) }] as const];
  });
  return Object.fromEntries(counts);
}

/**
 * Number.isFinite converts nothing, so '3' fails, as do NaN and Infinity.
 */
const isNumber = (value: unknown): value is number => Number.isFinite(value);
/**
 * With 0 an entry of unknown time ranks as the oldest, and is the first to go when highlights are
 * cut.
 */
const timeOf = (value: unknown) => (isNumber(value) ? value : 0);
/**
 * An unknown persona becomes undefined: the record stays in the file but belongs to no one's
 * share.
 */
const personaOf = (value: unknown) => PERSONAS.find((persona) => persona === value);
