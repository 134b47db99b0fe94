/**
 * Draws a terminal screen in the look of the chosen tool and reports each change of state in an
 * escape sequence. The state methods first report, then replace the body, then draw. That order
 * matters because the report also decides whether the next drawing shows an input box or a
 * question.
 */
const LOOKS = {
  claude: { app: 'claude-code', glyph: '❯', bullet: '●', footer: '  ? for shortcuts' },
  codex: { app: 'codex', glyph: '›', bullet: '•', footer: '  ? for shortcuts' },
  pi: { app: 'pi', glyph: '', bullet: '', footer: '' },
  agy: { app: 'agy', glyph: '>', bullet: '', footer: '  ? for shortcuts' },
};

/** What the stand-in shows, and the reports of its state that go with it. */
export class Screen {
  #body = [];
  /** A question stands in place of the input box. */
  #isAsking = false;
  #look;

  constructor(tool) {
    this.#look = LOOKS[tool];
  }

  open() {
    // Switches to the alternate screen and turns on bracketed paste; `close` undoes both in
    // reverse order.
    process.stdout.write('\x1b[?1049h\x1b[?2004h');
  }

  close() {
    this.#report('clear');
    process.stdout.write('\x1b[?2004l\x1b[?1049l');
  }

  idle(draft) {
    this.#report('idle');
    this.#body = [];
    this.draw(draft);
  }

  working(text) {
    this.#report('working');
    this.#body = [`${this.#look.glyph} ${text}`, '', '✻ Thinking… (2s · esc to interrupt)'];
    this.draw('');
  }

  ask(text) {
    this.#report('blocked:kind=permission');
    this.#body = [
      `${this.#look.bullet} Shell(${text})`,
      '',
      '─'.repeat(40),
      ' Bash command',
      `   ${text}`,
      ' Do you want to proceed?',
      ' ❯ 1. Yes',
      '   2. No (esc)',
    ];
    this.draw('');
  }

  done(text) {
    this.#report('done');
    // Keeps the first row, the prompt, and drops the rest. A reply of `a\nb` becomes two rows,
    // with the bullet on the first only.
    this.#body = [...this.#body.slice(0, 1), '', ...`${this.#look.bullet} ${text}`.split('\n')];
    this.draw('');
  }

  draw(draft) {
    // A redraw after a resize comes through here as well, and so leaves an open question in place.
    if (this.#isAsking) return this.#paint(this.#body);
    const rule = '─'.repeat(process.stdout.columns ?? 80);
    // Trimming removes the leading space when the look has no glyph, but also any spaces at the
    // end of the draft.
    const input = `${this.#look.glyph} ${draft}`.trim();
    this.#paint([...this.#body, '', rule, input, rule, this.#look.footer]);
  }

  #paint(rows) {
    process.stdout.write(`\x1b[H\x1b[2J${rows.join('\r\n')}`);
  }

  #report(state) {
    this.#isAsking = state.startsWith('blocked');
    process.stdout.write(`\x1b]7501;state=${state}:app=${this.#look.app}\x07`);
  }
}
