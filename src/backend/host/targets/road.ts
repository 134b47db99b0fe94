import type {
  TargetBuildAnswer,
  TargetBuildFacts,
  TargetLinkFacts,
  TargetRunAnswer,
  TargetRunFacts,
  TargetStopAnswer,
} from '../../../shared/answers/host';
import type { UiText } from '../../../shared/language/authoredText';
import type { Target } from './projectContext';

/** How targets are built, run and stopped where they belong: on this computer, or on the board. */
export interface Road {
  /** The log, in a target's runtime folder, that tells of its runs. */
  readonly runLog: string;
  facts(target: Target): Promise<RoadFacts>;
  /** In the background it is answered as soon as it has begun. */
  build(target: Target, background: boolean): Promise<Outcome<TargetBuildAnswer<UiText>>>;
  run(target: Target, env?: NodeJS.ProcessEnv): Promise<Outcome<TargetRunAnswer<UiText>>>;
  stop(target: Target): Promise<Outcome<TargetStopAnswer<UiText>>>;
}

export type RoadFacts = TargetBuildFacts & TargetRunFacts & TargetLinkFacts;

/** An answer before the target's id and state are added. */
export type Outcome<Answer> = Omit<Answer, 'target_id' | 'runtime'>;

export const UNTOUCHED: Readonly<RoadFacts> = {
  build_state: 'idle',
  last_build_at: null,
  build_duration_ms: null,
  build_exit_code: null,
  build_error: null,
  run_state: 'stopped',
  pid: null,
  started_at: null,
  stopped_at: null,
  run_exit_code: null,
  run_signal: null,
  run_error: null,
  board_sync_state: null,
};
