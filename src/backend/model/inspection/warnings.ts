import { type UiText, uiMessage } from '../../../shared/language/authoredText';
import type { Audit } from './audit';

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

function boardWarnings(first: readonly UiText[], { audit, profile, headless }: WarningFacts): UiText[] {
  const { requiresDisplay, dynamicLibraries, foreignPaths, disabledInterfaces } = audit;
  return [
    ...(requiresDisplay && headless ? [uiMessage('ui.6993642459b2', { p0: profile })] : []),
    ...first,
    ...(dynamicLibraries ? [uiMessage('ui.d9bc96ac9af4')] : []),
    ...(foreignPaths.length > 0
      ? [uiMessage('ui.d23a51c72819', { p0: foreignPaths.slice(0, 3).join('; ') })]
      : []),
    ...(disabledInterfaces.length > 0
      ? [uiMessage('ui.d2a755794a38', { p0: disabledInterfaces.slice(0, 2).join(', ') })]
      : []),
  ];
}

const BOARD_DEVICES = ['leds', 'i2c', 'can', 'watchdog', 'remoteproc', 'spi', 'gpio'];

function desktopNotices({ peripherals, isOwnSourceTree }: WarningFacts): UiText[] {
  const usesBoardDevices = BOARD_DEVICES.some((name) => peripherals.has(name));
  return usesBoardDevices && !isOwnSourceTree ? [uiMessage('ui.809c6c95316c')] : [];
}
