/*
 * Breaks the text of a claim into pieces that can be compared with a recorded result: word stems,
 * stated passes and numbers. Words that appear in nearly any report are dropped, and
 * isSubjectToken separates those about the work from those about checking it. The functions keep
 * no state and return strings, so that comparing them is plain equality.
 */
import { CHINESE_FEW_WORDS, COUNT_RE, EXIT_RE, FEW_WORDS, findRatios } from './vocabulary';

const words = (list: string) => new Set(list.split(/\s+/));

const VERIFICATION_STOPWORDS =
  words(`the and for with that this from into were have been all are was not but can
  has had its our out run ran via per use used using done pass passed ok yes true item work task step agent
  completed complete finished cleanly successfully verified output observed terminal result results recorded`);

/**
 * Compared with stems, so an entry has to be written as ENDINGS leaves it: "updated" arrives as
 * "updat".
 */
const GENERIC_VERIFICATION_WORDS = words(
  'test check spec case suite exit code error file change updat report summary verify verification',
);

const VERIFICATION_SCOPE_TOKEN_WORDS =
  words(`unit integration e2e smoke regression acceptance system functional
  contract performance perf benchmark load stress security audit typecheck tsc lint eslint prettier build compile
  bundle package deploy deployment release publish hardware board device firmware flash boot target docker
  container ui browser electron playwright staging production prod migration`);

/**
 * The first pattern that matches wins. "compiled" has to meet the second one, which gives
 * "compile"; the general rule after it would leave "compil".
 */
const ENDINGS: readonly [RegExp, string][] = [
  [/^built$/, 'build'],
  [/^(compil|packag|bundl)(?:ed|ing)$/, '$1e'],
  [/^(.{3,})(?:ing|ed|es)$/, '$1'],
  [/^(.{2,}[^s])s$/, '$1'],
];

const COUNTED =
  '(?:test|check|spec|case|suite|assertion|file|target|build|error|warning|failure)s?|pass(?:ed|ing)?';
/**
 * The lookahead checks that something countable follows but leaves it out of the match: "12 unit
 * tests" yields "12".
 */
const COUNT_FORMS = [
  new RegExp(String.raw`\b\d+(?=${FEW_WORDS}(?:${COUNTED})\b)`, 'gi'),
  new RegExp(String.raw`\d+(?=${CHINESE_FEW_WORDS}(?:測試|檢查|案例|通過|失敗|錯誤))`, 'g'),
];
const FRACTION_RE = /\b(\d+)\s*\/\s*(\d+)\b/g;

/** The stems of the words that say something. */
export function tokenizeClaimText(text: string): string[] {
  const tells = (word: string) => !VERIFICATION_STOPWORDS.has(word);
  // Bare numbers and words of one or two characters are dropped, except "ui"; "e2e" stays because
  // it has a letter.
  const found = (text.toLowerCase().match(/[a-z0-9]+/g) ?? []).filter(
    (word) => (word.length > 2 || word === 'ui') && /[a-z]/.test(word) && tells(word),
  );
  // The stop words are checked again after stemming: "tasks" is not on the list, but its stem
  // "task" is. The first check is needed too, since "completed" would become "complet" and slip
  // through.
  return [...new Set(found.map(stemVerificationToken).filter(tells))];
}

function stemVerificationToken(word: string): string {
  const ending = ENDINGS.find(([pattern]) => pattern.test(word));
  return ending ? word.replace(...ending) : word;
}

/** Whether it tells what was worked on, and not how that was checked. */
export function isSubjectToken(token: string): boolean {
  return !GENERIC_VERIFICATION_WORDS.has(token) && !VERIFICATION_SCOPE_TOKEN_WORDS.has(token);
}

/** The passes that a text states, whatever words stand around them. */
export function extractVerificationSignals(text: string): string[] {
  const lower = text.toLowerCase();
  return [
    ...Array.from(lower.matchAll(COUNT_RE), ([, count, word]) => `${count}_${word}_passed`),
    ...findRatios(lower)
      .filter(({ passedCount, totalCount }) => passedCount > 0 && passedCount === totalCount)
      .map(({ passedCount, totalCount }) => `pass_${passedCount}_${totalCount}`),
    ...(lower.match(EXIT_RE) ?? []).map((exit) => exit.replaceAll(' ', '_')),
  ];
}

/** The numbers that count something that was checked. */
export function extractVerificationCounts(text: string): string[] {
  const counts = COUNT_FORMS.flatMap((form) => text.match(form) ?? []);
  // A fraction adds itself and both its parts, so "3 / 4" gives "3/4", "3" and "4", whatever it
  // counts.
  return [...counts, ...fractions(text).flatMap((fraction) => [fraction, ...fraction.split('/')])];
}

/**
 * Takes the numbers without asking what they count. Duplicates stay: "12/12" gives "12" twice and
 * then "12/12".
 */
export function extractAllIntegers(text: string): string[] {
  return [...(text.match(/\b\d+\b/g) ?? []), ...fractions(text)];
}

function fractions(text: string): string[] {
  return Array.from(text.matchAll(FRACTION_RE), ([, part, whole]) => `${part}/${whole}`);
}
