/** What the output is written into. */
export interface OutputTarget {
  /** Settles once the text has been taken in. */
  write(text: string): Promise<void>;
  /** The user works here: what is typed has to show at once. */
  readonly hasFocus: boolean;
}

interface Part {
  text: string;
  shown: () => void;
}

/** Taken in within a few milliseconds, so that keys and pictures never wait long. */
const SLICE_LENGTH = 8 * 1024;

/** Lets busy terminals take turns, and the one in use go first. */
export class OutputTurns<T extends OutputTarget> {
  /** In the order of the next turns. */
  private readonly waiting = new Map<T, Part[]>();
  private isRunning = false;

  /** Settles once the text has been taken in. */
  show(target: T, text: string): Promise<void> {
    const parts = this.waiting.get(target);
    if (!parts && target.hasFocus && text.length <= SLICE_LENGTH) return target.write(text);
    return new Promise((shown) => {
      if (parts) parts.push({ text, shown });
      else this.waiting.set(target, [{ text, shown }]);
      if (!this.isRunning) void this.run();
    });
  }

  /** Nothing more is written into a target that is gone. */
  forget(target: T): void {
    this.waiting.delete(target);
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    for (let turn = this.next(); turn; turn = this.next()) {
      const [target, [part]] = turn;
      if (!part) continue;
      await target.write(part.text.slice(0, SLICE_LENGTH));
      part.text = part.text.slice(SLICE_LENGTH);
      if (!part.text) this.endTurn(target, part);
      await otherWorkDone();
    }
    this.isRunning = false;
  }

  private next(): [T, Part[]] | undefined {
    const all = [...this.waiting];
    return all.find(([target]) => target.hasFocus) ?? all[0];
  }

  /** A part is one turn: terminals that change one after the other are cheaper to draw than all at once. */
  private endTurn(target: T, part: Part): void {
    part.shown();
    const rest = this.waiting.get(target)?.slice(1) ?? [];
    this.waiting.delete(target);
    if (rest.length > 0) this.waiting.set(target, rest);
  }
}

/** Keys come before such a task, and so does whatever was waiting already. */
const otherWorkDone = () => scheduler.postTask(() => {});
