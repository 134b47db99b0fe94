/** Answers a PNG in Base64, or the empty text. */
export type Capture = () => Promise<string>;

/** Where the tab that shows a project's interface leaves its way to take a picture of it. */
export class CaptureSlot {
  private current: Capture | undefined;

  /** Answers the way to take it out again, which leaves a later tab's capture in place. */
  fill(capture: Capture): () => void {
    this.current = capture;
    return () => {
      if (this.current === capture) this.current = undefined;
    };
  }

  readonly capture: Capture = async () => (await this.current?.().catch(() => '')) ?? '';
}

export const guiPreviewSlot = new CaptureSlot();
export const desktopInspectSlot = new CaptureSlot();

export const captureActiveGuiPreviewPng = guiPreviewSlot.capture;
export const captureActiveDesktopInspectPng = desktopInspectSlot.capture;
