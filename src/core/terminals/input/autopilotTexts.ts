import { boxHolds, hasPasteNote, type InputBox, withoutSpace } from '../monitor/screen/composer';

const KEPT_TEXTS = 16;

/** What the Autopilot has written and may have left in the agent's input box. Anything else there is the user's. */
export class AutopilotTexts {
  private texts: string[] = [];
  private inputRevision = -1;
  /** What the agent works on, or has worked on last, when it is the Autopilot's. */
  private prompt: string | undefined;

  /** `inputRevision` is that of the terminal, which rises with each key of the user. */
  add(text: string, inputRevision: number): void {
    this.texts = [...this.texts, text].slice(-KEPT_TEXTS);
    this.inputRevision = inputRevision;
  }

  get isEmpty(): boolean {
    return this.texts.length === 0 && this.prompt === undefined;
  }

  noteSubmitted(): void {
    this.prompt = this.texts.at(-1);
  }

  /** The turn was stopped: Claude Code puts back a prompt that it has not begun to answer. */
  expectPrompt(inputRevision: number): void {
    if (this.prompt !== undefined) this.texts = [this.prompt];
    this.inputRevision = inputRevision;
  }

  /** What stands in the box from now on is the user's, but the agent may still work on the Autopilot's prompt. */
  clear(): void {
    this.texts = [];
  }

  /** Somebody else has given the agent a prompt, or another agent runs. */
  forget(): void {
    this.clear();
    this.prompt = undefined;
  }

  /**
   * The text that stands in the box. As long as nobody else types, a part of it is enough: the tool may have taken or
   * drawn only some.
   */
  find(box: InputBox, inputRevision: number): string | undefined {
    if (box.text === '' || this.texts.length === 0) return undefined;
    const whole = this.texts.find((text) => boxHolds(box, text));
    if (whole !== undefined || inputRevision !== this.inputRevision) return whole;
    const all = this.texts.join('');
    return hasPasteNote(box.text) || withoutSpace(all).includes(box.text) ? all : undefined;
  }
}
