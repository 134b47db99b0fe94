/*
 * Reduces the content of a plan to one SHA-256 hex digest. The input is first copied into an
 * object with a fixed member order, trimmed texts and filled-in defaults, and the JSON of that
 * object is hashed, so plans that differ only in such details get the same digest. The planner
 * service calls it each time it seals a plan.
 */
import { createHash } from 'node:crypto';
import type { AdvancedPlan } from '../../../shared/autopilot/plans';

export type PlanHashInput = { projectId: string; goal: string } & Pick<
  AdvancedPlan,
  | 'deliveryWorktreeRoot'
  | 'participantSessionId'
  | 'participantGeneration'
  | 'peerGenerations'
  | 'effectiveIsolationMode'
  | 'doneWhen'
  | 'gates'
  | 'policy'
  | 'verificationLogicHashes'
>;

/** Over all that decides what is checked, where and for whom. The order of the members is part of the hash. */
export function computePlanHash(input: PlanHashInput): string {
  const { peerGenerations: peers, policy } = input;
  // The members are picked by name, so other fields of a wider object, such as `summary` or an
  // earlier `planHash`, stay out of the hash. Gates and criteria keep their order, while gate ids
  // and ignored paths are sorted: `['b', 'a']` hashes like `['a', 'b']`.
  const canonical = {
    projectId: input.projectId,
    goal: input.goal.trim(),
    deliveryWorktreeRoot: input.deliveryWorktreeRoot,
    participantSessionId: input.participantSessionId,
    participantGeneration: input.participantGeneration,
    peerGenerations: peers && Object.entries(peers).sort(([a], [b]) => a.localeCompare(b)),
    effectiveIsolationMode: input.effectiveIsolationMode,
    doneWhen: input.doneWhen.map(({ id, text, verification, gateIds }) => ({
      id,
      text: text.trim(),
      verification,
      gateIds: gateIds && [...gateIds].sort(),
    })),
    gates: input.gates.map((gate) => ({
      id: gate.id,
      label: gate.label.trim(),
      executable: gate.executable.trim(),
      argv: gate.argv,
      cwdRel: gate.cwdRel ?? '',
      timeoutMs: gate.timeoutMs,
      required: gate.required,
      allowNetwork: gate.allowNetwork === true,
      watchedIgnoredPaths: [...(gate.watchedIgnoredPaths ?? [])].sort(),
    })),
    policy: {
      mode: policy.mode,
      turnInterval: policy.turnInterval ?? null,
      maxGateRetries: policy.maxGateRetries,
    },
    verificationLogicHashes: Object.entries(input.verificationLogicHashes).sort(([a], [b]) =>
      a < b ? -1 : 1,
    ),
  };
  return createHash('sha256').update(JSON.stringify(canonical)).digest('hex');
}
