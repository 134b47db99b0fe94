import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { ContextInstruction, ContextResult } from '../../../shared/autopilot/context';
import { uiMessage } from '../../../shared/language/authoredText';
import { truncateText } from '../../models/answers/text';
import { type Autopilot, sessionProjectKey, type Terminal } from '../state/autopilot';
import {
  MAX_INSTRUCTION_CHARS,
  MAX_INSTRUCTIONS_PER_AGENT,
  MAX_RESULTS_PER_AGENT,
  MAX_WORK_SUMMARY_CHARS,
  type SharedContext,
} from '../state/records';
import { cancelClarificationsForTarget } from './clarifications';

// Nothing here stores a record: whoever has changed one says so, with `autopilot.changed.sharedContexts()`.

const MAX_EVIDENCE_CHARS = 240;

type Delivery = ContextInstruction['delivery'];

/** From which states an instruction may come into each. */
const COMES_FROM: Record<Exclude<Delivery, 'prepared'>, Delivery[]> = {
  sent: ['prepared'],
  confirmed: ['prepared', 'sent'],
  uncertain: ['prepared', 'sent'],
  superseded: ['prepared', 'sent', 'confirmed'],
  cancelled: ['prepared', 'sent', 'confirmed'],
};

/** Makes the terminal known, and brings its record up to date. */
export function syncSession(autopilot: Autopilot, session: Terminal): SharedContext {
  autopilot.liveSessions.set(session.id, session);
  const now = new Date().toISOString();
  const facts = factsOf(session);
  const context = autopilot.sharedContexts.get(session.id) ?? newContext(session.id, facts, now);
  autopilot.sharedContexts.set(session.id, context);
  const before = { ...context };
  // First, since what follows may come back here.
  Object.assign(context, facts, {
    projectId: facts.projectId ?? context.projectId,
    persona: facts.persona ?? context.persona,
    statusAt: facts.status === context.status ? context.statusAt : now,
    updatedAt: now,
  });
  if (before.generation && before.generation !== facts.generation) noteRestart(autopilot, context);
  if (before.projectKey && before.projectKey !== facts.projectKey) {
    // For the project that it has left, and for the one that it has joined.
    autopilot.bumpProjectSteeringRev(session.id);
    autopilot.bumpProjectSteeringRev(session.id);
  }
  return context;
}

function factsOf(session: Terminal) {
  const { id, title, agentType, cwd } = session;
  return {
    generation: session.generation() || id,
    title,
    agentType,
    projectKey: sessionProjectKey(session),
    projectId: session.projectId(),
    persona: session.persona(),
    cwd,
    worktreeLabel: basename(cwd) || cwd || undefined,
    ...liveFactsOf(session),
  };
}

/** What changes from moment to moment. */
export function liveFactsOf(session: Terminal) {
  return {
    status: session.status(),
    autopilotEnabled: session.enabled(),
    activeDraft: session.hasActiveDraft(),
    pendingSubmit: session.hasPendingSubmit(),
  };
}

function newContext(sessionId: string, facts: ReturnType<typeof factsOf>, now: string): SharedContext {
  const key = 'dashboard.work.unknown';
  return {
    sessionId,
    ...facts,
    statusAt: now,
    needsRevalidation: false,
    cancelled: false,
    workMessage: { key },
    workSummary: String(uiMessage(key)),
    workSummarySource: 'unknown',
    workSummaryAt: now,
    instructions: [],
    results: [],
    clarificationAttempts: 0,
    updatedAt: now,
  };
}

/** Another agent runs in the terminal now, which knows nothing of what the last one was told. */
function noteRestart(autopilot: Autopilot, context: SharedContext): void {
  const { sessionId } = context;
  markDelivery(context.instructions, 'uncertain');
  cancelClarificationsForTarget(autopilot, sessionId, 'Session restarted with a new generation');
  context.needsRevalidation = true;
  context.clarificationAttempts = 0;
  if (context.workSummarySource === 'supported') context.workSummarySource = 'inferred';
  autopilot.states.get(sessionId)?.forgetAgent();
  const phase = autopilot.fsmParticipant(sessionId)?.phase.kind;
  if (phase === 'delivering' || phase === 'working') {
    autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, restarted: true });
  }
  autopilot.bumpProjectSteeringRev(sessionId);
}

/** What the agent was told last. What the one before it was told says nothing of its work. */
export function currentInstruction({
  instructions,
  generation,
}: SharedContext): ContextInstruction | undefined {
  const latest = instructions.at(-1);
  return latest?.generation === generation ? latest : undefined;
}

export interface InstructionInput
  extends Pick<ContextInstruction, 'source' | 'kind' | 'text' | 'inputRevision'> {
  delivery: 'prepared' | 'sent';
  /** It takes the place of the work that the Autopilot has assigned. */
  supersedeAutopilot?: boolean;
}

export function recordInstruction(context: SharedContext, input: InstructionInput): ContextInstruction {
  if (input.supersedeAutopilot) markDelivery(context.instructions.filter(isAutopilotWork), 'superseded');
  const instruction: ContextInstruction = {
    id: randomUUID(),
    at: new Date().toISOString(),
    source: input.source,
    kind: input.kind,
    text: truncateText(input.text, MAX_INSTRUCTION_CHARS),
    delivery: input.delivery,
    generation: context.generation,
    inputRevision: input.inputRevision,
  };
  context.instructions = [...context.instructions, instruction].slice(-MAX_INSTRUCTIONS_PER_AGENT);
  context.updatedAt = instruction.at;
  return instruction;
}

/** Moves those on that may come into this state; what is final stays. True when there were any. */
export function markDelivery(instructions: ContextInstruction[], delivery: keyof typeof COMES_FROM): boolean {
  const moved = instructions.filter((instruction) => COMES_FROM[delivery].includes(instruction.delivery));
  for (const instruction of moved) instruction.delivery = delivery;
  return moved.length > 0;
}

/** Work that was never seen to begin no longer counts as under way. */
export function invalidateUnconfirmedGoalInstructions(
  autopilot: Autopilot,
  sessionId: string,
  { includeManual = false } = {},
): void {
  const context = autopilot.sharedContexts.get(sessionId);
  const counts = (instruction: ContextInstruction) =>
    includeManual ? instruction.kind !== 'clarification' : isAutopilotWork(instruction);
  if (!context || !markDelivery(context.instructions.filter(counts), 'uncertain')) return;
  context.needsRevalidation = true;
  context.updatedAt = new Date().toISOString();
}

function isAutopilotWork({ source, kind }: ContextInstruction): boolean {
  return source === 'autopilot' && kind === 'work';
}

/** What only repeats the newest result is that result. */
export function recordResult(
  context: SharedContext,
  { outcome, evidence, checks, verified, ...input }: Omit<ContextResult, 'id' | 'at' | 'generation'>,
): ContextResult {
  const { generation } = context;
  const summary = truncateText(input.summary, MAX_WORK_SUMMARY_CHARS);
  const newest = context.results.at(-1);
  if (newest?.generation === generation && newest.summary === summary && newest.outcome === outcome) {
    return newest;
  }
  const result: ContextResult = {
    id: randomUUID(),
    at: new Date().toISOString(),
    generation,
    outcome,
    summary,
    ...(evidence && { evidence: truncateText(evidence, MAX_EVIDENCE_CHARS) }),
    ...(checks?.length && { checks: structuredClone(checks) }),
    verified,
  };
  context.results = [...context.results, result].slice(-MAX_RESULTS_PER_AGENT);
  context.updatedAt = result.at;
  return result;
}

/** A work line that windows can translate. */
export function setWorkMessage(context: SharedContext, key: `dashboard.work.${string}`, text?: string): void {
  const isUnknown = key === 'dashboard.work.manualUncaptured' || key === 'dashboard.work.unknown';
  const source = isUnknown ? 'unknown' : 'supported';
  setWorkSummary(context, String(uiMessage(key, { text: text ?? '' })), source);
  context.workMessage = { key, text: text && truncateText(text, MAX_WORK_SUMMARY_CHARS) };
}

/** A work line in free text. */
export function setWorkSummary(
  context: SharedContext,
  text: string,
  source: SharedContext['workSummarySource'],
): void {
  context.workMessage = undefined;
  context.workSummary = truncateText(text, MAX_WORK_SUMMARY_CHARS);
  context.workSummarySource = source;
  context.workSummaryAt = new Date().toISOString();
}
