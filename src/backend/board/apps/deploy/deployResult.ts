import type { DeployReceipt, DeployResult, DeployVerdict } from '../../../../shared/answers/desktop';
import type { BoardAppObservation, TransportState } from '../running/observation';

export interface AppDeployResult extends DeployResult<DeployItem> {
  project_dir: string;
  deployed_applications: DeployItem[];
  error?: undefined;
}

/** One that stopped before it was judged names the `stage`; so does one of which nothing was sent. */
export type DeployItem = DeployReceipt<DeployStage> & Partial<Verdict>;

export type DeployStage =
  | 'validate'
  | 'target_cwd'
  | 'build'
  | 'artifact_check'
  | 'verified'
  | 'staging_sha256'
  | 'stop_before_swap'
  | 'artifact_swap'
  | 'service_start'
  | 'oneshot_run'
  | 'rollback_stop'
  | 'registry_save';

interface Verdict extends DeployVerdict {
  pid: number | null;
  run_state: BoardAppObservation['run_state'] | 'exited' | 'failed';
  transport_state: TransportState;
  configs: InstalledConfig[];
}

export interface InstalledConfig {
  target_path: string;
  policy: string;
  /** Empty when the file could not be written. */
  outcome: string;
}

/** Ends the turn of one application; the next one follows. */
class StageFailure extends Error {
  constructor(readonly facts: Omit<DeployItem, 'id' | 'ok'>) {
    super(facts.error);
  }
}

export function failAt(
  stage: Exclude<DeployStage, 'verified'>,
  facts: Partial<Verdict> & { error?: string },
): never {
  throw new StageFailure({ ...facts, stage });
}

export async function answerStageFailure<T>(id: string, work: () => Promise<T>): Promise<T | DeployItem> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof StageFailure) return { id, ...error.facts, ok: false };
    throw error;
  }
}
