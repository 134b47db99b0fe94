import { PASTE_END, PASTE_START } from '../../../shared/terminals/paste';

const RULE = '─'.repeat(60);
const BOX_ROW = /.{1,90}/g;
const KEPT_ROWS = 12;
/** Its first letter under the cursor, the rest faint. */
const SUGGESTION = '\x1b[7mA\x1b[27;2mdd tests for the cart\x1b[22m';
const KEY = /\x1b\[200~[\s\S]*?\x1b\[201~|\x1b\r|\x1b\[[\d;]*[A-Z~]|[\s\S]/gu;
/** Shift+Enter, as the window writes it. */
const NEW_LINE = '\x1b\r';
const REPORTS = {
  idle: 'idle',
  done: 'done',
  working: 'working',
  failed: 'error',
  permission: 'blocked:kind=permission',
  dialog: 'blocked:kind=question',
};
const CHOICES = ['yes', 'always', 'no'] as const;
const REMARK = ', and tell Claude what to do next';

export type Writer = 'user' | 'autopilot';
export type Choice = (typeof CHOICES)[number];

/** One write into the terminal, with what it met there. */
export interface Written {
  at: number;
  by: Writer;
  data: string;
  mode: FakeAgent['mode'];
  box: string;
}

/** A program that draws and takes keys as Claude Code does. What it works on, and for how long, the test says. */
export class FakeAgent {
  mode: keyof typeof REPORTS | 'exited' = 'idle';
  box = '';
  /** The command that it asks about. */
  command = '';
  readonly log: Written[] = [];
  readonly submitted: string[] = [];
  readonly answers: { command: string; choice: Choice; by: Writer }[] = [];
  /** As if it had answered nothing yet: Escape puts the prompt back into the box, and says nothing of it. */
  takesPromptBack = false;
  /** What the user opens with a command of this name, until Enter or Escape; it tells nobody. */
  readonly menus: Record<string, string[]> = {};
  /** It has gone to work on a text; unless this sees to an end, it works until it is told otherwise. */
  onPrompt: (text: string) => void = () => {};
  /** A permission or a dialog has been answered; after anything but "no" it works again. */
  onAnswer: (choice: Choice) => void = () => {};
  onWritten: (written: Written) => void = () => {};

  private said: string[] = [];
  private dialog: string[] = [];
  private menu: string[] | undefined;
  private cursor = 0;
  private takesRemark = false;
  private swallowed: string[] = [];

  constructor(private readonly output: (data: string) => void) {}

  /** What the Autopilot has written, without the marks of a paste. */
  get typedByAutopilot(): string[] {
    return this.log.filter(({ by }) => by === 'autopilot').map(({ data }) => withoutPasteMarks(data));
  }

  /** The next write of exactly these bytes has no effect. */
  swallow(data: string): void {
    this.swallowed.push(data);
  }

  willSwallow(data: string): boolean {
    return this.swallowed.includes(data);
  }

  work(): void {
    this.show('working');
  }

  finish(reply: string): void {
    this.show('done', ...reply.split('\n').map((row, index) => `${index === 0 ? '●' : ' '} ${row}`));
  }

  askPermission(command: string): void {
    this.command = command;
    this.cursor = 0;
    this.takesRemark = false;
    this.show('permission');
  }

  /** Enter or a digit closes it. */
  showDialog(...rows: string[]): void {
    this.command = '';
    this.dialog = rows;
    this.show('dialog');
  }

  exit(exitMarker: string): void {
    this.mode = 'exited';
    this.box = '';
    this.output(`\x1b[H\x1b[2J\x1b]633;${exitMarker}:0\x07$ `);
  }

  relaunch(): void {
    this.mode = 'done';
    this.box = '';
    this.said = [];
    this.show('idle');
  }

  /** Draws its screen anew, with these rows added to the conversation. */
  show(mode = this.mode, ...rows: string[]): void {
    if (this.mode === 'exited' || mode === 'exited') return;
    const isNews = mode !== this.mode || this.log.length === 0;
    const question = mode === 'dialog' ? `:msg=${btoa(`answer: ${this.dialog[0]?.trim()}`)}` : '';
    const report = isNews ? `\x1b]7501;state=${REPORTS[mode]}:app=claude-code${question}\x07` : '';
    this.mode = mode;
    if (rows.length > 0) this.said = [...this.said, ...rows, ''].slice(-KEPT_ROWS);
    this.output(`${report}\x1b[?2004h\x1b[H\x1b[2J${[...this.said, ...this.controls()].join('\r\n')}`);
  }

  private controls(): string[] {
    if (this.mode === 'dialog') return [RULE, ...this.dialog];
    if (this.mode === 'permission') {
      const options = [
        `Yes${this.takesRemark ? REMARK : ''}`,
        'Yes, and don’t ask again for this command',
        'No',
      ].map((option, index) => ` ${index === this.cursor ? '❯' : ' '} ${index + 1}. ${option}`);
      const request = [' Bash command', '', `   ${this.command}`, '', ' Do you want to proceed?'];
      return [RULE, ...request, ...options, '', ' Esc to cancel'];
    }
    if (this.menu) return [RULE, ...this.menu];
    const footer = this.mode === 'working' ? '  esc to interrupt' : '  ? for shortcuts';
    return [RULE, ...(this.box ? promptRows(this.box) : [`❯ ${SUGGESTION}`]), RULE, footer];
  }

  read(data: string, by: Writer): void {
    const written = { at: Date.now(), by, data, mode: this.mode, box: this.box };
    this.log.push(written);
    this.onWritten(written);
    const lost = this.swallowed.indexOf(data);
    if (lost >= 0) this.swallowed.splice(lost, 1);
    if (lost >= 0 || this.mode === 'exited') return;
    for (const key of data.match(KEY) ?? []) {
      if (this.mode === 'permission' || this.mode === 'dialog') this.choose(key, by);
      else if (this.menu) this.menu = key === '\r' || interrupts(key) ? undefined : this.menu;
      else this.edit(key);
    }
    this.show();
  }

  private choose(key: string, by: Writer): void {
    if (key === '\x1b[A') this.cursor = Math.max(0, this.cursor - 1);
    if (key === '\t') this.takesRemark = true;
    if (key === '\x1b[B') this.cursor = Math.min(CHOICES.length - 1, this.cursor + 1);
    const choice = interrupts(key) ? 'no' : CHOICES[key === '\r' ? this.cursor : Number(key) - 1];
    if (!choice) return;
    this.answers.push({ command: this.command, choice, by });
    if (choice === 'no') this.interrupt();
    else this.work();
    this.onAnswer(choice);
  }

  private edit(key: string): void {
    if (key === '\r') this.submit();
    else if (key === NEW_LINE) this.box += '\n';
    else if (key === '\x7f') this.box = this.box.slice(0, -1);
    else if (key === '\x1b[A') this.box ||= this.submitted.at(-1) ?? '';
    else if (interrupts(key) && this.mode === 'working') this.interrupt();
    else if (key === '\x15' || key === '\x03') this.box = '';
    else if (key >= ' ' || key.startsWith(PASTE_START)) this.box += withoutPasteMarks(key);
  }

  private submit(): void {
    const text = this.box.trim();
    this.box = '';
    this.menu = this.menus[text];
    if (text === '' || text.startsWith('/')) return;
    this.submitted.push(text);
    this.show('working', ...promptRows(text));
    this.onPrompt(text);
  }

  private interrupt(): void {
    const isTakenBack = this.takesPromptBack && this.mode === 'working';
    if (isTakenBack) {
      this.said = [];
      this.box = this.submitted.at(-1) ?? '';
    }
    this.show('idle', ...(isTakenBack ? [] : ['  ⎿  Interrupted · What should Claude do instead?']));
  }
}

function promptRows(text: string): string[] {
  return (text.match(BOX_ROW) ?? ['']).map((row, index) => `${index === 0 ? '❯' : ' '} ${row}`);
}

function interrupts(key: string): boolean {
  return key === '\x1b' || key === '\x03';
}

function withoutPasteMarks(data: string): string {
  return data.replace(PASTE_START, '').replace(PASTE_END, '');
}
