import type { UiText } from '../../../shared/language/authoredText';
import type { TargetExecutionScope } from '../executionScope';
import type { Run } from './run';

/** The stacks whose programs the desktop inspector starts, so that it can attach to them. */
export const LIVE_INSPECTOR_LANGS: ReadonlySet<string> = new Set(['ts-react-electron']);

/** What the runner asks of the desktop inspector. */
export interface LiveInspector {
  /** The target's session, running or not. */
  view(scope: TargetExecutionScope): InspectorHostView | undefined;
  /** The command of its own plan as people see it; empty when it has none. */
  plannedCommand(scope: TargetExecutionScope): Promise<string>;
  launch(scope: TargetExecutionScope, options: InspectorLaunch): Promise<{ ok: boolean; error?: UiText }>;
  stop(scope: TargetExecutionScope): Promise<unknown>;
  /** The targets that have a session. */
  targets(): TargetExecutionScope[];
  /** Forgets the target's session unless it runs. */
  forgetStopped(scope: TargetExecutionScope): void;
  /** Stops all sessions and launches none until `resume`. */
  shutdown(): Promise<void>;
  resume(): void;
}

export interface InspectorLaunch {
  base_env?: NodeJS.ProcessEnv;
  command_override?: string;
}

export interface InspectorHostView extends Run {
  /** The command is not the one of the inspector's own plan. */
  isCustomCommand: boolean;
  failureRecordedForHost: boolean;
  markFailureRecordedForHost(): void;
}
