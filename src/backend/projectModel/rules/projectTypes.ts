import { DESKTOP_PROFILE_ID, DESKTOP_TEMPLATE_ID } from '../../../shared/projects/defaults';
import type { ProjectType } from '../../../shared/projects/records';
import { BACKEND_STACK_LANGS, BSP_STACK_LANGS, DESKTOP_STACK_LANGS } from './stacks';

export const PROJECT_TYPES: readonly ProjectType[] = [
  'arm-embedded-app',
  'backend-service',
  'bsp-driver-dts',
  'desktop-app',
];

/** The ABIs that a project can be built for when it runs on a desktop system. */
export const DESKTOP_ABIS: ReadonlySet<string> = new Set([
  'host-native',
  'macos-arm64',
  'macos-x86_64',
  'windows-aarch64',
  'windows-x86_64',
]);

const BSP_TEMPLATES = new Set(['bsp-dts-overlay', 'bsp-kernel-module', 'bsp-driver-dts']);
const BACKEND_TEMPLATES = new Set(['backend-api-service', 'backend-service']);

/** What kind of project it is, from whatever is known about it. */
export function _infer_project_type(
  project_type = '',
  target_profile = '',
  template_id = '',
  abi = '',
  lang = '',
): ProjectType {
  const type = word(project_type);
  const named = PROJECT_TYPES.find((known) => known === type);
  if (named) return named;
  const stack = word(lang);
  const template = word(template_id);
  if (BSP_STACK_LANGS.has(stack) || BSP_TEMPLATES.has(template)) return 'bsp-driver-dts';
  if (BACKEND_STACK_LANGS.has(stack) || BACKEND_TEMPLATES.has(template)) return 'backend-service';
  const isDesktop =
    DESKTOP_STACK_LANGS.has(stack) ||
    template === DESKTOP_TEMPLATE_ID ||
    word(target_profile) === DESKTOP_PROFILE_ID ||
    DESKTOP_ABIS.has(abi);
  return isDesktop ? 'desktop-app' : 'arm-embedded-app';
}

/**
 * Whether a project or target runs on this computer. Unlike the project type this also follows from any profile of
 * the desktop family, and from ids only when they are written exactly.
 */
export function _is_desktop_target(
  target_profile = '',
  template_id = '',
  abi = '',
  lang = '',
  project_type = '',
): boolean {
  const type = word(project_type);
  if (type === 'desktop-app') return true;
  if (type === 'arm-embedded-app' || type === 'bsp-driver-dts') return false;
  return (
    target_profile.startsWith('desktop.') ||
    template_id === DESKTOP_TEMPLATE_ID ||
    DESKTOP_ABIS.has(abi) ||
    DESKTOP_STACK_LANGS.has(lang)
  );
}

const word = (text: string) => text.trim().toLowerCase();
