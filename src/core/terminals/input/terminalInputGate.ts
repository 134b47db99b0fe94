import { isWholePaste, PASTE_END, PASTE_START } from '../../../shared/terminals/paste';
import { classifyCsi, type DraftEffect } from './csiKeys';
import { clearDraftLine, deleteDraftCharacter, deleteDraftWord } from './draftText';

const DEFAULT_DRAFT_WAIT_MS = 60_000;
const MAX_HELD_CHUNKS = 64;
/** In UTF-16 code units, like every length of text here. */
const MAX_HELD_BYTES = 16_384;
/** A busy agent may take its time to draw what was typed. */
export const DRAWN_MS = 1200;

export interface HumanInputClassification {
  /** Draft texts that Enter submitted, in order; some may be empty. */
  submissions: string[];
  /** Ctrl+C came after the last submission. */
  clearedByControl: boolean;
  lineCleared: boolean;
  endsWithDraft: boolean;
  /** Nobody pressed a key: the terminal answered a question of the program. */
  isTerminalReplyOnly: boolean;
  draftText: string;
}

export interface ClassifyOptions {
  /** Keys answer the prompt then, and write no draft. */
  permissionShowing: boolean;
  draftText: string;
}

/**
 * Stands before one terminal's input. It tells what the user typed from what the terminal answers by itself,
 * follows the line that is written and not yet submitted, and holds the user's keys back while the Autopilot
 * types.
 */
export class TerminalInputGate {
  private busy = false;
  private held: string[] = [];
  private heldBytes = 0;
  private inPaste = false;
  /** What ends the terminal's answer that is being skipped. */
  private replyEnd: RegExp | undefined;
  /** The first part of an end marker whose rest comes with the next chunk. */
  private cutMarker = '';
  private draftActive = false;
  private lastHumanAt = 0;

  reset(): void {
    this.endAgentSend();
    this.inPaste = false;
    this.replyEnd = undefined;
    this.cutMarker = '';
    this.draftActive = false;
    this.lastHumanAt = 0;
  }

  /** The Autopilot has typed a text and not yet submitted it. */
  get isHolding(): boolean {
    return this.busy;
  }

  beginAgentSend(): void {
    this.busy = true;
  }

  /** Answers the chunks that were held, in order. */
  endAgentSend(): string[] {
    const held = this.held;
    this.busy = false;
    this.held = [];
    this.heldBytes = 0;
    return held;
  }

  /** True when the chunk must not be written now; unless the hold is full it comes back from `endAgentSend`. */
  holdIfBusy(chunk: string): boolean {
    if (!this.busy) return false;
    // A paste is one act of the user: all of it arrives, or nothing would tell what is missing.
    const length = isWholePaste(chunk) ? 0 : chunk.length;
    const fits = this.held.length < MAX_HELD_CHUNKS && this.heldBytes + length <= MAX_HELD_BYTES;
    if (chunk && fits) {
      this.held.push(chunk);
      this.heldBytes += length;
    }
    return true;
  }

  classifyAndTrackHumanInput(chunk: string, options: ClassifyOptions): HumanInputClassification {
    const line = new DraftLine(options, this.hasActiveDraft());
    // Alt+], Alt+Shift+P and Alt+_ look like the beginning of an answer.
    if (!this.replyEnd && !this.inPaste && /^\x1b[\]P_]$/.test(chunk)) line.press();
    else this.read(this.cutMarker + chunk, line);
    if (line.human) {
      this.lastHumanAt = Date.now();
      this.draftActive = line.endsWithDraft;
    }
    return line.result();
  }

  /** A text was typed for the user. */
  noteDraft(): void {
    this.lastHumanAt = Date.now();
    this.draftActive = true;
  }

  clearDraft(): void {
    this.draftActive = false;
  }

  hasActiveDraft(): boolean {
    if (this.isDraftExpired()) this.draftActive = false;
    return this.draftActive;
  }

  /** Whether the screen may not show yet what the last key has done. */
  get isKeyFresh(): boolean {
    return Date.now() - this.lastHumanAt < DRAWN_MS;
  }

  isDraftExpired(): boolean {
    return this.lastHumanAt > 0 && Date.now() - this.lastHumanAt >= DEFAULT_DRAFT_WAIT_MS;
  }

  private read(text: string, line: DraftLine): void {
    this.cutMarker = '';
    for (let at = 0; at < text.length; ) {
      if (this.replyEnd) at = this.skipReply(text, at, this.replyEnd);
      else if (this.inPaste) at = this.readPaste(text, at, line);
      else if (text[at] === '\x1b') at = this.readSequence(text, at, line);
      else at = readKey(text, at, line);
    }
  }

  private skipReply(text: string, at: number, replyEnd: RegExp): number {
    const end = replyEnd.exec(text.slice(at));
    if (end) {
      this.replyEnd = undefined;
      return at + end.index + end[0].length;
    }
    if (text.endsWith('\x1b')) this.cutMarker = '\x1b';
    return text.length;
  }

  private readPaste(text: string, at: number, line: DraftLine): number {
    const end = text.indexOf(PASTE_END, at);
    const rest = text.slice(at, end < 0 ? undefined : end);
    if (end < 0) this.cutMarker = cutOffStart(rest, PASTE_END);
    else this.inPaste = false;
    const pasted = rest.slice(0, rest.length - this.cutMarker.length);
    if (pasted) line.press({ append: pasted.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/g, '') });
    return end < 0 ? text.length : end + PASTE_END.length;
  }

  private readSequence(text: string, at: number, line: DraftLine): number {
    const next = text[at + 1] ?? '';
    if (text.startsWith(PASTE_START, at) || text.startsWith(PASTE_END, at)) {
      this.inPaste = text.startsWith(PASTE_START, at);
      return at + PASTE_START.length;
    }
    if (next === ']' || next === 'P' || next === '_') {
      this.replyEnd = next === ']' ? /\x07|\x1b\\/ : /\x1b\\/;
      return at + 2;
    }
    if (next === '[') {
      const sequence = /^([^@-~]*)([@-~])/.exec(text.slice(at + 2));
      if (!sequence) return text.length;
      const [whole, parameters = '', final = ''] = sequence;
      const { human, effect } = classifyCsi(parameters, final);
      if (human) line.press(effect);
      return at + 2 + whole.length;
    }
    if (next === 'O' && at + 2 < text.length) {
      line.press();
      return at + 3;
    }
    if (next === '\x7f' || next === '\b') {
      line.press('deleteWord');
      return at + 2;
    }
    line.press();
    return at + 1;
  }
}

const CONTROL_KEYS = new Map<string, DraftEffect>([
  ['\x03', 'clear'],
  ['\x15', 'clearLine'],
  ['\x17', 'deleteWord'],
  ['\x7f', 'backspace'],
  ['\b', 'backspace'],
  ['\r', 'submit'],
  ['\n', 'submit'],
]);

/** Up to the next control character: what is pasted as keys can be long. */
const PLAIN_TEXT = /[^\x00-\x1f\x7f]+/y;

function readKey(text: string, at: number, line: DraftLine): number {
  PLAIN_TEXT.lastIndex = at;
  const plain = PLAIN_TEXT.exec(text)?.[0];
  if (plain) line.press({ append: plain });
  else line.press(CONTROL_KEYS.get(text.charAt(at)));
  return at + (plain?.length ?? 1);
}

/** The end of the text that may be the beginning of the marker. */
function cutOffStart(text: string, marker: string): string {
  for (let length = Math.min(text.length, marker.length - 1); length > 0; length--) {
    if (text.endsWith(marker.slice(0, length))) return marker.slice(0, length);
  }
  return '';
}

/** The line that the user writes, as one chunk of keys changes it. */
class DraftLine {
  human = false;
  private text: string;
  private readonly submissions: string[] = [];
  private clearedByControl = false;
  private lineCleared = false;

  constructor(
    private readonly options: ClassifyOptions,
    public endsWithDraft: boolean,
  ) {
    this.text = options.permissionShowing ? '' : options.draftText;
  }

  press(effect?: DraftEffect): void {
    this.human = true;
    if (typeof effect === 'object') {
      if (this.options.permissionShowing) return;
      this.text += effect.append;
      this.endsWithDraft = true;
      return;
    }
    switch (effect) {
      case 'submit':
        this.submissions.push(this.text);
        this.empty(false);
        break;
      case 'clear':
        this.empty(true);
        break;
      case 'clearLine':
        this.lineCleared = true;
        this.text = clearDraftLine(this.text);
        break;
      case 'deleteWord':
        this.text = deleteDraftWord(this.text);
        break;
      case 'backspace':
        this.text = deleteDraftCharacter(this.text);
    }
  }

  result(): HumanInputClassification {
    return {
      submissions: this.submissions,
      clearedByControl: this.clearedByControl,
      lineCleared: this.lineCleared,
      endsWithDraft: this.endsWithDraft,
      isTerminalReplyOnly: !this.human,
      draftText: this.text,
    };
  }

  private empty(byControl: boolean): void {
    this.text = '';
    this.endsWithDraft = false;
    this.clearedByControl = byControl;
  }
}
