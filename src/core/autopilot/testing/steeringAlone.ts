/*
 * Wires a real Autopilot to flows that mostly just write down what they were asked to start. Tests
 * can so check when the steering would call a reviewer, without any model. The returned object
 * offers the steering functions bound to this one Autopilot, the list of notes, and a way to start
 * a run. A run is written by hand as a record, put into the list, and then announced to the state
 * machine.
 */
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { AutopilotServices } from '../../terminals/autopilot/autopilotServices';
import { advancedFlows } from '../advanced/flows';
import { processQueuedClarification } from '../asking/delivery';
import { syncSession } from '../context/sharedContext';
import { Autopilot, type Flows, type Terminal } from '../state/autopilot';
import { onStatus } from '../steering/intake';
import { sweep } from '../steering/sweep';
import { clearIdleUserSubmit, forget, noteManualInstruction, noteUserInput } from '../steering/userInput';
import type { Steering } from './fakeTerminal';

/** The steering without the reviewers: what it would start is only noted, such as "turn a end_of_turn". */
export function steeringAlone(services: AutopilotServices) {
  const started: string[] = [];
  // Empty words are dropped, so a turn without a peer's answer reads "turn a end_of_turn". The
  // push happens before the promise is returned, so the note is there as soon as the call is back.
  const note = async (...words: unknown[]) => void started.push(words.filter(Boolean).join(' '));
  // These functions use `autopilot`, which is declared further down. That works as long as none of
  // them is called before its constructor has returned.
  const flows: Flows = {
    handleFsmEffects: (effects) => {
      for (const { type, sessionId } of effects) {
        // The one effect that is carried out: timers left running would fire later in the test.
        // Other effects are passed over.
        if (type === 'CancelParticipantTimers') autopilot.states.get(sessionId)?.clearTimers();
      }
    },
    reviewPermission: ({ id }) => note('permission', id),
    reviewAttention: ({ id }) => note('attention', id),
    reviewTurnEnd: ({ id }, s, trigger) => note('turn', id, trigger, s.peerAnswers[0]?.answer),
    // The timer is real but does nothing at its end, so the state shows a pending confirmation and
    // no review follows.
    schedulePostActionConfirm: (_, s) => s.startTimer('confirmTimer', autopilot.times.confirmMs, () => {}),
    // Not a note: queued questions are really delivered.
    processQueuedClarification: (session) => processQueuedClarification(autopilot, session),
    maybeCheckGoalCompletion: () => {},
    finalizeGoalRun: async () => {},
    advanced: advancedFlows(() => autopilot),
    endAbandonedRun: () => {},
  };
  const nothing = () => {};
  const changes = { goalRuns: nothing, decisions: nothing, goalDecisions: nothing, sharedContexts: nothing };
  const autopilot: Autopilot = new Autopilot(services, flows, changes);
  const steering: Steering = {
    syncSessions: (sessions) => {
      for (const session of sessions) syncSession(autopilot, session);
    },
    onStatus: (...given) => onStatus(autopilot, ...given),
    sweep: (sessions) => sweep(autopilot, sessions),
    noteUserInput: (...given) => noteUserInput(autopilot, ...given),
    noteManualInstruction: (...given) => noteManualInstruction(autopilot, ...given),
    clearIdleUserSubmit: (...given) => clearIdleUserSubmit(autopilot, ...given),
    forget: (sessionId) => forget(autopilot, sessionId),
  };
  const startRun = (...terminals: { adapter: Terminal }[]) =>
    beginRun(
      autopilot,
      terminals.map(({ adapter }) => adapter),
    );
  return { ...steering, autopilot, started, startRun };
}

function beginRun(autopilot: Autopilot, sessions: Terminal[]): GoalRun {
  // Serves as both id and tag; the counter is raised first, so two runs of one Autopilot do not
  // share it.
  const tag = `G${++autopilot.runs.goalRunCounter}`;
  const run: GoalRun = {
    id: tag,
    tag,
    projectId: 'shop',
    projectName: 'Shop',
    projectKey: 'shop',
    goal: 'Add a cart',
    mode: 'simple',
    colorKey: 'teal',
    level: 2,
    allowAutoDeny: false,
    status: 'running',
    startedAt: new Date().toISOString(),
    totalDurationMs: 0,
    reviewerCalls: 0,
    reviewerLatencyMs: 0,
    commands: [],
    participants: sessions.map(({ id, title, agentType, cwd }) => ({
      sessionId: id,
      title,
      agentType,
      cwd,
      worktreeRoot: cwd,
      state: 'idle',
      stateSinceAt: Date.now(),
      workingMs: 0,
      waitingAutopilotMs: 0,
      waitingUserMs: 0,
      idleMs: 0,
      dispatchCount: 0,
    })),
  };
  // The event below names the run by its id alone, so the run is put into the list first.
  autopilot.runs.goalRuns.unshift(run);
  // The record above calls every participant idle, while the event carries the terminal's status
  // and work count as they are now.
  const participants = sessions.map((session) => ({
    sessionId: session.id,
    worktreeRoot: session.cwd,
    initialStatus: session.status(),
    workSeq: session.workSeq(),
  }));
  autopilot.dispatchGoalFsm({ type: 'GoalStarted', runId: tag, participants });
  return run;
}
