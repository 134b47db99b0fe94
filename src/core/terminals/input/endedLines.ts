import { type InputBox, withoutSpace } from '../monitor/screen/composer';

const KEPT_LINES = 64;
const REDRAW_MS = 3000;

/**
 * Lines of the user that, by the keys, have left the input box. Keys can be wrong: an Enter is lost, or it answers a
 * question that hides the box. Only known lines are looked for, since an empty box may show a placeholder.
 */
export class EndedLines {
  private lines: string[] = [];
  private placeholder = '';
  private addedAt = 0;

  /** The newest may only seem to stand in the box, which has not been drawn anew yet. */
  get isFresh(): boolean {
    return Date.now() - this.addedAt < REDRAW_MS;
  }

  /** The box just before the user begins a line. */
  noteBeginning(box: InputBox | undefined): void {
    if (box && !this.standIn(box)) this.placeholder = box.text;
  }

  /** A key has just ended them. */
  add(...texts: string[]): void {
    this.addedAt = Date.now();
    this.remember(...texts);
  }

  /** Their mark went without a key, so the box is not about to be drawn anew. */
  remember(...texts: string[]): void {
    this.lines = [...new Set([...this.lines, ...texts.map(withoutSpace).filter(Boolean)])].slice(-KEPT_LINES);
  }

  /** Forgets those that the box is seen to be rid of. True when one still stands there. */
  standIn(box: InputBox | undefined): boolean {
    if (!box) return false;
    const { text } = box;
    const shows = (line: string) => text.startsWith(line) || text.endsWith(line) || line.includes(text);
    this.lines = this.isFree(box) ? [] : this.lines.filter(shows);
    return this.lines.length > 0;
  }

  /** Whether the box shows no more than before the user began. */
  isFree({ text }: InputBox): boolean {
    return text === '' || text === this.placeholder;
  }
}
