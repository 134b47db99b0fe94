import type { ExecMode } from '../../../shared/projects/records';

/** How the programs of one stack can run. */
export interface StackExecModes {
  kind: 'native' | 'gui' | 'service' | 'artifact';
  modes: readonly ExecMode[];
  default: ExecMode;
}

const native: StackExecModes = { kind: 'native', modes: ['oneshot', 'service', 'gui'], default: 'oneshot' };
const gui: StackExecModes = { kind: 'gui', modes: ['gui'], default: 'gui' };
const service: StackExecModes = { kind: 'service', modes: ['service', 'oneshot'], default: 'service' };
const artifact: StackExecModes = { kind: 'artifact', modes: ['oneshot'], default: 'oneshot' };

/** Every stack id with its run modes. */
export const STACK_EXEC_MODES: Readonly<Record<string, StackExecModes>> = {
  rust: native,
  go: native,
  c: native,
  cpp: native,
  'ts-node-cli': native,
  unknown: native,
  custom: native,
  'arm-slint': native,
  'arm-egui': native,
  'arm-lvgl': native,
  'ts-react-web': gui,
  'ts-react-electron': gui,
  'rust-tauri': gui,
  'rust-egui': gui,
  'python-desktop': gui,
  'ts-node-api': service,
  'python-api': service,
  'rust-api': service,
  'go-api': service,
  'dts-overlay': artifact,
  'kernel-module': artifact,
};

export const ALL_SUPPORTED_LANGS: ReadonlySet<string> = new Set(Object.keys(STACK_EXEC_MODES).sort());

/** Stacks whose programs run on this computer unless something else says otherwise. */
export const DESKTOP_STACK_LANGS: ReadonlySet<string> = new Set([
  'python-desktop',
  'rust-egui',
  'rust-tauri',
  'ts-node-cli',
  'ts-react-electron',
  'ts-react-web',
  'unknown',
]);

export const BACKEND_STACK_LANGS: ReadonlySet<string> = new Set([
  'go-api',
  'python-api',
  'rust-api',
  'ts-node-api',
]);

export const BSP_STACK_LANGS: ReadonlySet<string> = new Set(['dts-overlay', 'kernel-module']);

/** Device trees, kernel modules and data files are built for the board, but no programs that could run there. */
export function isOnlyVerified(lang: string, artifact: string): boolean {
  return BSP_STACK_LANGS.has(normalizeStackId(lang)) || /\.(dtbo|ko|json)$/i.test(artifact);
}

/** The id of a stack, which people also write in another way. */
export function normalizeStackId(lang: string): string {
  const id = lang.trim().toLowerCase();
  return id === 'c++' ? 'cpp' : id;
}
