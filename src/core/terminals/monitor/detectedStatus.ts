import type { PtyStatus } from '../../../shared/terminals/records';

/** One status change of a monitor. */
export interface DetectedStatus {
  status: PtyStatus;
  /** Which source decided, in fixed English. */
  reason: string;
  /** Text from the screen or the report; often empty. */
  snippet: string;
  /** Only for `exited`, and for `agent_exited` when the shell reported how the agent ended. */
  exitCode?: number;
  /** Number of the announced permission prompt, while one shows. */
  promptId?: number;
}

/** `notify` asks for an alert; the alert policy decides what reaches the user. */
export type StatusListener = (change: DetectedStatus, notify: boolean) => void;
