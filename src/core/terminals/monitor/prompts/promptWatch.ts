/** A prompt that vanishes for a moment while the screen is drawn anew is still there. */
const PROMPT_GONE_GRACE_MS = 700;
/** A busy tool leaves a prompt on the screen for a while after it was answered. */
const ANSWER_TAKEN_MS = 1500;
/** How long a tool may take to draw its prompt for another size. */
const REDRAW_MS = 1500;

/** Which permission prompt was announced last, and whether it still waits for an answer. */
export class PromptWatch {
  private number = 0;
  private lastNotifiedQuestion = '';
  private content = '';
  private answeredSinceNotify = true;
  /** What comes after an answer may look much like the prompt that was answered. */
  private typedIntoAt: number | undefined;
  private resizedAt = 0;
  private promptMissingSince: number | undefined;

  /** Number of the last announced prompt. */
  get id(): number {
    return this.number;
  }

  /** Whether the tool has yet to take the answer. */
  get isAnswered(): boolean {
    return this.answeredSinceNotify;
  }

  isOpen(promptId: number): boolean {
    return promptId === this.number && !this.answeredSinceNotify;
  }

  /** Takes what the screen shows; true for a prompt that was not announced yet, or counts as new again. */
  noteShown(question: string, content: string, now: number): boolean {
    this.promptMissingSince = undefined;
    const { typedIntoAt = 0 } = this;
    if (!this.answeredSinceNotify && now - this.resizedAt < REDRAW_MS) this.lastNotifiedQuestion = question;
    // Claude Code asks before it draws the edit that it asks about.
    if (this.typedIntoAt === undefined) this.content = content;
    const isOther = question !== this.lastNotifiedQuestion || (typedIntoAt > 0 && content !== this.content);
    if (!isOther && (!this.answeredSinceNotify || now - typedIntoAt < ANSWER_TAKEN_MS)) return false;
    if (isOther) this.typedIntoAt = undefined;
    this.number++;
    this.lastNotifiedQuestion = question;
    this.content = content;
    this.answeredSinceNotify = false;
    return true;
  }

  /** The same question may read otherwise afterwards: a small pane cuts parts of it off. */
  noteResized(now: number): void {
    this.resizedAt = now;
  }

  /** The screen shows no prompt; true once that counts. */
  noteMissing(now: number): boolean {
    this.promptMissingSince ??= now;
    const mayGo = this.answeredSinceNotify || this.typedIntoAt !== undefined;
    const isGone = mayGo || now - this.promptMissingSince >= PROMPT_GONE_GRACE_MS;
    if (isGone) this.markAnswered();
    return isGone;
  }

  /** The user typed into the prompt: it may go at once, and what shows next is new. */
  markTypedInto(now: number): void {
    this.answeredSinceNotify = true;
    this.typedIntoAt = now;
  }

  markAnswered(): void {
    this.answeredSinceNotify = true;
    this.typedIntoAt = undefined;
    this.promptMissingSince = undefined;
  }
}
