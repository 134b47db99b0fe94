/*
 * Turns the facts of an inspection into warnings for the user. The desktop flag selects one of two
 * paths: a board gets warnings drawn from the source audit, a desktop gets at most one notice
 * about board devices. The classification's own warnings are kept on both paths.
 */
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { Audit } from './audit';

/**
 * The desktop path reads only `peripherals` and `isOwnSourceTree` besides the flag; the board path
 * reads only `audit`, `profile` and `headless`.
 */
export interface WarningFacts {
  audit: Audit;
  desktop: boolean;
  profile: string;
  /** The board has no display. */
  headless: boolean;
  /** Words of the audit and of the classification. */
  peripherals: ReadonlySet<string>;
  /** The folder holds the application's own sources, which know all boards. */
  isOwnSourceTree: boolean;
}

/** What will not work where the project is to run; `first` are the warnings of the classification. */
export function portabilityWarnings(first: readonly UiText[], facts: WarningFacts): UiText[] {
  return facts.desktop ? [...first, ...desktopNotices(facts)] : boardWarnings(first, facts);
}

/**
 * The order is the order of display: a display mismatch precedes even the classification's
 * warnings, and the audit's remaining findings follow them.
 */
function boardWarnings(first: readonly UiText[], { audit, profile, headless }: WarningFacts): UiText[] {
  const { requiresDisplay, dynamicLibraries, foreignPaths, disabledInterfaces } = audit;
  // Long findings are cut to keep the messages short: of five foreign paths the first three are
  // named, of four disabled interfaces the first two. An empty list adds no warning.
  return [
    ...(requiresDisplay && headless ? [displayMismatch(profile)] : []),
    ...first,
    ...(dynamicLibraries
      ? [
          uiText(
            'System shared libraries or dlopen dependencies detected. Consider Dynamic glibc 2.30 (aarch64-linux-gnu.2.30) for target Arago 2021.09 compatibility.',
          ),
        ]
      : []),
    ...(foreignPaths.length > 0
      ? [
          uiText('Possible device paths from another platform (x86/RPi): {p0}.', {
            p0: foreignPaths.slice(0, 3).join('; '),
          }),
        ]
      : []),
    ...(disabledInterfaces.length > 0
      ? [
          uiText(
            'Interface {p0} is not enabled by the default DTB. Configure the matching .dtbo overlay in /boot/uEnv.txt.',
            { p0: disabledInterfaces.slice(0, 2).join(', ') },
          ),
        ]
      : []),
  ];
}

/**
 * Matched as whole words against `peripherals`, so a name has to be spelled exactly as the audit
 * or classification spells it.
 */
const BOARD_DEVICES = ['leds', 'i2c', 'can', 'watchdog', 'remoteproc', 'spi', 'gpio'];

function desktopNotices({ peripherals, isOwnSourceTree }: WarningFacts): UiText[] {
  // One match is enough, and several still give a single notice. The application's own sources are
  // exempt, since they mention board devices without needing them.
  const usesBoardDevices = BOARD_DEVICES.some((name) => peripherals.has(name));
  return usesBoardDevices && !isOwnSourceTree
    ? [
        uiText(
          'Desktop OS notice: embedded Linux device nodes detected (such as /sys/class/leds or /dev/i2c-*). Provide simulator fallbacks for macOS / Windows 11.',
        ),
      ]
    : [];
}

export function displayMismatch(profile: string) {
  return uiText(
    'Display mismatch: source depends on a local GUI/display, but {p0} is headless. Use remote Web UI, an HMI board, or Desktop Host OS (macOS / Windows 11).',
    { p0: profile },
  );
}
