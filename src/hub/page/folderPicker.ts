import type { Page } from './page';

/** Lets the user pick a folder in the system's dialog: the window's, or for a page of its own that of the service. */
export class FolderPicker {
  private waiting: { requestId: string; take: (path: string) => void } | undefined;

  constructor(private readonly page: Page) {}

  /** Only the latest request is answered, and one that the user cancels never is. */
  async pick(take: (path: string) => void, fail: (error: string) => void): Promise<void> {
    const { window, backend } = this.page;
    if (window.isFramed) {
      const requestId = crypto.randomUUID();
      this.waiting = { requestId, take };
      window.tell({ type: 'torvane:pick-folder', requestId });
      return;
    }
    const answer = await backend('POST /api/projects/pick-dir');
    if (answer.ok) take(answer.path);
    else fail(answer.error);
  }

  picked(requestId: string, path: string): void {
    if (this.waiting?.requestId !== requestId) return;
    this.waiting.take(path);
    this.waiting = undefined;
  }
}
