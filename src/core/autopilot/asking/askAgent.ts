/*
 * Lets one agent put a question to another, provided that the target is a live coding agent within
 * the requester's project and goal. A target has one active clarification at a time, so a further
 * request gets the existing one back. A new question is stored as queued first and then either
 * typed at once or left waiting while the target or a peer in its worktree is busy. Refusals come
 * back as results with a text that the asking agent can act on.
 */
import { randomUUID } from 'node:crypto';
import { sanitizeAnswer, truncateText } from '../../models/answers/text';
import { activeClarificationForTarget } from '../context/clarifications';
import { syncSession } from '../context/sharedContext';
import { type Autopilot, hasEnded, type Terminal } from '../state/autopilot';
import type { Clarification, SharedContext } from '../state/records';
import { participantOf } from '../state/registry';
import { baselinesOf, canTakeQuestion, deliverClarificationNow, waitForWorktree } from './delivery';

/**
 * Longer questions are cut, not refused.
 */
const MAX_CLARIFICATION_QUESTION_CHARS = 400;
const MAX_CLARIFICATION_ATTEMPTS = 2;
/**
 * How many clarifications `add` lets the autopilot keep, over all targets together.
 */
const MAX_CLARIFICATIONS = 100;
const MAX_REASON_CHARS = 200;

/**
 * `ok: true` does not mean that the question has been typed: a queued one and an already active
 * one are successes too, and `status` tells them apart.
 */
export type ClarificationAskResult =
  | { ok: true; deduplicated?: true; status: Clarification['status']; clarificationId: string; note: string }
  | { ok: false; status?: Clarification['status']; clarificationId?: string; error: string };

/** Types a question into another agent's terminal, or keeps it until that agent is free. It interrupts nobody. */
export function askAgent(
  autopilot: Autopilot,
  requesterId: string,
  targetId: string,
  rawQuestion: string,
  reason: string,
): ClarificationAskResult {
  const refuse = (error: string) => ({ ok: false, error }) as const;
  // Cleaned before it is measured, so a question of which nothing is left after cleaning is
  // refused as empty.
  const question = sanitizeAnswer(rawQuestion).slice(0, MAX_CLARIFICATION_QUESTION_CHARS);
  if (!question) return refuse('ask_agent requires a non-empty question.');
  const target = findTarget(autopilot, requesterId, targetId);
  if (typeof target === 'string') return refuse(target);
  const context = syncSession(autopilot, target);
  // A requester without a shared context has no project to compare, and the check is passed over.
  const requester = autopilot.sharedContexts.get(requesterId);
  if (requester && requester.projectKey !== context.projectKey) {
    return refuse(`Target agent "${targetId}" is in a different project and cannot be queried.`);
  }
  const active = activeClarificationForTarget(autopilot, targetId);
  // Applies whoever asked first. The new wording is dropped, and the caller gets the id and status
  // of the clarification already under way.
  if (active) {
    const note = `Clarification already ${active.status} for ${target.title}; do not resend.`;
    return { ok: true, deduplicated: true, status: active.status, clarificationId: active.id, note };
  }
  // Comes after the check for an active one, so asking again while an answer is pending is not met
  // with the cap. At 2 attempts a new question is refused.
  if (context.clarificationAttempts >= MAX_CLARIFICATION_ATTEMPTS) {
    return refuse(
      `Clarification attempt cap (${MAX_CLARIFICATION_ATTEMPTS}) reached for ${target.title}; wait, inspect_agent, or choose non-overlapping work.`,
    );
  }
  // From here on the clarification is in the shared map, also when the delivery below fails.
  const clarification = add(autopilot, target, context, {
    requesterSessionId: requesterId,
    question,
    reason: truncateText(reason, MAX_REASON_CHARS) || undefined,
  });
  return sendOrQueue(autopilot, target, clarification);
}

/** The terminal, or why it may not be asked. */
function findTarget(autopilot: Autopilot, requesterId: string, targetId: string): Terminal | string {
  // A string is the reason for refusal, a terminal the permission to ask; the caller tells them
  // apart by `typeof`.
  if (requesterId === targetId) {
    return 'Cannot use ask_agent on the triggering session itself; use read_terminal or inspect_agent instead.';
  }
  const target = autopilot.liveSessions.get(targetId);
  if (!target) return `Target agent "${targetId}" is not active.`;
  if (target.agentType === 'shell')
    return 'Cannot ask a plain shell terminal for coding-agent clarification.';
  if (hasEnded(target)) return `Target agent "${targetId}" has exited.`;
  const outside = (goal: string) =>
    `Target agent "${target.title}" is not participating in ${goal}; ask only participating peer agents.`;
  const run = autopilot.runs.getActiveGoalForSession(requesterId);
  // A requester with an active goal may ask only that goal's participants. Without one, it is
  // enough that the target is enabled.
  if (run && !participantOf(run, targetId)) return outside(`active Goal ${run.tag}`);
  return autopilot.isSessionEnabled(target) ? target : outside('an active Autopilot Goal');
}

function add(
  autopilot: Autopilot,
  target: Terminal,
  { projectKey, generation }: SharedContext,
  asked: Pick<Clarification, 'requesterSessionId' | 'question' | 'reason'>,
): Clarification {
  // `targetGeneration` and the baselines describe the target before the question reaches it.
  // `tryCorrelateClarificationResponse` measures later input, work and screen changes against such
  // baselines.
  const clarification: Clarification = {
    id: randomUUID(),
    projectKey,
    targetSessionId: target.id,
    targetGeneration: generation,
    ...asked,
    status: 'queued',
    createdAt: new Date().toISOString(),
    attempts: 0,
    ...baselinesOf(autopilot, target),
  };
  const { clarifications } = autopilot;
  clarifications.set(clarification.id, clarification);
  // A `Map` lists its keys in the order of insertion, so the oldest go first. With 101 entries one
  // is removed; with 100 or fewer the slice is empty.
  for (const id of [...clarifications.keys()].slice(0, -MAX_CLARIFICATIONS)) clarifications.delete(id);
  return clarification;
}

function sendOrQueue(
  autopilot: Autopilot,
  target: Terminal,
  clarification: Clarification,
): ClarificationAskResult {
  const clarificationId = clarification.id;
  // The peer is looked for before the target itself, because a free target must still wait while
  // another agent is active in the same worktree.
  const peer = waitForWorktree(autopilot, target);
  if (!peer && canTakeQuestion(autopilot, target)) {
    const error = deliverClarificationNow(autopilot, target, clarification);
    // The status is read from the clarification after the attempt, so it shows what the delivery
    // has made of it.
    if (error) return { ok: false, status: clarification.status, clarificationId, error };
    const note = `Clarification sent to ${target.title}. Defer overlapping work until response arrives.`;
    return { ok: true, status: 'sent', clarificationId, note };
  }
  // Reached when nothing was typed. The clarification keeps the status `queued` that `add` gave
  // it.
  autopilot.bumpProjectSteeringRev(target.id);
  const obstacle = peer
    ? `Shared worktree peer ${peer.title} is active`
    : 'Target agent is busy or has an active draft';
  // A reason given by the requester takes precedence; the obstacle is logged in its absence.
  autopilot.entry(target, {
    kind: 'question',
    outcome: 'reviewed',
    request: `Clarification queued for ${target.title}`,
    detail: clarification.question,
    reason: clarification.reason ?? `${obstacle}; deferred safe delivery`,
    reviewer: 'autopilot',
  });
  const note = peer
    ? `Shared worktree peer ${peer.title} is currently active; question queued without violating worktree lease.`
    : `Target agent ${target.title} is ${target.status()} or has an active draft; question queued without interrupting.`;
  return { ok: true, status: 'queued', clarificationId, note };
}
