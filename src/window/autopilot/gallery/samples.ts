/*
 * Made-up records for one project: a plan, its gate results, a running and a completed goal, and
 * two decisions that wait on the running one. They are built on each other from top to bottom when
 * the module loads, results from the plan, runs from both, decisions from the running goal, so the
 * order of the constants matters. The crowded samples and the tests start from these values, and
 * an edit here reaches them too.
 */
import type { GoalDecision, UserDecision } from '../../../shared/autopilot/decisions';
import type { GateResultRecord, GateSpec } from '../../../shared/autopilot/gates';
import type { GoalCommand, GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan } from '../../../shared/autopilot/plans';

/**
 * Fixed, so that the samples look the same on each load; only the start of the running goal is
 * taken from the clock.
 */
const AT = '2026-03-12T13:02:41Z';
const PROJECT = { projectId: 'am64x-can-gateway', projectName: 'am64x-can-gateway' };
/**
 * The const assertion keeps agentType a literal, which a plain object would widen to string.
 */
const TELEMETRY = {
  sessionId: 'gateway-telemetry',
  sessionTitle: 'gateway-telemetry',
  agentType: 'claude',
} as const;

/**
 * The command is split at every single space, so an argument cannot hold one: "clippy -- -D
 * warnings" becomes four arguments. The timeout of 60 000 ms is one minute.
 */
const gate = (id: string, label: string, command: string, required = true): GateSpec => ({
  id,
  label,
  executable: 'cargo',
  argv: command.split(' '),
  timeoutMs: 60_000,
  required,
  allowNetwork: false,
  origin: 'ai_drafted',
});

/**
 * The two criteria cover both ways of checking: the first is tied to a gate through gateIds, which
 * has to match the id "replay" below, and the second needs a person and names no gate.
 */
export const PLAN: AdvancedPlan = {
  version: 1,
  planId: 'plan',
  draftRevision: 1,
  planVersion: 2,
  planHash: '5d0e7a3100',
  deliveryWorktreeRoot: '/home/mira/code/am64x-can-gateway',
  participantSessionId: 'gateway-telemetry',
  participantGeneration: '1',
  effectiveIsolationMode: 'linux_bwrap',
  summary: 'Frames wait in a bounded queue while the broker is away and are sent in order when it returns.',
  doneWhen: [
    {
      id: 'a',
      text: 'After an outage the broker has every frame, in order.',
      verification: 'deterministic',
      gateIds: ['replay'],
      status: 'pending',
    },
    {
      id: 'b',
      text: 'On the board, pulling the cable loses nothing.',
      verification: 'hardware',
      status: 'needs_human',
    },
  ],
  gates: [
    gate('replay', 'Ten-minute outage replay', 'test --test outage_replay'),
    gate('clippy', 'Clippy without warnings', 'clippy -- -D warnings', false),
  ],
  milestones: [],
  policy: { mode: 'final_only', maxGateRetries: 2 },
  verificationLogicHashes: {},
  inspectedTools: ['list_dir: crates/gateway/tests', 'read_file: crates/gateway/src/bridge.rs'],
  draftedAt: AT,
  draftedBy: 'model',
};

/**
 * One result for each gate of the plan, its outcome taken from required: the replay fails with
 * exit code 1, clippy passes with 0. The output is the same for both, and its numbers agree with
 * the summary of GATE_FAILURE: 48000 − 47788 = 212 lost frames.
 */
const RESULTS = PLAN.gates.map(
  ({ id, label, required }): GateResultRecord => ({
    id,
    batchId: 'batch',
    gateId: id,
    gateLabel: label,
    planVersion: 2,
    isolationMode: 'linux_bwrap',
    networkAllowed: false,
    completionTier: 'sandbox_verified',
    ranAt: AT,
    batchSnapshot: {
      fingerprint: '',
      sourceFingerprint: '',
      dependenciesFrozen: true,
      headRevision: '',
      dirty: true,
      fileCount: 1,
      excludedDirs: [],
      capturedAt: AT,
    },
    snapshotValid: true,
    exitCode: required ? 1 : 0,
    passed: !required,
    durationMs: 18_204,
    outputExcerpt: 'assertion failed: received == sent\n  left: 47788, right: 48000',
  }),
);

/**
 * The title doubles as session id, so titles within a run must differ. The given facts are spread
 * last and win over the defaults, which include 2 180 000 ms of work, or 36 minutes 20 seconds.
 */
export const participant = (title: string, facts: Partial<GoalParticipant>): GoalParticipant => ({
  sessionId: title,
  title,
  agentType: 'claude',
  cwd: PLAN.deliveryWorktreeRoot,
  worktreeRoot: '',
  worktreeLabel: 'feat/can-telemetry',
  state: 'working',
  workingMs: 2_180_000,
  waitingAutopilotMs: 24_000,
  waitingUserMs: 125_000,
  idleMs: 363_000,
  stateSinceAt: 0,
  dispatchCount: 4,
  ...facts,
});

/**
 * Commands lie 372 seconds apart: places 0, 1 and 2 fall at 0:00, 6:12 and 12:24. Odd places are
 * escalations, even ones follow-ups. It takes just one parameter, so map can be given it directly
 * and the extra arguments are ignored.
 */
export const command = (place: number): GoalCommand => ({
  ...TELEMETRY,
  id: `command-${place}`,
  at: AT,
  offsetMs: place * 372_000,
  kind: place % 2 ? 'user_escalation' : 'follow_up',
  questionFromAgent: 'Run cargo test -p gateway?',
  promptSent: 'Yes',
  delivery: 'confirmed',
  reason: 'Tests change nothing.',
  reviewer: 'rule',
  latencyMs: 2100,
});

/**
 * The start is reckoned back from the moment of loading by the same 3 877 000 ms as the total, so
 * the goal seems to have run for 1 hour, 4 minutes and 37 seconds whenever it is opened. The title
 * of the first participant matches participantSessionId in the plan.
 */
export const RUNNING: GoalRun = {
  ...PROJECT,
  id: 'running',
  tag: 'G2',
  projectKey: '',
  colorKey: 'indigo',
  level: 2,
  allowAutoDeny: false,
  status: 'running',
  goal: 'No CAN frame is lost when the broker is away for up to ten minutes, and the boot check accepts both partition tables.',
  mode: 'advanced',
  advancedPlan: PLAN,
  advancedState: {
    phase: 'waiting_goal_decision',
    activeMilestoneIndex: 0,
    turnsSinceCheckpoint: 0,
    gateRepairAttempts: 2,
    consecutiveSnapshotInvalidations: 0,
    scopeReconfirmRequired: false,
    initialWorkSeq: 0,
    gateHistory: RESULTS,
    completionTier: 'sandbox_verified',
  },
  startedAt: new Date(Date.now() - 3_877_000).toISOString(),
  totalDurationMs: 3_877_000,
  reviewerCalls: 11,
  reviewerLatencyMs: 38_400,
  participants: [
    participant('gateway-telemetry', { state: 'waiting_user' }),
    participant('boot-layout-offsets', { agentType: 'codex' }),
  ],
  commands: [0, 1, 2].map(command),
  chatMessages: [
    { id: 'question', role: 'user', at: AT, text: 'What if the board restarts during an outage?' },
    {
      id: 'reply',
      role: 'assistant',
      at: AT,
      text: 'The queue in `bridge.rs` lives in memory, so those frames would be **lost**.',
      activities: ['get_goal_state'],
      proposals: [
        {
          ...TELEMETRY,
          id: 'proposal',
          kind: 'steer_agent',
          title: 'Send instruction to gateway-telemetry',
          summary: '',
          text: 'Keep the queue on disk.',
          reason: 'A restart would empty the queue.',
          status: 'pending',
        },
      ],
    },
  ],
};

/**
 * What is not overridden comes from RUNNING, such as plan, participants, commands and total
 * duration. The duration is therefore not the difference between start and end, which are the same
 * instant here.
 */
export const COMPLETED: GoalRun = {
  ...RUNNING,
  id: 'completed',
  tag: 'G1',
  colorKey: 'teal',
  status: 'completed',
  startedAt: AT,
  endedAt: AT,
  report: {
    generatedAt: AT,
    reviewer: 'model',
    source: 'model',
    executiveSummary: 'The gateway now rides out a ten-minute outage without losing a frame.',
    completed: [
      {
        title: 'Queue on disk',
        detail: 'Frames are sent in order.',
        agentTitle: 'gateway-telemetry',
        evidence: '48000 sent, 48000 received',
        verified: true,
      },
    ],
    blocks: [
      {
        title: 'Flash wear',
        detail: 'Every frame is written on its own.',
        severity: 'warning',
        source: 'agent',
      },
    ],
    nextSteps: [
      {
        action: 'Write in batches',
        rationale: 'Fewer writes spare the eMMC.',
        suggestedPrompt: 'Flush every 200 ms.',
      },
    ],
  },
};

/**
 * Ties a decision to the running goal: goalRunId is what the dialog filters by to show it under
 * its run. The color is written out and has to be kept equal to that of RUNNING by hand.
 */
const OF_RUN = {
  ...PROJECT,
  goalRunId: RUNNING.id,
  goalTag: RUNNING.tag,
  goalColorKey: 'indigo',
  createdAt: AT,
  status: 'pending',
} as const;

/**
 * Takes only the first result, the failed replay, so its output is what the card shows as
 * evidence.
 */
export const GATE_FAILURE: GoalDecision = {
  ...OF_RUN,
  id: 'failure',
  kind: 'gate_failure',
  planVersion: 2,
  summary: 'The replay lost 212 of 48 000 frames after the queue wrapped once.',
  gateResults: RESULTS.slice(0, 1),
  snapshotFingerprint: '7c1e09af00',
  suggestedActions: [],
};

/**
 * The excerpt copies a terminal menu line by line; the leading spaces are part of its layout and
 * should stay. The answer tests use this record's id for their card.
 */
export const QUESTION: UserDecision = {
  ...OF_RUN,
  ...TELEMETRY,
  id: 'question',
  generation: '1',
  kind: 'question',
  triggerSource: 'agent_question',
  promptQuestion: 'Which broker is the one in production?',
  promptExcerpt: [
    'The gateway can publish to either broker.',
    'Both are named in the deployment notes.',
    '□ Broker',
    'Which broker is the one in production?',
    '❯ 1. mqtt-a, behind the plant firewall',
    '     Reached by every gateway today',
    '  2. mqtt-b, in the cloud',
    '     Needs a certificate for each gateway',
    '  3. Type something.',
    'Enter to select · ↑/↓ to navigate · Esc to cancel',
  ].join('\n'),
  autopilotReason: 'Only you can know this.',
};
