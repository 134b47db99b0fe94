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

const KEY_ECHO_LENGTH = 8 * 1024;
/** Not every key shows something, and the others must not wait for long. */
const ECHO_LIMIT_MS = 25;

/** Lets busy terminals take turns, and the one in use go first. */
export class OutputTurns<T extends OutputTarget> {
  /** In the order of the next turns. */
  private readonly waiting = new Map<T, Part[]>();
  private isRunning = false;
  /** Settles when the screen shows what was typed. */
  private echo: Promise<void> | undefined;
  private echoShown = () => {};

  /** Something was typed into the terminal in use: the others make room until its answer shows. */
  awaitEcho(): void {
    this.echo ??= new Promise<void>((shown) => {
      this.echoShown = shown;
      setTimeout(shown, ECHO_LIMIT_MS);
    }).then(() => {
      this.echo = undefined;
    });
  }

  /** Settles once the text has been taken in. */
  show(target: T, text: string): Promise<void> {
    const parts = this.waiting.get(target);
    if (this.echo && target.hasFocus) void nextPicture().then(this.echoShown);
    if (!parts && target.hasFocus && text.length <= KEY_ECHO_LENGTH) return target.write(text);
    return new Promise((shown) => {
      if (parts) parts.push({ text, shown });
      else this.waiting.set(target, [{ text, shown }]);
      if (!this.isRunning) void this.run();
    });
  }

  /** Nothing more is written into a target that is gone. */
  forget(target: T): void {
    for (const part of this.waiting.get(target) ?? []) part.shown();
    this.waiting.delete(target);
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    for (let turn = this.next(); turn; turn = this.next()) {
      const [target, parts] = turn;
      if (this.echo && !target.hasFocus) {
        await this.echo;
        continue;
      }
      this.waiting.delete(target);
      // All at once: a terminal takes a pause after each that it has to wait for.
      await Promise.all(parts.map(({ text, shown }) => target.write(text).then(shown)));
      await otherWorkDone();
    }
    this.isRunning = false;
  }

  private next(): [T, Part[]] | undefined {
    const all = [...this.waiting];
    return all.find(([target]) => target.hasFocus) ?? all[0];
  }
}

const nextPicture = () => new Promise((drawn) => requestAnimationFrame(() => otherWorkDone().then(drawn)));

/** Keys come before such a task, and so does whatever was waiting already. */
const otherWorkDone = () => scheduler.postTask(() => {});
