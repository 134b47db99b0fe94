import type { GoalRun, GoalStartRequest } from '../../../shared/autopilot/goalRuns';
import { AutopilotController } from '../controller';
import { Bench } from './bench';
import { markOf } from './byteRules';
import type { FakeTerminal } from './fakeTerminal';
import type { ModelAnswer, ModelRequest } from './scriptedModel';

/** How the prompts of each kind of question are told apart. */
const MARKS = {
  turn: 'finish_turn_decision',
  permission: '"decision": "approve"',
  completion: 'settled with no further per-agent work',
  attention: 'terminal-operator agent',
  recovery: 'post-reply recovery agent',
  watchdog: 'read-only watchdog',
};

const NOT_SCRIPTED = () => new Error('Not scripted');

type Question = keyof typeof MARKS;

/** The whole Autopilot, sweeping, with a model that has one answer for each kind of question. */
export class GoalBench extends Bench<AutopilotController> {
  readonly answers: Record<Question, (request: ModelRequest) => ModelAnswer> = {
    turn: () => ({ action: 'none', reason: 'Done' }),
    permission: () => ({ decision: 'approve', reason: 'Harmless' }),
    completion: () => ({ status: 'completed', reason: 'All is there' }),
    attention: NOT_SCRIPTED,
    recovery: NOT_SCRIPTED,
    watchdog: NOT_SCRIPTED,
  };

  constructor(dataFolder?: string) {
    super((services) => new AutopilotController(services), dataFolder);
    this.model.answer = (request) => {
      const question = questionOf(request);
      return question ? this.answers[question](request) : NOT_SCRIPTED();
    };
    this.keepSweeping();
  }

  /** Answers the run itself, which goes on changing. */
  async start(terminals: FakeTerminal[], more?: Partial<GoalStartRequest>): Promise<GoalRun> {
    const participants = terminals.map(({ id }) => ({ sessionId: id }));
    const request = { goal: 'Add a cart', projectId: 'shop', participants, ...more };
    const answer = await this.controller.startGoalRun(request, this.adapters());
    const run = answer.ok && this.controller.autopilot.runs.find(answer.goalRun.id);
    if (!run) throw new Error(answer.ok ? 'The run is gone' : answer.error);
    return run;
  }

  timesAsked(question: Question): number {
    return this.model.requests.filter((request) => questionOf(request) === question).length;
  }
}

/** Its model gives one next step after the other, takes the first choice of a dialog, and finds long work in order. */
export class BusyBench extends GoalBench {
  private stepCount = 0;

  constructor() {
    super();
    this.answers.turn = () => ({ action: 'answer', answer: this.nextStep(), reason: 'Not done yet' });
    this.answers.watchdog = () => ({ status: 'working' });
    this.answers.attention = () => [
      ['send_keys', { keys: ['Enter'], reason: 'The first will do' }],
      ['finish_decision', { outcome: 'answered', reason: 'Picked' }],
    ];
  }

  /** Like no other, so that it does not count as a repetition. */
  nextStep(): string {
    return `Do ${markOf(++this.stepCount)}`;
  }
}

export function questionOf({ systemPrompt }: ModelRequest): Question | undefined {
  return (['turn', 'permission', 'completion', 'attention', 'recovery', 'watchdog'] as const).find((kind) =>
    systemPrompt.includes(MARKS[kind]),
  );
}
