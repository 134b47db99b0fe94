import type { DocLibraryManifest } from '../store/manifest';

/**
 * The documents that have every word of the query, the best first. When none has, as with a whole question, those
 * that have some of its words.
 */
export function search(documents: DocLibraryManifest[], query: string): DocLibraryManifest[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return documents;
  const searched = documents.map((document) => ({ document, fields: fieldsOf(document) }));
  const ranked = (terms: string[], isEnough: (weights: number[]) => boolean) =>
    searched
      .map(({ document, fields }) => ({ document, weights: terms.map((term) => weightOf(term, fields)) }))
      .filter(({ weights }) => isEnough(weights))
      .map(({ document, weights }) => ({ document, score: weights.reduce((sum, weight) => sum + weight, 0) }))
      .sort((a, b) => b.score - a.score)
      .map(({ document }) => document);
  const exact = ranked(words, (weights) => weights.every(Boolean));
  return exact.length > 0 ? exact : ranked(words.flatMap(tellingParts), (weights) => weights.some(Boolean));
}

/** What is searched, from what says least to what says most. */
function fieldsOf({ doc_id, title, summary, tags, groups, guide, headings }: DocLibraryManifest): string[] {
  const keywords = [...tags, ...groups, ...guide.intents, ...guide.concepts];
  const fields = [headings, [summary, guide.when_to_use], keywords, [title], [doc_id]];
  return fields.map((texts) => texts.join('\n').toLowerCase());
}

const weightOf = (term: string, fields: string[]) =>
  fields.findLastIndex((field) => field.includes(term)) + 1;

const FILLERS = ['the', 'and', 'for', 'how', 'what', 'where', 'why', 'can', 'does', 'with', 'this', 'that'];

/** Chinese has no blanks between its words, most of which are two characters long. */
function tellingParts(word: string): string[] {
  const pairs = [...word.matchAll(/(?=(\p{Script=Han}{2}))/gu)].map(([, pair = '']) => pair);
  const latin = word.match(/[a-z0-9][a-z0-9._-]+[a-z0-9]/g) ?? [];
  return [...pairs, ...latin.filter((part) => !FILLERS.includes(part))];
}
