import type { BoardAppObservation, TransportState } from '../running/observation';

export interface AppDeployResult {
  /** Every application has passed. */
  ok: boolean;
  ssh_target: string;
  project_dir: string;
  application_count: number;
  results: DeployItem[];
  deployed_applications: DeployItem[];
  error?: undefined;
}

/** What became of one application. One that stopped before it was judged names the `stage`. */
export type DeployItem = Partial<Verdict> & { id: string; ok: boolean; stage?: DeployStage; error?: string };

export type DeployStage =
  | 'validate'
  | 'target_cwd'
  | 'build'
  | 'artifact_check'
  | 'staging_sha256'
  | 'stop_before_swap'
  | 'artifact_swap'
  | 'service_start'
  | 'oneshot_run'
  | 'rollback_stop'
  | 'registry_save';

interface Verdict {
  lang: string;
  mode: string;
  rolled_back: boolean;
  target_bin_path: string;
  host_sha256: string;
  target_sha256: string;
  sha256_matched: boolean;
  size_bytes: number;
  build_ms: number;
  deploy_ms: number;
  exit_code: number;
  oracle_detail: string;
  pid: number | null;
  run_state: BoardAppObservation['run_state'] | 'exited' | 'failed';
  transport_state: TransportState;
  configs: InstalledConfig[];
  stdout: string;
  stderr: string;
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

export function failAt(stage: DeployStage, facts: Partial<Verdict> & { error?: string }): never {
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
