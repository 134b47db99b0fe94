/*
 * Keeps a fixed table of how stacks with a script of their own are checked, what that leaves
 * behind and how they are started, and looks a stack up by name. Paths on the board are worked out
 * once, when the module loads.
 */
import { kernelModulePath, overlayPath, servicePath } from '../manifest/installPaths';

/** How the first sources of a stack are checked and described by a script of theirs, the same on every system. */
export interface ScriptedBuild {
  id: string;
  build_cmd: string;
  host_artifact: string;
  /**
   * Absent for the overlay and the kernel module, which are not programs to start.
   */
  run_cmd?: string;
  /** Where it goes on a board, for stacks that can run there. */
  boardPath?: string;
}

/**
 * Names outside the table, inherited ones such as "constructor" included, give undefined. The
 * entry is the table's own object, shared by all callers.
 */
export function scriptedBuild(lang: string): ScriptedBuild | undefined {
  return Object.hasOwn(SCRIPTED_BUILDS, lang) ? SCRIPTED_BUILDS[lang] : undefined;
}

/**
 * Artifact names must match what the scripts write. For the kernel module that is a JSON manifest,
 * while its path on the board names the .ko file.
 */
const SCRIPTED_BUILDS: Readonly<Record<string, ScriptedBuild>> = {
  'ts-react-web': {
    id: 'desktop-ts-react-web',
    build_cmd: 'node server.mjs --verify',
    host_artifact: 'target/desktop-web-bundle.html',
    run_cmd: 'node server.mjs',
  },
  'ts-react-electron': {
    id: 'desktop-ts-react-electron',
    build_cmd: 'node scripts/verify-electron.mjs',
    host_artifact: 'target/electron-desktop-bundle.json',
    run_cmd: 'npm run dev',
  },
  'python-desktop': {
    id: 'desktop-python-app',
    build_cmd: 'python3 app.py',
    host_artifact: 'target/python-desktop-bundle.html',
    run_cmd: 'python3 app.py',
  },
  'ts-node-api': {
    id: 'backend-node-api',
    build_cmd: 'node src/server.mjs --verify',
    host_artifact: 'target/backend-node-api-bundle.json',
    run_cmd: 'node src/server.mjs',
    boardPath: servicePath('backend-node-api'),
  },
  'python-api': {
    id: 'backend-python-api',
    build_cmd: 'python3 api_server.py --verify',
    host_artifact: 'target/backend-python-api-bundle.json',
    run_cmd: 'python3 api_server.py',
    boardPath: servicePath('backend-python-api'),
  },
  'dts-overlay': {
    id: 'k3-am642-custom-overlay',
    build_cmd: 'python3 scripts/verify_dts.py',
    host_artifact: 'target/k3-am642-custom-overlay.dtbo',
    boardPath: overlayPath('k3-am642-custom-overlay.dtbo'),
  },
  'kernel-module': {
    id: 'ipc_heartbeat_drv',
    build_cmd: 'python3 scripts/verify_kmod.py',
    host_artifact: 'target/ipc_heartbeat_drv.ko.manifest.json',
    boardPath: kernelModulePath('ipc_heartbeat_drv.ko'),
  },
};
