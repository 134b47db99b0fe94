/*
 * Reads checks and their outcome out of an agent's screen or a recorded result, and decides which
 * passes stand. Rows are grouped into paragraphs, cut into clauses and judged clause by clause;
 * skips and failures are reported wherever they appear, passes only where the text may vouch for
 * them. A pass is dropped as soon as another check of the same scope failed or was skipped.
 * Screens and recorded results share this last step, so both are held to the same rule.
 */
import type { ContextResult, VerificationCheck } from '../../../shared/autopilot/context';
import { truncateText } from '../../models/answers/text';
import { type Rows, trimRows } from '../screen/excerpts';
import { continuesPrompt } from '../screen/promptRows';
import { rowsAboveInputBox } from '../screen/turn';
import { matchesOutsideBrackets, type ResultKind, resolveBoundCheckScopes } from './binding';
import {
  CHINESE_COUNT_RE,
  CLAUSE_FAILED_RE,
  CLAUSE_SKIPPED_RE,
  COUNT_ALONE_RE,
  COUNT_RE,
  EXIT_RE,
  extractScopesFromText,
  findRatios,
  GENERAL,
  SOME_FAILED_RE,
} from './vocabulary';

export const MAX_EVIDENCE_CHARS = 240;
const SCREEN_ROWS = 35;

/** The full stop in "v1. 2" ends nothing. */
const CLAUSE_END_RE = /[;；，,|。！？]|[!?](?=\s|$)|(?!(?<=\d)\.\s\d)\.(?=\s|$)/g;
/**
 * Used for splitting, which drops the word itself: "E2E passed (2/2) but flaky later" becomes a
 * pass and a separate skip.
 */
const CONTRAST_RE = /\s(?:but|while|although|however)\s|但|不過/i;

/** What the bottom of a screen tells of checks. "Go on until exit code 0", in a prompt or a draft, is no pass. */
export function extractStructuredVerificationChecks(rows: Rows): VerificationCheck[] {
  const inputBox = rowsAboveInputBox(rows).length;
  let inPrompt = false;
  const lines = trimRows(rows).map((text, row) => {
    // Runs over all rows before the last 35 are taken, because a prompt that begins above the cut
    // can continue below it.
    inPrompt = /^[❯›>]\s/u.test(text) || (inPrompt && continuesPrompt(text));
    // Prompt rows and rows from the input box on are kept, as a failure mentioned there still
    // counts; they merely cannot yield a pass.
    return { text, allowPass: !inPrompt && row < inputBox };
  });
  return paragraphsOf(lines.slice(-SCREEN_ROWS)).flatMap(parseParagraph);
}

/**
 * Blank rows end a paragraph, and with it the range in which a bare "1 failed" looks for its
 * tests. Several in a row leave empty paragraphs, which yield no checks.
 */
function paragraphsOf<Line extends { text: string }>(lines: readonly Line[]): Line[][] {
  const paragraphs: Line[][] = [[]];
  for (const line of lines) {
    if (line.text.trim()) paragraphs.at(-1)?.push(line);
    else paragraphs.push([]);
  }
  return paragraphs;
}

/** The words of the last passed check against which nothing else on the screen speaks. */
export function extractVerificationEvidence(rows: Rows): string | undefined {
  // The last one is the lowest on the screen and so the most recent that still stands.
  return standingChecks(extractStructuredVerificationChecks(rows)).passed.at(-1)?.evidence;
}

export type RecordedResult = Pick<ContextResult, 'checks' | 'evidence' | 'summary'>;

export interface StandingChecks {
  passed: VerificationCheck[];
  /** Scopes of which something has failed or was skipped. */
  blocked: Set<string>;
}

export function resolveStructuredChecksForResult(result: RecordedResult): StandingChecks {
  const { checks = [], evidence = '', summary } = result;
  // Recorded checks take precedence over the wording; entries without a scope or evidence are
  // ignored. Passes are read from the evidence only if no checks were recorded at all.
  const recorded =
    checks.length > 0
      ? checks.filter((check) => check.scope && check.evidence.trim())
      : parseChecks(evidence, true);
  // Evidence and summary are read once more without passes, so a failure told there blocks a
  // recorded pass, while a summary cannot create one.
  return standingChecks([...recorded, ...parseChecks(evidence, false), ...parseChecks(summary, false)]);
}

function standingChecks(checks: VerificationCheck[]): StandingChecks {
  // Order plays no part: one unit failure removes each unit pass, earlier or later. A failed build
  // leaves the unit passes alone.
  const blocked = new Set(checks.filter(({ status }) => status !== 'passed').map(({ scope }) => scope));
  return { passed: checks.filter(({ scope }) => !blocked.has(scope)), blocked };
}

export function parseChecks(text: string, allowPass: boolean): VerificationCheck[] {
  return parseParagraph([{ text, allowPass }]);
}

/** "1 failed" belongs to the tests that are named before it, or after it in a summary. */
function parseParagraph(rows: readonly { text: string; allowPass: boolean }[]): VerificationCheck[] {
  const clauses = rows.flatMap(({ text, allowPass }) =>
    splitVerificationClauses(text).map((whole) => {
      // Cut before the scopes are read, so that each scope is named in the evidence kept for it.
      const clause = truncateText(whole, MAX_EVIDENCE_CHARS);
      return { clause, allowPass, scopes: extractScopesFromText(clause) };
    }),
  );
  const namesTests = ({ scopes }: { scopes: string[] }) => scopes.length > 0;
  return clauses.flatMap((one, at) => {
    const { clause, allowPass } = one;
    // A clause that names its own tests, or tells of no failure, is judged by itself.
    if (namesTests(one) || !SOME_FAILED_RE.test(clause)) return parseVerificationClause(clause, allowPass);
    // Only a count that stands alone looks ahead, as in "1 failed, 11 unit tests passed". Other
    // failures are tied to what came before.
    const after = COUNT_ALONE_RE.test(clause) ? clauses.slice(at) : [];
    const named = clauses.slice(0, at).findLast(namesTests) ?? after.find(namesTests);
    // The general scope is added as well, so that the failure also blocks passes that name no kind
    // of test.
    return wholeClause(clause, 'failed', [...(named?.scopes ?? []), GENERAL]);
  });
}

export function splitVerificationClauses(text: string): string[] {
  const ends = matchesOutsideBrackets(text, CLAUSE_END_RE).map(({ index }) => index);
  // Pairs each start with the next end: for "a, b" the starts are -1 and 1 and the ends 1 and
  // undefined, which runs to the end of the text. Adding 1 skips the mark, as each one is a single
  // character.
  return [-1, ...ends]
    .flatMap((end, index) =>
      text
        .slice(end + 1, ends[index])
        .trim()
        .split(CONTRAST_RE),
    )
    .flatMap((clause) => clause.trim() || []);
}

/** A skip outranks a failure, and both outrank every pass. */
function parseVerificationClause(clause: string, allowPass: boolean): VerificationCheck[] {
  if (CLAUSE_SKIPPED_RE.test(clause)) return wholeClause(clause, 'skipped');
  if (CLAUSE_FAILED_RE.test(clause)) return wholeClause(clause, 'failed');

  // Gives one check for each scope the result vouches for, all with the same evidence and numbers.
  const bind = (
    match: RegExpExecArray,
    kind: ResultKind,
    facts: Omit<VerificationCheck, 'scope' | 'evidence'>,
  ) => {
    const { scopes, evidence } = resolveBoundCheckScopes(clause, match.index, match[0], kind);
    return scopes.map((scope) => ({ scope, ...facts, evidence }));
  };
  const ratios = findRatios(clause);
  // An incomplete ratio goes first, so a full one earlier in the clause cannot hide it.
  const ratio = ratios.find(({ passedCount, totalCount }) => passedCount < totalCount) ?? ratios[0];
  if (ratio) {
    const { match, kind, ...counts } = ratio;
    const { passedCount: passed, totalCount: total } = counts;
    // Reported even where passes are not allowed. 0 of 5 counts as skipped, 11 of 12 as failed.
    if (passed < total) return bind(match, kind, { status: passed === 0 ? 'skipped' : 'failed', ...counts });
    // 0/0 is no pass, and neither is a ratio with more passed than there are in total; both go on
    // to the counts below.
    if (allowPass && passed > 0 && passed === total)
      return bind(match, kind, { status: 'passed', ...counts });
  }
  if (!allowPass) return [];
  // Only the first count is used: "5 unit tests passed and 3 integration tests passed" gives the
  // unit pass alone.
  const [count] = [...clause.matchAll(COUNT_RE), ...clause.matchAll(CHINESE_COUNT_RE)];
  if (count) return bind(count, 'count', { status: 'passed', passedCount: Number(count[1]) });
  // An exit code is the last resort, for a clause without a usable ratio or count.
  const [exit] = clause.matchAll(EXIT_RE);
  return exit ? bind(exit, 'exit', { status: 'passed' }) : [];
}

function wholeClause(
  clause: string,
  status: VerificationCheck['status'],
  scopes = extractScopesFromText(clause),
): VerificationCheck[] {
  // Without a scope the clause still gives one check, so a failure that names nothing is not lost.
  return (scopes.length > 0 ? scopes : [GENERAL]).map((scope) => ({ scope, status, evidence: clause }));
}
