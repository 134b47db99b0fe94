/** A prompt that vanishes for a moment while the screen is drawn anew is still there. */
const PROMPT_GONE_GRACE_MS = 700;
/** A busy tool leaves a prompt on the screen for a while after it was answered. */
const ANSWER_TAKEN_MS = 500;

/** Which permission prompt was announced last, and whether it still waits for an answer. */
export class PromptWatch {
  private number = 0;
  private question = '';
  private content = '';
  private answered = true;
  /** What comes after an answer may look much like the prompt that was answered. */
  private typedIntoAt: number | undefined;
  private missingSince: number | undefined;

  /** Number of the last announced prompt. */
  get id(): number {
    return this.number;
  }

  /** Whether the tool has yet to take the answer. */
  get isAnswered(): boolean {
    return this.answered;
  }

  isOpen(promptId: number): boolean {
    return promptId === this.number && !this.answered;
  }

  /** Takes what the screen shows; true for a prompt that was not announced yet, or counts as new again. */
  noteShown(question: string, content: string, now: number): boolean {
    this.missingSince = undefined;
    const { typedIntoAt = 0 } = this;
    const isOther = question !== this.question || (typedIntoAt > 0 && content !== this.content);
    if (!isOther && (!this.answered || now - typedIntoAt < ANSWER_TAKEN_MS)) return false;
    if (isOther) this.typedIntoAt = undefined;
    this.number++;
    this.question = question;
    this.content = content;
    this.answered = false;
    return true;
  }

  /** The screen shows no prompt; true once that counts. */
  noteMissing(now: number): boolean {
    this.missingSince ??= now;
    const mayGo = this.answered || this.typedIntoAt !== undefined;
    const isGone = mayGo || now - this.missingSince >= PROMPT_GONE_GRACE_MS;
    if (isGone) this.markAnswered();
    return isGone;
  }

  /** The user typed into the prompt: it may go at once, and what shows next is new. */
  markTypedInto(now: number): void {
    this.answered = true;
    this.typedIntoAt = now;
  }

  markAnswered(): void {
    this.answered = true;
    this.typedIntoAt = undefined;
    this.missingSince = undefined;
  }
}
