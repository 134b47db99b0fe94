/*
 * Decides which kinds of check a result in a clause vouches for, and which words may be quoted as
 * evidence. The clause is cut at the last label separator before the result, then narrowed to the
 * part after the last conjunction and, where that speaks for itself, to the parentheses around the
 * result. Scopes are sought in the result first, then in the words near it, then in the label; if
 * none fits, the result counts as general. Separators and conjunctions inside brackets are ignored
 * throughout.
 */
import { extractScopesFromText, FEW_WORDS, GENERAL, SCOPES_WITHOUT_TESTS, TEST_WORD } from './vocabulary';

/**
 * A colon needs white space after it and a hyphen a space on both sides, so "a::b" and "re-run"
 * are not cut.
 */
const LABEL_SEPARATOR_RE = /：|(?<!:):(?=\s)|[—–]|(?<= )-(?= )|->|=>/g;
const CONJUNCTION_RE = /\s(?:and|then)(?=\s)|[&+、]|以及|並且|並|且/gi;
/**
 * Has no `g` flag, as `test` would otherwise remember its position from one clause to the next.
 */
const MULTI_TOPIC_CONJUNCTION_RE = /\s(?:and|or|plus|with|then)\s|[&+/、與和及]/i;
const TESTS_AFTER_RE = new RegExp(String.raw`^${FEW_WORDS}${TEST_WORD}\b`, 'i');

export type ResultKind = 'ratio' | 'count' | 'exit';

export interface Binding {
  scopes: string[];
  evidence: string;
}

/** A stretch of a clause around the words that tell a result. */
interface Segment {
  before: string;
  result: string;
  after: string;
}

/** What a result in a clause speaks of: "Build done (5 unit tests passed)" verifies no build. */
export function resolveBoundCheckScopes(
  clause: string,
  at: number,
  result: string,
  kind: ResultKind,
): Binding {
  // Without a separator the label is empty and the segment begins with the clause.
  const separator = lastOutsideBrackets(clause.slice(0, at), LABEL_SEPARATOR_RE);
  const label = clause.slice(0, separator?.start ?? 0).trim();
  const segment = {
    before: clause.slice(separator?.end ?? 0, at),
    result,
    after: clause.slice(at + result.length),
  };

  // Only a count can carry its scope in its own words, as in "5 unit tests passed"; what stands
  // around it is then ignored.
  const own = kind === 'count' ? extractScopesFromText(result) : [];
  if (own.length > 0) return { scopes: own, evidence: evidenceOfOwnScopes(segment, own) };

  const local = localSegment(segment);
  // A ratio may come before its tests: in "passed (3/3) e2e tests" the scope is found behind the
  // result.
  const trailing = kind === 'ratio' ? (TESTS_AFTER_RE.exec(local.after)?.[0] ?? '') : '';
  const scopes = extractScopesFromText(local.before + result + trailing);
  // One number cannot be divided among several scopes, so it proves none of them in particular.
  if (kind === 'count' && scopes.length > 1) return { scopes: [GENERAL], evidence: fromResultOn(local) };
  if (scopes.length > 0) return { scopes, evidence: textOf(local) };

  // "unit and integration tests: 12 tests passed" does not say which of the two the 12 belong to,
  // so a label with several topics passes nothing on.
  const labelled = MULTI_TOPIC_CONJUNCTION_RE.test(label) ? [] : extractScopesFromText(label);
  // A label of one scope is inherited: "Smoke test: 1 check passed" is a smoke pass. "Build OK — 3
  // checks passed" stays general, because a count of checks says nothing about a build.
  const inherits =
    labelled.length === 1 && !(kind === 'count' && SCOPES_WITHOUT_TESTS.has(labelled[0] ?? ''));
  return inherits ? { scopes: labelled, evidence: clause } : { scopes: [GENERAL], evidence: textOf(local) };
}

/** The evidence must not name a scope that has not been verified. */
function evidenceOfOwnScopes(segment: Segment, own: string[]): string {
  // In "Build done (5 unit tests passed)" the words before name a build, so only the inside of the
  // parentheses is quoted.
  if (!namesOther(segment.before, own)) return textOf(segment);
  const inside = enclosingParentheses(segment)?.inside;
  return inside && !namesOther(textOf(inside), own) ? textOf(inside) : fromResultOn(segment);
}

function localSegment(segment: Segment): Segment {
  // "Deployed and tsc gave 0 errors" is narrowed to "tsc gave 0 errors", which keeps the
  // deployment out of the evidence.
  const conjunction = lastOutsideBrackets(segment.before.trimStart(), CONJUNCTION_RE);
  const local = { ...segment, before: segment.before.trimStart().slice(conjunction?.end ?? 0) };
  const pair = enclosingParentheses(local);
  if (!pair) return local;
  const inner = extractScopesFromText(textOf(pair.inside));
  // Parentheses that name a scope are separated if the text before them names another: "Build
  // (unit tests: 5 tests passed) ok" tells of unit tests. If they name none, they are separated
  // only when the text before has several topics and the result could not be assigned.
  const standsAlone =
    inner.length > 0
      ? namesOther(pair.lead, inner)
      : extractScopesFromText(pair.lead).length > 1 || MULTI_TOPIC_CONJUNCTION_RE.test(pair.lead);
  return standsAlone ? pair.inside : local;
}

/** The outermost pair around the result, and the text before it. One that opens the text does not count. */
function enclosingParentheses(segment: Segment): { lead: string; inside: Segment } | undefined {
  // `text` starts with the trimmed `before`, so an index in one is valid in the other.
  const before = segment.before.trimStart();
  const text = before + segment.result + segment.after;
  const resultEnd = before.length + segment.result.length;
  const opened: number[] = [];
  let found: ReturnType<typeof enclosingParentheses>;
  for (const { 0: bracket, index } of text.matchAll(/[()（）]/g)) {
    if ('(（'.includes(bracket)) {
      opened.push(index);
      continue;
    }
    const start = opened.pop() ?? 0;
    // Skips a pair that opens the text, a closing bracket without a partner, a pair that opens
    // within or after the result, and one that closes before the result ends.
    if (start === 0 || start >= before.length || index < resultEnd) continue;
    const inside = { ...segment, before: before.slice(start + 1), after: text.slice(resultEnd, index) };
    // Outer pairs close later than inner ones, so overwriting leaves the outermost.
    found = { lead: before.slice(0, start).trim(), inside };
  }
  return found;
}

function lastOutsideBrackets(text: string, pattern: RegExp): { start: number; end: number } | undefined {
  const last = matchesOutsideBrackets(text, pattern).at(-1);
  return last && { start: last.index, end: last.index + last[0].length };
}

/**
 * The pattern needs the `g` flag, which matchAll demands. In "a (b; c); d" the first semicolon is
 * dropped and the second kept; after a bracket that is not closed, nothing more matches.
 */
export function matchesOutsideBrackets(text: string, pattern: RegExp): RegExpExecArray[] {
  // Both values live on across the filter calls: matches come in ascending order, so the text is
  // scanned once.
  let [depth, at] = [0, 0];
  return [...text.matchAll(pattern)].filter(({ index }) => {
    for (; at < index; at++) {
      if ('([（'.includes(text.charAt(at))) depth++;
      else if (')]）'.includes(text.charAt(at))) depth = Math.max(0, depth - 1);
    }
    return depth === 0;
  });
}

function namesOther(text: string, scopes: string[]): boolean {
  return extractScopesFromText(text).some((scope) => !scopes.includes(scope));
}

function textOf({ before, result, after }: Segment): string {
  return (before + result + after).trim();
}

function fromResultOn({ result, after }: Segment): string {
  return stripUnbalancedClosingParens((result + after).trim());
}

/**
 * Cutting from the result on can lose an opening bracket: "5 tests passed)" becomes "5 tests
 * passed", while "pass (2/2)" stays. Each call removes at least one character, so the recursion
 * ends.
 */
function stripUnbalancedClosingParens(text: string): string {
  const count = (pattern: RegExp) => text.match(pattern)?.length ?? 0;
  const isUnbalanced =
    (/[)）]$/.test(text) && count(/[)）]/g) > count(/[(（]/g)) ||
    (text.endsWith(']') && count(/]/g) > count(/\[/g));
  return isUnbalanced ? stripUnbalancedClosingParens(text.slice(0, -1).trimEnd()) : text;
}
