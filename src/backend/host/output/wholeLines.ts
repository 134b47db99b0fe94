const LONGEST_LINE = 65_536;

/** Hands on a stream's text in whole lines: a secret or an escape that two chunks share would not be recognised. */
export class WholeLines {
  private rest = '';

  constructor(private readonly onLines: (text: string) => void) {}

  add(chunk: string): void {
    const text = this.rest + chunk;
    // A carriage return at the very end may be the first half of a line's end.
    const end = Math.max(text.lastIndexOf('\n'), text.slice(0, -1).lastIndexOf('\r')) + 1;
    const cut = text.length - end > LONGEST_LINE ? text.length : end;
    this.rest = text.slice(cut);
    if (cut > 0) this.onLines(text.slice(0, cut));
  }

  end(): void {
    if (this.rest !== '') this.onLines(this.rest);
    this.rest = '';
  }
}
