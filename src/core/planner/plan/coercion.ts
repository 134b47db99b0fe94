/*
 * Turns loosely typed input into plan content, in two ways. A model's answer is mended: unusable
 * gates and criteria are dropped, gaps are filled from detected gates and the goal, and criteria
 * that no required gate covers go to a person. A user's edit is merged over the existing plan with
 * little more than type conversion. Neither way proves the result valid, so the invariants have to
 * be checked afterwards.
 */
import type { GateSpec } from '../../../shared/autopilot/gates';
import type {
  AdvancedPlan,
  CheckpointPolicy,
  DoneWhenCriterion,
  PlanEditRequest,
} from '../../../shared/autopilot/plans';
import { textList, trimmed } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { isSafeRelativeSubpath } from '../../gates/references/paths';
import { splitShellWords } from '../../gates/references/shellWords';
import {
  clampGateTimeout,
  DEFAULT_GATE_TIMEOUT_MS,
  MAX_GATE_TIMEOUT_MS,
  MIN_GATE_TIMEOUT_MS,
} from '../../gates/runOrderedGates';
import { str, truncateAtWordBoundary } from '../../models/answers/text';
import { listOf, wholeNumber } from '../values';
import { isGitExecutable, requiredGateIds } from './invariants';

const MAX_GATES = 8;
const MAX_CRITERIA = 12;
const MAX_WATCHED_PATHS = 10;
/**
 * A gate's time limit from a model is read against this range, with the usual value at hand for
 * input that gives none.
 */
const GATE_TIMEOUT_MS = {
  least: MIN_GATE_TIMEOUT_MS,
  most: MAX_GATE_TIMEOUT_MS,
  usual: DEFAULT_GATE_TIMEOUT_MS,
};
/**
 * The kinds of verification that a model may assign to a person; "deterministic" is not among them
 * because it has to be earned through gates.
 */
const BY_PEOPLE = ['human_visual', 'hardware', 'human_review'] as const;

/** What a model or the user writes of a plan. */
export type PlanContent = Pick<AdvancedPlan, 'summary' | 'doneWhen' | 'gates' | 'policy'>;

/** Makes the best of a model's answer, also of none. The invariants are still to be checked. */
export function coercePlanFromLlm(
  answer: Record<string, unknown> | undefined,
  goal: string,
  detectedGates: GateSpec[],
): PlanContent {
  // Gates come first, because a criterion can be judged only against the ids of the gates that are
  // finally required.
  const gates = coerceGates(listOf(answer?.gates), detectedGates);
  const required = requiredGateIds(gates);
  const doneWhen = listOf(answer?.doneWhen)
    .flatMap((entry, index) => parseCriterion(entry, index, required) ?? [])
    .slice(0, MAX_CRITERIA);
  // A plan needs a criterion, so the goal itself becomes one that a person reviews.
  if (doneWhen.length === 0)
    doneWhen.push({ id: 'dw-1', text: goal, verification: 'human_review', status: 'pending' });
  const summary = truncateAtWordBoundary(trimmed(answer?.summary), 480) || truncateAtWordBoundary(goal, 240);
  return { summary, doneWhen, gates, policy: normalizePolicy(answer?.policy) };
}

/**
 * Drops unusable entries, keeps the first of those that share an id, and then cuts to eight, so
 * duplicates take up no places. The detected gates step in only when no entry is left.
 */
function coerceGates(entries: unknown[], detected: GateSpec[]): GateSpec[] {
  const accepted = entries
    .flatMap((entry, index) => parseGateSpecFromLlm(entry, index) ?? [])
    .filter((gate, index, all) => all.findIndex(({ id }) => id === gate.id) === index)
    .slice(0, MAX_GATES);
  const gates = accepted.length > 0 ? accepted : detected;
  if (gates.some(({ required }) => required)) return gates;
  // With no required gate the invariants would refuse the plan, so the first is made required. An
  // empty list stays empty and is refused there.
  return gates.map((gate, index) => ({ ...gate, required: index === 0 }));
}

export function parseGateSpecFromLlm(entry: unknown, index: number): GateSpec | undefined {
  if (!isPlainObject(entry)) return undefined;
  const [executable, ...argv] = commandOf(entry);
  // The executable must name a single program: a line break or a shell operator such as `;` or `|`
  // in it makes the entry unusable. The arguments are not tested this way. Git is left out because
  // the snapshots in which gates run have no `.git`.
  if (!executable || /[\0\r\n;|&]/.test(executable) || isGitExecutable(executable)) return undefined;
  const cwdRel = trimmed(entry.cwdRel);
  // Paths that are not safe relative ones are dropped singly; the gate itself stays.
  const watched = textList(entry.watchedIgnoredPaths).map(trimmed).filter(isSafeRelativeSubpath);
  // Missing flags lean to the strict side: a gate is required unless `required` is exactly false,
  // and has no network unless `allowNetwork` is exactly true. A gate without a usable id is
  // numbered by its place in the model's list, so the third entry becomes `gate-3` even if the
  // first was dropped.
  return {
    id: idOf(entry) ?? `gate-${index + 1}`,
    label: truncateAtWordBoundary(trimmed(entry.label) || [executable, ...argv].join(' '), 120),
    executable,
    argv,
    ...(isSafeRelativeSubpath(cwdRel) && { cwdRel }),
    timeoutMs: wholeNumber(entry.timeoutMs, GATE_TIMEOUT_MS),
    required: entry.required !== false,
    allowNetwork: entry.allowNetwork === true,
    ...(watched.length > 0 && { watchedIgnoredPaths: watched.slice(0, MAX_WATCHED_PATHS) }),
    origin: 'ai_drafted',
  };
}

/**
 * Accepts both forms a model may use: an executable with its arguments, which takes precedence, or
 * one command line such as `npm test`. A line that cannot be split gives an empty list, and with
 * no executable the gate is dropped.
 */
function commandOf({ executable, argv, command }: Record<string, unknown>): string[] {
  if (trimmed(executable)) return [trimmed(executable), ...textList(argv)];
  try {
    return splitShellWords(trimmed(command));
  } catch {
    return [];
  }
}

function idOf({ id }: Record<string, unknown>): string | undefined {
  // Anchored at both ends, so an id is taken whole or not at all: "lint-1" passes, while "a" and
  // "my gate" give undefined and the caller numbers the entry instead.
  return /^[\w.-]{2,48}$/.exec(trimmed(id))?.[0];
}

/** What no required gate proves is left to a person. */
function parseCriterion(entry: unknown, index: number, required: string[]): DoneWhenCriterion | undefined {
  if (!isPlainObject(entry) || !trimmed(entry.text)) return undefined;
  const byPeople = BY_PEOPLE.find((kind) => kind === entry.verification);
  const gateIds = [...new Set(textList(entry.gateIds).map(trimmed).filter(Boolean))];
  // One id that is unknown or optional is enough to lose the proof: with "lint" as the sole
  // required gate, a criterion bound to "lint" and "e2e" becomes `human_review` and its gate ids
  // are left out.
  const isProven = !byPeople && gateIds.length > 0 && gateIds.every((id) => required.includes(id));
  return {
    id: idOf(entry) ?? `dw-${index + 1}`,
    text: truncateAtWordBoundary(trimmed(entry.text), 400),
    ...(isProven ? { verification: 'deterministic', gateIds } : { verification: byPeople ?? 'human_review' }),
    status: 'pending',
  };
}

/**
 * Any mode but `every_k_turns` becomes `final_only`, and its turn interval is dropped. Input that
 * is no object yields the usual values.
 */
export function normalizePolicy(raw: unknown): CheckpointPolicy {
  const { mode, turnInterval, ...given } = isPlainObject(raw) ? raw : {};
  const maxGateRetries = wholeNumber(given.maxGateRetries, { least: 1, most: 5, usual: 2 });
  if (mode !== 'every_k_turns') return { mode: 'final_only', maxGateRetries };
  return { mode, turnInterval: wholeNumber(turnInterval, { least: 2, most: 15, usual: 4 }), maxGateRetries };
}

/** Unlike a model's, the user's faults are not mended silently: the invariants tell of them. */
export function applyEdit(
  plan: PlanContent,
  { summary, gates, doneWhen, policy }: PlanEditRequest,
): PlanContent {
  // An empty summary keeps the old one, whereas an empty array of gates or criteria does replace
  // the old list, and the invariants then refuse it.
  return {
    summary: str(summary, 320) || plan.summary,
    doneWhen: Array.isArray(doneWhen) ? doneWhen : plan.doneWhen,
    gates: Array.isArray(gates) ? gates.map(editedGate) : plan.gates,
    policy: policy ? normalizePolicy(policy) : plan.policy,
  };
}

/**
 * Blank executables and odd ids pass through for the invariants to name. A time limit of 0 or one
 * that is no number is handed to the clamp as undefined.
 */
function editedGate(gate: GateSpec): GateSpec {
  return {
    ...gate,
    executable: trimmed(gate.executable),
    argv: listOf(gate.argv).map(String),
    timeoutMs: clampGateTimeout(Number(gate.timeoutMs) || undefined),
    required: gate.required !== false,
    allowNetwork: gate.allowNetwork === true,
    origin: 'user_edited',
  };
}
