/*
 * Works out which stacks a hardware profile can offer, grouped by project type and kind of
 * application, and gathers texts about stacks that are held back. The native stacks come first,
 * then the services whose runtime meets no obstacle, then the API variants of the native ones. On
 * a board, the same native list also decides which stacks are reported as unverified. Programs are
 * looked up through a function that callers can replace; the default one remembers in a
 * module-wide map where it last found each program.
 */
import { whichSync } from '../../../node/process/which';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { StackGroups } from '../../../shared/projects/records';
import { LABELS } from '../../../shared/projects/stackLabels';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { HardwareProfileEntry } from '../../catalog/records';
import { hostSystem } from '../hostSystem';

export const NATIVE = ['rust', 'go', 'c', 'cpp'];
export const ARM_HMI = ['arm-slint', 'arm-egui', 'arm-lvgl'];
export const DESKTOP_GUI = ['ts-react-web', 'ts-react-electron', 'rust-tauri', 'rust-egui', 'python-desktop'];

/** The stacks that a hardware profile offers, by project type and kind of application, and why others are missing. */
export function catalog(
  profile: HardwareProfileEntry,
  toolchains: unknown,
  isInstalled: (program: string) => boolean = isOnPath,
): StackCatalog {
  const onHost = profile.is_desktop === true;
  const native = nativeStacks(profile, toolchains, isInstalled);
  // A copy, because services are added to it below, while the plain native list is still needed
  // for the board's programs and for what is unverified.
  const services = [...native];
  const pending: UiText[] = [];
  for (const [stack, runtime] of Object.entries(SERVICE_RUNTIMES)) {
    const obstacle = serviceObstacle(stack, runtime, profile, isInstalled);
    if (obstacle) pending.push(obstacle);
    else services.push(stack);
  }
  services.push(...native.flatMap((stack) => NATIVE_SERVICES[stack] ?? []));
  if (onHost) {
    // Only the services depend on what is installed here. With cargo alone, "cli" still lists Go,
    // C and C++, and no text about them is added.
    return {
      groups: {
        'backend-service': { service: services },
        'desktop-app': { cli: [...NATIVE, 'ts-node-cli'], 'desktop-ui': [...DESKTOP_GUI] },
      },
      pending,
    };
  }
  const unverified = NATIVE.filter((stack) => !native.includes(stack));
  pending.push(
    ...unverified.map((stack) =>
      uiText('{p0}: board ABI and toolchain verification pending', { p0: labelOf(stack) }),
    ),
  );
  return {
    groups: {
      'backend-service': { service: services },
      'arm-embedded-app': {
        cli: native,
        web: services.filter((stack) => !Object.values(NATIVE_SERVICES).includes(stack)),
        ...(!profile.headless && { hmi: [...(profile.stack_capabilities?.hmi ?? [])] }),
      },
      'bsp-driver-dts': { bsp: ['dts-overlay', 'kernel-module'] },
    },
    pending,
  };
}

const HOST_TOOLS: Readonly<Record<string, string>> = {
  rust: 'cargo',
  go: 'go',
  c: hostSystem.cCompiler,
  cpp: 'c++',
};
const SERVICE_RUNTIMES = { 'ts-node-api': 'node', 'python-api': 'python3' };
const NATIVE_SERVICES: Readonly<Record<string, string>> = { rust: 'rust-api', go: 'go-api' };

function nativeStacks(
  { id, is_desktop, stack_capabilities: capabilities }: HardwareProfileEntry,
  toolchains: unknown,
  isInstalled: (program: string) => boolean,
): string[] {
  // The toolchains may be an object keyed by stack or a list of names. Filtering NATIVE fixes the
  // order and drops other names: { go, rust } gives rust, go.
  if (id === REFERENCE_BOARD_PROFILE) {
    const ready = isPlainObject(toolchains) ? Object.keys(toolchains) : toolchains;
    return Array.isArray(ready) ? NATIVE.filter((stack) => ready.includes(stack)) : [];
  }
  if (!is_desktop) return [...(capabilities?.native ?? [])];
  return NATIVE.filter((stack) => isInstalled(HOST_TOOLS[stack] ?? stack));
}

/** Why a profile cannot offer services that need a runtime, or nothing. */
function serviceObstacle(
  stack: string,
  runtime: string,
  { is_desktop, stack_capabilities: capabilities = {} }: HardwareProfileEntry,
  isInstalled: (program: string) => boolean,
): UiText | undefined {
  const { available = {}, runtimes = {}, service_requirements: requirements = {} } = capabilities;
  // A resource that the profile does not state becomes NaN, which fails every comparison, so the
  // negated test counts it as missing. A plain "<" would let it pass.
  const missing = Object.entries(requirements[stack] ?? {})
    .filter(([resource, minimum]) => !((available[resource] ?? Number.NaN) >= minimum))
    .map(([resource]) => resource);
  if (missing.length > 0) {
    return uiText('Resource verification required for {stack}: {resources}', {
      stack: labelOf(stack),
      resources: missing.join(', '),
    });
  }
  // Reached only when the resources suffice, so a runtime marked as present does not outweigh too
  // little memory.
  if ((is_desktop && isInstalled(runtime)) || runtimes[runtime] === true) return undefined;
  return uiText('{p0}: verify {p1} version and available resources', { p0: labelOf(stack), p1: runtime });
}

const labelOf = (stack: string) => String(LABELS[stack] ?? stack);

const lastPlaces = new Map<string, string>();

/** A program that is still where it was needs no search through all folders: windows ask all the time. */
function isOnPath(program: string): boolean {
  // A place that no longer holds the program leads to the full search. Misses are not stored, so a
  // program installed later is found.
  const place = whichSync(lastPlaces.get(program) ?? '') ?? whichSync(program);
  if (place) lastPlaces.set(program, place);
  return place !== undefined;
}

export interface StackCatalog {
  groups: StackGroups;
  pending: UiText[];
}
