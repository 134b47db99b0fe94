/*
 * Holds the rules that a plan must meet before it can be run, and gives the first one broken as a
 * refusal. The checks are generators that yield messages in order: each gate by itself, the gates
 * together, then the criteria against the required gates. Since the reader stops at the first
 * message, the later checks cost nothing on a faulty plan. The two small helpers at the end are
 * also used when a model's answer is coerced, so both sides judge alike.
 */
import { basename } from 'node:path';
import type { GateSpec } from '../../../shared/autopilot/gates';
import type { Refused } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan, DoneWhenCriterion } from '../../../shared/autopilot/plans';
import { trimmed } from '../../../shared/jsonValues';
import { say } from '../../../shared/language';
import { isSafeRelativeSubpath } from '../../gates/references/paths';

/** What every plan has to fulfil, whoever wrote it. The first fault is the answer. */
export function validatePlanInvariants(
  plan: Pick<AdvancedPlan, 'gates' | 'doneWhen'>,
): { ok: true } | Refused {
  // Destructuring pulls one value and closes the generator; undefined means that no fault was
  // found.
  const [error] = planFaults(plan.gates, plan.doneWhen);
  return error ? { ok: false, error } : { ok: true };
}

function* planFaults(gates: GateSpec[], doneWhen: DoneWhenCriterion[]): Generator<string> {
  if (gates.length === 0) {
    yield 'Advanced Mode requires at least one deterministic verification gate (use Simple Mode for tasks without runnable checks).';
  }
  // Ids must be unique because criteria refer to gates by id alone.
  const seen = new Set<string>();
  for (const gate of gates) {
    if (!gate.id || seen.has(gate.id)) yield `Invalid or duplicate gate id: ${gate.id || '(empty)'}`;
    seen.add(gate.id);
    yield* gateFaults(gate);
  }
  const required = requiredGateIds(gates);
  if (required.length === 0) yield say('At least one gate must be marked required in Advanced Mode.');
  if (doneWhen.length === 0) yield 'At least one acceptance criterion (doneWhen) is required.';
  for (const criterion of doneWhen) yield* criterionFaults(criterion, required);
}

function* gateFaults({ id, label, executable, argv, cwdRel }: GateSpec): Generator<string> {
  const gate = `Gate "${label || id}"`;
  // The message names the label, or the id where there is none. A line break or NUL in the
  // executable is refused, as is a blank one.
  if (!executable.trim() || /[\0\r\n]/.test(executable)) yield `${gate} has an invalid executable.`;
  if (isGitExecutable(executable)) {
    yield `${gate} cannot run git because verification snapshots exclude .git/. Model git-history or merge-ancestry checks as human_review criteria instead.`;
  }
  if (argv.some((argument) => argument.includes('\0'))) yield `${gate} has invalid argv entries.`;
  if (cwdRel && !isSafeRelativeSubpath(cwdRel)) yield `${gate} has an unsafe cwdRel: ${cwdRel}`;
}

function* criterionFaults(
  { text, verification, gateIds }: DoneWhenCriterion,
  required: string[],
): Generator<string> {
  if (!trimmed(text)) yield 'Acceptance criteria cannot be empty.';
  // Criteria left to a person need no more than a text; gate ids are checked for deterministic
  // ones.
  if (verification !== 'deterministic') return;
  // Messages quote at most 60 characters of the criterion.
  const start = text.slice(0, 60);
  if (!gateIds?.length)
    yield say('Deterministic criterion "{text}" must bind to at least one required gate.', { text: start });
  // All ids must be required gates: bound to one required and one optional gate, a criterion is
  // still at fault, since the optional gate may fail without stopping the plan.
  for (const id of gateIds ?? []) {
    if (!required.includes(id))
      yield say('Criterion "{text}" references missing or non-required gate "{id}".', { text: start, id });
  }
}

export function requiredGateIds(gates: GateSpec[]): string[] {
  return gates.filter(({ required }) => required).map(({ id }) => id);
}

/**
 * Looks at the last part of the path without regard to case, so `/usr/bin/git` and `GIT.EXE`
 * match. The name must match whole: `git-lfs` does not.
 */
export function isGitExecutable(executable: string): boolean {
  return ['git', 'git.exe', 'git.cmd'].includes(basename(executable.trim()).toLowerCase());
}
