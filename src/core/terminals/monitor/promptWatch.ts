/** A prompt that vanishes for a moment while the screen is drawn anew is still there. */
const PROMPT_GONE_GRACE_MS = 700;

/** Which permission prompt was announced last, and whether it still waits for an answer. */
export class PromptWatch {
  private number = 0;
  private question = '';
  private content = '';
  private answered = true;
  /** A slow tool still shows a prompt that was answered: what comes next may look much like it. */
  private wasTypedInto = false;
  private missingSince: number | undefined;

  /** Number of the last announced prompt. */
  get id(): number {
    return this.number;
  }

  isOpen(promptId: number): boolean {
    return promptId === this.number && !this.answered;
  }

  /** Takes what the screen shows; true for a prompt that was not announced yet, or counts as new again. */
  noteShown(question: string, content: string): boolean {
    this.missingSince = undefined;
    const isOther = question !== this.question || (this.wasTypedInto && content !== this.content);
    if (!this.answered && !isOther) return false;
    if (isOther) this.wasTypedInto = false;
    this.number++;
    this.question = question;
    this.content = content;
    this.answered = false;
    return true;
  }

  /** The screen shows no prompt; true once that counts. */
  noteMissing(now: number): boolean {
    this.missingSince ??= now;
    const isGone = this.answered || this.wasTypedInto || now - this.missingSince >= PROMPT_GONE_GRACE_MS;
    if (isGone) this.markAnswered();
    return isGone;
  }

  /** The user typed into the prompt: it may go at once, and what shows next is new. */
  markTypedInto(): void {
    this.answered = true;
    this.wasTypedInto = true;
  }

  markAnswered(): void {
    this.answered = true;
    this.wasTypedInto = false;
    this.missingSince = undefined;
  }
}
