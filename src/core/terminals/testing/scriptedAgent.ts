/*
 * Gives tests a real PtySession and monitor with no program behind them. Constructing the agent
 * registers its session; show then feeds the monitor a status report and a drawn screen, and waits
 * until the session reports the matching status. What the session writes is collected in typed.
 */
import type { AgentType } from '../../../shared/terminals/records';
import { AgentOutputMonitor } from '../monitor/agentMonitor';
import type { PseudoTerminal } from '../process/pseudoTerminal';
import { FlowControl } from '../session/flowControl';
import { type LiveSessions, PtySession } from '../session/ptySession';
import { eventually } from './testTerminals';

const RULE = '─'.repeat(40);
/**
 * Left the state as the report spells it, right the session status that show waits for.
 */
const STATES = { idle: 'waiting_input', working: 'running', done: 'completed' } as const;

/**
 * One object shared by all scripted agents, so a spy put on one of its methods must be restored
 * after the test.
 */
export const NO_PROGRAM: PseudoTerminal = {
  pid: -1,
  cols: 100,
  rows: 30,
  write: () => {},
  resize: () => {},
  kill: () => {},
  pause: () => {},
  resume: () => {},
  onData: () => {},
  onExit: () => {},
};

/** An agent's terminal without a program in it: the test says what it shows, and sees what is typed. */
export class ScriptedAgent {
  readonly typed: string[] = [];
  readonly session: PtySession;

  constructor(sessions: LiveSessions, id: string, agentType: AgentType = 'claude') {
    // Detected statuses are passed to nobody, so a test that needs their effects must call for
    // them itself.
    const monitor = new AgentOutputMonitor({ agentType, onStatusDetected: () => {} });
    this.session = new PtySession(
      {
        id,
        title: id,
        agentType,
        cwd: '/work',
        ptyProcess: NO_PROGRAM,
        monitor,
        exitMarker: '',
        flow: new FlowControl(NO_PROGRAM, () => 0),
        autopilotEnabled: false,
        autopilotGoal: '',
      },
      {
        writeInternal: (_session, data) => void this.typed.push(data),
        cancelAutopilot: () => {},
        watchSubmission: () => {},
      },
    );
    sessions.add(this.session);
  }

  /** Shows these rows above the input box, and reports the state as the tools do. */
  async show(state: keyof typeof STATES, ...rows: string[]): Promise<void> {
    const { agentType } = this.session;
    const glyph = agentType === 'codex' ? '›' : '❯';
    const screen = [...rows, '', RULE, glyph, RULE, '  ? for shortcuts'].join('\r\n');
    const app = agentType === 'claude' ? 'claude-code' : agentType;
    const report = `\x1b]7501;state=${state}:app=${app}\x07`;
    // Cursor home and clear come before the rows, so nothing of an earlier show is left on the
    // screen.
    this.session.monitor.onData(`${report}\x1b[?2004h\x1b[H\x1b[2J${screen}`);
    await this.session.flush();
    // The second function is called for its text, so it names the status at that moment and not
    // the one at the start.
    await eventually(
      () => this.session.status() === STATES[state],
      () => `${state}, not ${this.session.status()}`,
    );
    // Set by hand because no status handler is attached to do it, and for every state, even
    // 'idle'. A test of start-up must reset it after show.
    this.session.sawWork = true;
  }
}
