import { OneShot } from '../oneShot';

const BEGIN = '\x1b[?2026h';
const END = '\x1b[?2026l';
const PATIENCE_MS = 1000;
/** A program that prints more than this draws no picture. */
const LARGEST_PICTURE = 512 * 1024;

/**
 * Hands a program's output on in whole pictures, where the program says when it draws one: a picture may arrive in
 * several parts, and nobody should read half of it. A program that dies in the middle is waited for only a moment.
 */
export class WholePictures {
  private begun = '';
  private readonly patience = new OneShot();
  private waiting: (() => void)[] = [];

  take(chunk: string, handOn: (output: string) => void): void {
    const output = this.begun + chunk;
    const whole = lengthOfWhole(output);
    const end = output.length - whole > LARGEST_PICTURE ? output.length : whole;
    const goesOn = this.begun !== '' && end === 0;
    this.begun = output.slice(end);
    if (goesOn) return;
    this.patience.stop();
    if (this.begun) this.patience.start(PATIENCE_MS, () => this.giveUp(handOn));
    if (end > 0) this.release(output.slice(0, end), handOn);
  }

  /** Acts once all that was taken so far has been handed on. */
  afterwards(act: () => void): void {
    if (this.begun) this.waiting.push(act);
    else act();
  }

  stop(): void {
    this.patience.stop();
    this.begun = '';
  }

  private giveUp(handOn: (output: string) => void): void {
    const output = this.begun;
    this.begun = '';
    this.release(output, handOn);
  }

  private release(output: string, handOn: (output: string) => void): void {
    handOn(output);
    for (const act of this.waiting.splice(0)) act();
  }
}

/** Up to the picture that has begun and not ended, or up to what may become its mark. */
function lengthOfWhole(output: string): number {
  const lastEnd = output.lastIndexOf(END);
  const begin = output.indexOf(BEGIN, lastEnd + 1);
  if (begin >= 0) return begin;
  const mark = output.lastIndexOf('\x1b');
  return mark >= 0 && BEGIN.startsWith(output.slice(mark)) ? mark : output.length;
}
