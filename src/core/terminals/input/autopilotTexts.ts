import { boxHolds, hasPasteNote, type InputBox, withoutSpace } from '../monitor/screen/composer';

const KEPT_TEXTS = 16;

/** What the Autopilot has written and may have left in the agent's input box. Anything else there is the user's. */
export class AutopilotTexts {
  private texts: string[] = [];
  private inputRevision = -1;

  get isEmpty(): boolean {
    return this.texts.length === 0;
  }

  /** `inputRevision` is that of the terminal, which rises with each key of the user. */
  add(text: string, inputRevision: number): void {
    this.texts = [...this.texts, text].slice(-KEPT_TEXTS);
    this.inputRevision = inputRevision;
  }

  clear(): void {
    this.texts = [];
  }

  /**
   * The text that stands in the box. As long as nobody else types, a part of it is enough: the tool may have taken or
   * drawn only some.
   */
  find(box: InputBox, inputRevision: number): string | undefined {
    if (box.text === '' || this.isEmpty) return undefined;
    const whole = this.texts.find((text) => boxHolds(box, text));
    if (whole !== undefined || inputRevision !== this.inputRevision) return whole;
    const all = this.texts.join('');
    return hasPasteNote(box.text) || withoutSpace(all).includes(box.text) ? all : undefined;
  }
}
