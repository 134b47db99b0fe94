import type { WorkbenchPersona } from '../persona';

/** The kind of program a terminal runs; "shell" is a plain shell without an agent. */
export type AgentType = 'pi' | 'codex' | 'claude' | 'agy' | 'shell';

/** A list of all of them, each once and in any order, for menus that must not forget one. */
export type EachOnce<Item, Rest = Item> = [Item] extends [never]
  ? readonly []
  : Rest extends Item
    ? readonly [Rest, ...EachOnce<Exclude<Item, Rest>>]
    : never;

export type PtyStatus =
  | 'starting'
  | 'running'
  | 'waiting_input'
  | 'completed'
  | 'waiting_permission'
  | 'needs_attention'
  | 'unknown'
  | 'agent_exited'
  | 'exited';

/** What a pane sends to create its terminal, or to come back to the one that still runs. */
export interface PtyCreateRequest {
  id: string;
  title: string;
  agentType: AgentType;
  cwd?: string;
  projectId?: string;
  cols?: number;
  rows?: number;
  customArgs?: string;
  initialPrompt?: string;
  autopilotEnabled?: boolean;
  autopilotGoal?: string;
  autoStartAgent?: boolean;
  useResumeFlag?: boolean;
  forceRestart?: boolean;
  /** Filled in by the core: the persona of the window that asks. */
  persona?: WorkbenchPersona;
}

export type PtyCreateResult =
  { ok: true; pid: number; reused: boolean; displaced?: Displacement } | { ok: false; error: string };

/** The terminal's own folder was missing when its program began. */
export interface Displacement {
  from: string;
  /** Where it began instead, by every name that the folder has. */
  to: string[];
}

/** What reads a terminal's keys now, whatever its pane was made for. */
export interface TerminalProgram {
  /** "shell" also before an agent has been started, and after it has ended. */
  runs: AgentType;
  /** Changes with every restart and with every agent that is launched. */
  generation: string;
  status: PtyStatus;
  /** A pager, an editor or any other program has the shell's keys. */
  isBusy: boolean;
  /** `ssh` or its like has them: what reads them is on another machine or terminal, where nobody can see it. */
  isElsewhere?: boolean;
  /** Where the shell is now, or was when it launched the agent; undefined where the system does not tell. */
  folder?: string;
  /** It has asked to be told where a paste begins and ends. */
  acceptsPaste: boolean;
  /** What a text would meet in place of an agent's empty input box: a dialog, anything else, or unsent text. */
  obstacle?: 'dialog' | 'other' | 'draft';
  /** "other" shells, such as fish, do not take a line that was written for a POSIX shell. */
  shell?: 'posix' | 'other' | 'powershell';
  /** The keys that empty a shell's line, where such are known. */
  emptyLine?: string;
}

export interface PtyStatusEvent {
  sessionId: string;
  status: PtyStatus;
  reason: string;
  snippet?: string;
  exitCode?: number;
  notify: boolean;
  /** Number of the announced permission prompt that shows now; an answer sends it back. */
  promptId?: number;
}

export interface PtyDataEvent {
  sessionId: string;
  data: string;
}

export interface PtyExitEvent {
  sessionId: string;
  exitCode: number;
}

export type PermissionDecision = 'approve' | 'deny';
