import { localizeApiPayload, t } from '../../../shared/language';
import type { ExecMode } from '../../../shared/projects/records';

declare global {
  interface Window {
    /** Stack id to the name that people know; the service writes it into the page. */
    KEST_STACK_LABELS?: Record<string, string>;
    KEST_STACK_EXEC_MODES?: Record<string, { modes: ExecMode[]; default: ExecMode }>;
  }
}

/** The stacks that are compiled for the board, each with the compiler's name for it. */
export const COMPILED_STACKS: [id: string, label: string][] = [
  ['rust', 'Rust (aarch64-unknown-linux-musl)'],
  ['go', 'Go (GOOS=linux GOARCH=arm64)'],
  ['c', 'C (zig cc aarch64-linux-musl)'],
  ['cpp', 'C++ (zig c++ aarch64-linux-musl)'],
];

export function stackLabel(stack: string): string {
  const labels = localizeApiPayload(window.KEST_STACK_LABELS ?? {});
  return (Object.hasOwn(labels, stack) && labels[stack]) || stack;
}

/** How programs of a stack can run, the usual way first. Boards have no windows to show. */
export function execModes(stack: string, onDesktop: boolean): ExecMode[] {
  const known = window.KEST_STACK_EXEC_MODES ?? {};
  const row = Object.hasOwn(known, stack) ? known[stack] : undefined;
  const modes: ExecMode[] = row ? [row.default, ...row.modes] : ['oneshot', 'service'];
  const possible = [...new Set(modes)].filter((mode) => onDesktop || mode !== 'gui');
  return possible.length > 0 ? possible : ['oneshot', 'service'];
}

export function execModeLabel(mode: string): string {
  if (mode === 'gui') return t('ui.76f6ee5fde2f');
  return mode === 'service' ? t('ui.e73ab4772a67') : t('ui.6bfac605d203');
}

export function execModeHint(mode: string): string {
  if (mode === 'gui') {
    return t('ui.78f88d740c51');
  }
  return mode === 'service' ? t('ui.1a97b793ffda') : t('ui.3dbfa767d33d');
}
