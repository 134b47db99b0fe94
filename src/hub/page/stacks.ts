import { localizeApiPayload, say } from '../../shared/language';
import type { ExecMode } from '../../shared/projects/records';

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
  if (mode === 'gui') return say('GUI Application Window (runs until the user closes it)');
  return mode === 'service'
    ? say('Background Daemon / Service (background launch and PID verification)')
    : say('One-shot CLI / Test (returns stdout on completion)');
}

export function execModeHint(mode: string): string {
  if (mode === 'gui') {
    return say(
      'This stack is a desktop GUI framework: Build & Run opens the application window without waiting for exit.',
    );
  }
  return mode === 'service'
    ? say('The application runs in the background; confirm startup through its PID / health check.')
    : say('The application passes when it finishes with exit code 0.');
}
