import type { WorkbenchPersona } from '../persona';

/** The members of a project or target that tell where it runs. */
export interface ExecutionFacts {
  project_type?: unknown;
  target_profile?: unknown;
  template?: unknown;
  abi?: unknown;
  lang?: unknown;
}

const HOST_TEMPLATE_ID = 'desktop-host-native';
const HOST_ABIS = new Set([
  'host-native',
  'darwin-arm64',
  'darwin-x86_64',
  'linux-x86_64',
  'linux-aarch64',
  'windows-x86_64',
  'windows-arm64',
]);

/** Stacks whose programs have windows on this computer. */
export const DESKTOP_GUI_STACKS: ReadonlySet<string> = new Set([
  'ts-react-web',
  'ts-react-electron',
  'rust-tauri',
  'rust-egui',
  'python-desktop',
]);
/** Stacks whose programs run here too, in a terminal. */
const HOST_CLI_ONLY_STACKS: ReadonlySet<string> = new Set(['ts-node-cli']);

const word = (value: unknown) => (typeof value === 'string' ? value.trim().toLowerCase() : '');

/** Whether a project or target runs on this computer rather than on a board. */
export function isHostExecutionTarget(facts: ExecutionFacts | null | undefined): boolean {
  if (!facts) return false;
  const type = word(facts.project_type);
  if (type === 'arm-embedded-app' || type === 'bsp-driver-dts') return false;
  if (type === 'desktop-app') return true;
  const profile = word(facts.target_profile);
  if (profile.startsWith('desktop.')) return true;
  if (word(facts.template) === HOST_TEMPLATE_ID || HOST_ABIS.has(word(facts.abi))) return true;
  const lang = word(facts.lang);
  return profile === '' && (DESKTOP_GUI_STACKS.has(lang) || HOST_CLI_ONLY_STACKS.has(lang));
}

/** The window that shows a project: desktop for what runs here, ARM for everything else. */
export function resolveProjectPersona(project: ExecutionFacts): WorkbenchPersona {
  return isHostExecutionTarget(project) ? 'kest-desktop' : 'kest-arm';
}
