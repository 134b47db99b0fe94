/** A prompt that vanishes for a moment while the screen is drawn anew is still there. */
const PROMPT_GONE_GRACE_MS = 700;

/** Which permission prompt was announced last, and whether it still waits for an answer. */
export class PromptWatch {
  private number = 0;
  private question = '';
  private answered = true;
  private missingSince: number | undefined;

  /** Number of the last announced prompt. */
  get id(): number {
    return this.number;
  }

  isOpen(promptId: number): boolean {
    return promptId === this.number && !this.answered;
  }

  isNew(question: string): boolean {
    return this.answered || question !== this.question;
  }

  noteShown(): void {
    this.missingSince = undefined;
  }

  announce(question: string): void {
    this.number++;
    this.question = question;
    this.answered = false;
  }

  /** The screen shows no prompt; true once that counts. */
  noteMissing(now: number): boolean {
    this.missingSince ??= now;
    if (!this.answered && now - this.missingSince < PROMPT_GONE_GRACE_MS) return false;
    this.markAnswered();
    return true;
  }

  /** The user typed into the prompt: it may go at once, and what shows next is new. */
  markTypedInto(): void {
    this.answered = true;
  }

  markAnswered(): void {
    this.answered = true;
    this.missingSince = undefined;
  }
}
