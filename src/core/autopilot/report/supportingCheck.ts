/*
 * Decides whether a recorded check supports what a model says was completed. The item is first
 * reduced to scopes, subjects, signals and counts; then the results are searched from the last to
 * the first. In each result, the passed checks that fit the scopes are compared with the claim.
 * The answer is the matching check with its evidence shortened, or undefined, which the caller
 * treats as not verified.
 */
import type { VerificationCheck } from '../../../shared/autopilot/context';
import type { GoalReportItem } from '../../../shared/autopilot/goalRuns';
import { collapseSpace, truncateText } from '../../models/answers/text';
import {
  MAX_EVIDENCE_CHARS,
  parseChecks,
  type RecordedResult,
  resolveStructuredChecksForResult,
  splitVerificationClauses,
} from './claims';
import {
  extractAllIntegers,
  extractVerificationCounts,
  extractVerificationSignals,
  isSubjectToken,
  tokenizeClaimText,
} from './claimTokens';
import { CLAUSE_FAILED_RE, CLAUSE_SKIPPED_RE, extractScopesFromText, GENERAL } from './vocabulary';

type ClaimItem = Pick<GoalReportItem, 'title' | 'detail' | 'evidence'>;

/** All that a recorded check has to bear out. */
interface Claim {
  scopes: string[];
  subjects: string[];
  signals: string[];
  counts: string[];
  evidence: string;
}

/** The latest check, read from an agent's own screen, that bears out what a model claims. */
export function findSupportingVerificationCheck(
  item: ClaimItem,
  results: readonly RecordedResult[],
): VerificationCheck | undefined {
  const claim = readClaim(item);
  if (!claim) return undefined;
  // Results and checks are both searched from the end, so the list's order decides which check
  // wins when several would do.
  for (const result of results.toReversed()) {
    const check = matchingChecks(claim, result).findLast((one) => supports(one, claim, result.summary));
    if (check) return { ...check, evidence: truncateText(check.evidence, MAX_EVIDENCE_CHARS) };
  }
  return undefined;
}

/** Nothing when the item is too vague for any check. */
function readClaim({ title, detail, evidence = '' }: ClaimItem): Claim | undefined {
  const text = `${title} ${detail}`;
  const scopes = claimScopes(text, evidence);
  const tokens = tokenizeClaimText(text);
  const subjects = tokens.filter(isSubjectToken);
  const signals = extractVerificationSignals(`${text} ${evidence}`);
  // Words alone are not enough: they must include a subject or a signal. A scope makes up for the
  // lack of either.
  const isVague = tokens.length === 0 || (subjects.length === 0 && signals.length === 0);
  if (scopes.length === 0 && isVague) return undefined;
  return { scopes, subjects, signals, counts: extractVerificationCounts(`${text} ${evidence}`), evidence };
}

function claimScopes(text: string, evidence: string): string[] {
  const named = extractScopesFromText(text);
  const quoted = parseChecks(evidence, true).map(({ scope }) => scope);
  // Scope words are looked for in loose evidence only when neither the item's text nor a check
  // quoted in the evidence gives a scope.
  if (named.length === 0 && quoted.length === 0) return extractScopesFromText(evidence);
  // A quoted general check sets no demand of its own. If it is all there is, the scopes stay empty
  // and every passed check is considered.
  return [...new Set([...named, ...quoted.filter((scope) => scope !== GENERAL)])];
}

/** Every scope of the claim needs a check; these then speak together. */
function matchingChecks({ scopes }: Claim, result: RecordedResult): VerificationCheck[] {
  const { passed } = resolveStructuredChecksForResult(result);
  if (scopes.length === 0) return passed;
  const checks = scopes.flatMap((scope) => passed.findLast((check) => check.scope === scope) ?? []);
  const evidence = checks.map((check) => check.evidence).join('; ');
  // Scopes without a passed check drop out of the list, so a shorter list means a gap: a claim of
  // unit and lint with only unit passed gets nothing. The joined evidence lets counts and signals
  // spread over several checks be found together.
  return checks.length === scopes.length ? checks.map((check) => ({ ...check, evidence })) : [];
}

function supports(check: VerificationCheck, claim: Claim, summary: string): boolean {
  const { evidence, passedCount, totalCount } = check;
  // The counts are added as text because the evidence may not spell them out: 3 passed of 3 also
  // provides "3/3".
  const numbers = [
    ...extractAllIntegers(evidence),
    `${passedCount}`,
    `${totalCount}`,
    `${passedCount}/${totalCount}`,
  ];
  // "24 tests passed" does not say of what; the summary beside it does.
  const context = check.scope === GENERAL ? neutralClauses(summary) : [];
  const tokens = [evidence, ...context].flatMap(tokenizeClaimText);
  // Every count and signal must be recorded, but one shared subject is enough, since a summary
  // seldom repeats all the words of a claim.
  return (
    areAllIn(claim.counts, numbers) &&
    areAllIn(claim.signals, extractVerificationSignals(evidence)) &&
    (claim.subjects.length === 0 || claim.subjects.some((subject) => tokens.includes(subject))) &&
    agrees(claim.evidence, evidence)
  );
}

function neutralClauses(summary: string): string[] {
  // Clauses on skipped or failed checks, or with a scope of their own, speak of something other
  // than the general check and must not lend it their subjects.
  return splitVerificationClauses(summary).filter(
    (clause) =>
      !CLAUSE_SKIPPED_RE.test(clause) &&
      !CLAUSE_FAILED_RE.test(clause) &&
      extractScopesFromText(clause).length === 0,
  );
}

function agrees(quotedText: string, recordedText: string): boolean {
  const [quoted, recorded] = [
    collapseSpace(quotedText).toLowerCase(),
    collapseSpace(recordedText).toLowerCase(),
  ];
  // An item without evidence passes here, as an empty text is contained in any other; it then
  // rests on the remaining conditions.
  if (recorded.includes(quoted) || quoted.includes(recorded)) return true;
  const signals = extractVerificationSignals(quoted);
  if (signals.length > 0 && areAllIn(signals, extractVerificationSignals(recorded))) return true;
  const [tokens, known] = [tokenizeClaimText(quoted), tokenizeClaimText(recorded)];
  // Two tokens must be shared, or one if the quote has only one. A quote without tokens does not
  // agree.
  return (
    tokens.length > 0 && tokens.filter((token) => known.includes(token)).length >= Math.min(2, tokens.length)
  );
}

function areAllIn(wanted: readonly string[], known: readonly string[]): boolean {
  // An empty list of wanted values is met at once, so a claim that names no counts or signals is
  // not refused for it.
  return wanted.every((one) => known.includes(one));
}
