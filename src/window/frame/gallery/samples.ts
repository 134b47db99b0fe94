/*
 * Holds the made-up projects, sessions, branches and prompts that fill the sample window. Sessions
 * name their project by id, and a session's id is its title, so BRANCHES and the map from
 * `promptsOf` are both keyed by titles. CROWD is worked out from SESSIONS, with a number added to
 * ids and titles so that the copies stay distinct.
 */
import type { AgentType, PtyStatus } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { project as sampleProject } from '../../state/testWindow';

/**
 * One name supplies a target's id, name and folder: 'gateway' becomes a target in
 * `crates/gateway`. Without `targets` the project has an empty list.
 */
const project = (id: string, targets: string[] = []) =>
  sampleProject(id, {
    path: `/home/mira/code/${id}`,
    lang: 'rust',
    artifact: { ready: true },
    compatibility: { status: 'compatible', badge_text: '', detail: '' },
    targets: targets.map((target) => ({
      id: target,
      name: target,
      cwd: `crates/${target}`,
      project_type: 'arm-embedded-app',
      target_profile: 'phyboard-am64x-alpha',
      lang: 'rust',
      abi: 'aarch64-musl',
      mode: 'service',
      build_cmd: '',
      run_cmd: '',
      host_artifact: '',
      target_bin_path: '',
    })),
  });

export const PROJECTS = [
  project('am64x-can-gateway', ['gateway', 'can-replay']),
  project('hmi-panel-line3'),
  project('rs485-bridge-firmware-migration-2026'),
];

/**
 * The title serves as the id too, so two sessions in one list must not share a title.
 */
const session = (
  projectId: string,
  title: string,
  agentType: AgentType,
  lastStatus: PtyStatus,
  lastPromptSnippet?: string,
): WorkspaceSession => ({
  id: title,
  title,
  agentType,
  cwd: `/home/mira/code/${projectId}`,
  projectId,
  createdAt: 0,
  lastStatus,
  lastPromptSnippet,
});

/**
 * The order counts: the sample window makes the third one active. Only 'gateway-telemetry' waits
 * for a permission, so `promptsOf` returns a single entry for this list.
 */
export const SESSIONS = [
  session(
    'am64x-can-gateway',
    'gateway-telemetry',
    'claude',
    'waiting_permission',
    'cargo test -p gateway -- --include-ignored',
  ),
  session('am64x-can-gateway', 'boot-layout-offsets', 'codex', 'running'),
  session('am64x-can-gateway', 'Modbus RTU register map and regression tests', 'pi', 'completed'),
  session('am64x-can-gateway', '#1', 'shell', 'running'),
  session('hmi-panel-line3', 'touch-latency', 'agy', 'waiting_input'),
  session('hmi-panel-line3', 'i18n-strings', 'claude', 'agent_exited'),
];

/** The prompts that the sample terminals show. */
export const promptsOf = (sessions: WorkspaceSession[]) =>
  new Map(
    sessions.flatMap(({ id, lastStatus }) =>
      lastStatus === 'waiting_permission' ? [[id, { id: 1, since: 0 }]] : [],
    ),
  );

/**
 * A session without an entry, such as '#1', is shown on 'main' by the sample window.
 */
export const BRANCHES: Record<string, string> = {
  'gateway-telemetry': 'feat/can-telemetry',
  'boot-layout-offsets': 'fix/boot-layout',
  'Modbus RTU register map and regression tests': 'feat/modbus-map',
};

/** More than any window has room for. */
export const CROWD = [1, 2, 3, 4].flatMap((copy) =>
  SESSIONS.map((original) => ({
    ...original,
    id: `${original.id} ${copy}`,
    title: `${original.title}, and then everything else that came up ${copy}`,
  })),
);
