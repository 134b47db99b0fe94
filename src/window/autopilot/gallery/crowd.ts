/*
 * Builds oversized variants of the samples by spreading each one and overriding what should grow,
 * so a change to a sample shows here too. The runs, their decisions and the plan hang together by
 * id: the decisions name runs that the list below really holds.
 */
import { AUTOPILOT_COLOR_PALETTE } from '../../../shared/autopilot/colors';
import type { GoalDecision, UserDecision } from '../../../shared/autopilot/decisions';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPlan } from '../../../shared/autopilot/plans';
import { COMPLETED, command, GATE_FAILURE, PLAN, participant, QUESTION, RUNNING } from './samples';

// More of everything, and longer, than any dialog has room for.

const LONG_TITLE = 'Modbus RTU register map and regression tests, and then everything else that came up';
/**
 * Without a space in it, unlike the title, so it tests wrapping inside a word.
 */
const LONG_PATH =
  'crates/gateway/tests/fixtures/outage_replay_with_wrapped_queue_and_two_partition_tables.json';
const STATES = ['waiting_user', 'working', 'waiting_worktree', 'steering', 'settled', 'exited'] as const;
const ENDS = ['completed', 'limit_reached', 'stopped', 'blocked'] as const;

/**
 * Network access follows required, so the replay gate has it and the clippy gate does not, and
 * both cases are seen.
 */
export const CROWDED_PLAN: AdvancedPlan = {
  ...PLAN,
  effectiveIsolationMode: 'host_env_only',
  inspectedTools: [`read_file: ${LONG_PATH}`, ...(PLAN.inspectedTools ?? [])],
  doneWhen: PLAN.doneWhen.map((criterion) => ({
    ...criterion,
    text: `${criterion.text} ${RUNNING.goal}`,
    gateIds: ['outage-replay', 'unit-tests', 'clippy-without-warnings'],
  })),
  gates: PLAN.gates.map((gate) => ({
    ...gate,
    argv: [...gate.argv, LONG_PATH],
    allowNetwork: gate.required,
  })),
};

/**
 * Place 0 keeps its id because the sample decisions point to it; the others become run-1, run-2
 * and so on. The index at the end of each long participant title matters, since the title is also
 * the session id and would otherwise repeat. The twelve next steps are one shared object, fine for
 * reading but not for changing.
 */
const crowded = (run: GoalRun, place: number): GoalRun => ({
  ...run,
  id: place === 0 ? run.id : `run-${place}`,
  tag: `G${140 - place}`,
  colorKey: AUTOPILOT_COLOR_PALETTE[place % AUTOPILOT_COLOR_PALETTE.length]?.key ?? '',
  projectName: 'rs485-bridge-firmware-migration-2026',
  goal: `${run.goal}\n- ${LONG_TITLE}\n- ${LONG_PATH}`,
  participants: STATES.map((state, at) =>
    participant(at % 2 ? `agent ${at}` : `${LONG_TITLE} ${at}`, {
      state,
      worktreeLabel: at % 3 ? 'main' : 'feat/replay-after-a-ten-minute-outage',
      ...(at === 1 && {
        healthCheck: { status: 'stalled', summary: 'Nothing has moved.', at: '', reason: '', reviewer: '' },
      }),
    }),
  ),
  commands: Array.from({ length: 250 }, (_, at) => command(at)),
  chatMessages: run.chatMessages?.map((message) => ({
    ...message,
    activities: message.activities && [...message.activities, `read_agent_terminal (${LONG_TITLE})`],
    proposals: message.proposals?.map((proposal) => ({ ...proposal, sessionTitle: LONG_TITLE })),
  })),
  report: run.report && {
    ...run.report,
    completed: run.report.completed.map((item) => ({ ...item, agentTitle: LONG_TITLE, evidence: LONG_PATH })),
    nextSteps: Array(12).fill({ ...run.report.nextSteps[0], targetAgentTitle: LONG_TITLE }),
  },
});

/**
 * Places 0 and 1 are running. From place 2 on the ends take turns: 2 % 4 gives stopped, 3 blocked,
 * 4 completed.
 */
export const CROWDED_RUNS = Array.from({ length: 40 }, (_, place) =>
  crowded(place < 2 ? RUNNING : { ...COMPLETED, status: ENDS[place % ENDS.length] ?? 'completed' }, place),
);

/**
 * The first belongs to the run at place 0 and the second to run-1, so both running goals have a
 * card. Their ids differ, as they serve as React keys and as keys of the typed input.
 */
export const CROWDED_GOAL_DECISIONS: GoalDecision[] = [
  {
    ...GATE_FAILURE,
    kind: 'human_acceptance',
    completionTier: 'host_checked',
    doneWhen: CROWDED_PLAN.doneWhen,
    diffStat: Array(12).fill(`${LONG_PATH} | 12 ++++--`).join('\n'),
  },
  { ...GATE_FAILURE, id: 'changed', goalRunId: 'run-1', kind: 'verification_reconfirm', gateResults: [] },
];

/**
 * Both wait on the same run, one as a question and one as a permission.
 */
export const CROWDED_DECISIONS: UserDecision[] = [
  { ...QUESTION, sessionTitle: LONG_TITLE },
  {
    ...QUESTION,
    id: 'push',
    kind: 'permission',
    promptQuestion: 'Run this?',
    promptExcerpt: `rm ${LONG_PATH}`,
  },
];
