import { atom } from 'jotai';
import type { LanguageTest } from '../../../../shared/answers/board';
import type { DeployReceipt, DiagnosisAnswer } from '../../../../shared/answers/desktop';
import type { TargetRuntime } from '../../../../shared/answers/host';
import type { BoardInventory, BoardTwin, ManagedApplication } from '../../../../shared/answers/liveBoard';
import { DESKTOP_PROFILE_ID } from '../../../../shared/projects/defaults';
import type { ProjectTargetSpec } from '../../../../shared/projects/records';
import { activeProjectAtom } from '../../../state/projects/projects';
import { dockProjectAtom } from '../../cells';

// What the board's tabs know belongs to the window: a tab takes it along to the other zone.

export const statusMessageAtoms = { bottom: atom(''), right: atom('') };

// The project's targets

export type TargetRow = ProjectTargetSpec & {
  runtime: Pick<TargetRuntime, 'build_state' | 'artifact_ready' | 'run_state' | 'is_desktop'> &
    Partial<TargetRuntime>;
};

export const targetsStatusAtom = atom<TargetRow[]>([]);

/** Until the backend has told how they stand, the targets as the list of projects has them. */
export const targetRowsAtom = atom((get): TargetRow[] => {
  const polled = get(targetsStatusAtom);
  if (polled.length === 0) return (get(activeProjectAtom)?.targets ?? []).map(untouched);
  const { askedAt, apps } = get(lastSeenAppsAtom);
  if (askedAt === 0) return polled;
  const { projectPath } = get(dockProjectAtom);
  return polled.map((target) =>
    hasChangedSince(target, askedAt) ? target : asSeen(target, apps, projectPath),
  );
});

/** Nobody has told of a target that runs since before Pelm was started. */
const hasChangedSince = ({ runtime }: TargetRow, time: number) =>
  runtime.is_desktop ||
  runtime.run_state === 'starting' ||
  [runtime.started_at, runtime.stopped_at].some((change) => Date.parse(change ?? '') >= time);

/** The backend knows a board's target from its deploy. A later inventory knows whether it runs now. */
function asSeen(target: TargetRow, apps: ManagedApplication[], project: string): TargetRow {
  const { run_state, artifact_sha256 } = target.runtime;
  const wasRunning = run_state === 'running';
  // Another project's program may have the same name.
  const seen = apps.find(
    ({ id, live_sha256, project_folders }) =>
      id === target.id &&
      (wasRunning || project_folders?.includes(project) || (live_sha256 && live_sha256 === artifact_sha256)),
  );
  if (!seen?.running && !wasRunning) return target;
  const { running, pid = null } = seen ?? {};
  return { ...target, runtime: { ...target.runtime, run_state: running ? 'running' : 'stopped', pid } };
}

function untouched(spec: ProjectTargetSpec): TargetRow {
  const is_desktop = spec.target_profile === DESKTOP_PROFILE_ID || spec.project_type === 'desktop-app';
  return {
    ...spec,
    runtime: { build_state: 'idle', artifact_ready: false, run_state: 'stopped', is_desktop },
  };
}

export const isLive = ({ runtime }: TargetRow) =>
  runtime.run_state === 'starting' || runtime.run_state === 'running';

/** Builds and runs that have been asked for and are not answered yet; the polls tell of them only later. */
export const openTargetActionsAtom = atom(0);

export const isAnyTargetBusyAtom = atom(
  (get) =>
    get(openTargetActionsAtom) > 0 ||
    get(targetRowsAtom).some((target) => target.runtime.build_state === 'building' || isLive(target)),
);

const chosenLogTargetAtom = atom('');

export const selectedLogTargetIdAtom = atom(
  (get) => {
    const listed = get(targetRowsAtom).map(({ id }) => id);
    const wishes = [get(chosenLogTargetAtom), get(dockProjectAtom).targetId ?? ''];
    return wishes.find((id) => listed.includes(id)) ?? listed[0] ?? '';
  },
  (_, set, id: string) => set(chosenLogTargetAtom, id),
);

export const targetLogKindAtom = atom<'build' | 'run'>('run');
export const targetLogsAtom = atom<{ targetId: string; build: string; run: string } | null>(null);

// Deploying

export type DeployView = 'logs' | 'receipt' | 'bsp' | 'multilang';

export interface DeployError {
  text: string;
  /** Where the backend has recorded this failure; missing when it has not. */
  debugContext?: string;
}

/** The name of the project for which a deploy or a language test runs. */
export const deployingProjectAtom = atom<string | null>(null);
export const deployRightModeAtom = atom<DeployView>('receipt');
export const deployErrorAtom = atom<DeployError | null>(null);
export const appDeployReceiptsAtom = atom<DeployReceipt[]>([]);
export const deployResultsAtom = atom<LanguageTest[]>([]);
export const deployLangAtom = atom('rust');

// The board

export const twinDataAtom = atom<BoardTwin | null>(null);
export const twinLoadingAtom = atom(false);
export const twinRightViewAtom = atom<'cores' | 'pinout'>('cores');
export const pinFilterAtom = atom('');

export const inventoryDataAtom = atom<BoardInventory | null>(null);
export const inventoryAskedAtAtom = atom(0);
export const inventoryLoadingAtom = atom(false);
export const managedAppsAtom = atom((get) => get(inventoryDataAtom)?.categories?.managed_apps ?? []);
/** What the board has told last. It outlives the link, after whose end nobody knows better. */
export const lastSeenAppsAtom = atom<{ askedAt: number; apps: ManagedApplication[] }>({
  askedAt: 0,
  apps: [],
});

// Diagnosis

export const diagTargetAppAtom = atom('');
export const diagArgsAtom = atom('');
export const diagReportAtom = atom<DiagnosisAnswer | null>(null);
export const runningDiagnosesAtom = atom(0);
export const diagRightTabAtom = atom<'dmesg' | 'gdb_raw'>('dmesg');
