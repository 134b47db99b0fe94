/*
 * Shows a notification through the given window or, on Linux without one, through `notify-send`,
 * and tells whether it was handed on. For a window, a number goes along with the request, and
 * `clicked` uses it to find the handler.
 */
import { spawnChild } from '../../../node/process/spawnChild';
import type { PageWindow } from '../pages/pageWindow';

export interface NotificationRequest {
  title: string;
  body: string;
  silent?: boolean;
  onClick?: () => void;
}

/** Notifications of the system, shown through a page; without a window Linux has a program for them. */
export class Notifications {
  #onClick = new Map<number, () => void>();
  #nextId = 1;

  show(request: NotificationRequest, window: PageWindow | undefined): boolean {
    if (!window) return process.platform === 'linux' && showWithProgram(request);
    const { title, body, silent, onClick } = request;
    const id = this.#nextId++;
    if (onClick) this.#onClick.set(id, onClick);
    window.command('notify', id, title, { body, silent });
    return true;
  }

  clicked(id: number): void {
    this.#onClick.get(id)?.();
    // A handler runs once; a second click with the same number finds nothing.
    this.#onClick.delete(id);
  }
}

function showWithProgram({ title, body, onClick }: NotificationRequest): boolean {
  // After `--`, a title that begins with a dash is not read as an option.
  const child = spawnChild('notify-send', ['--wait', '--action=default=Open', '--', title, body], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  child.on('error', () => {});
  // `--wait` keeps the program running, and it prints the action's name when that is chosen, so
  // the first output means a click.
  child.stdout?.once('data', () => onClick?.());
  return child.pid !== undefined;
}
