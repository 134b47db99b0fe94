import { matchChordSequence, type ResolvedKeybinding } from './bindings';
import { formatStrokeForDisplay } from './display';
import { type KeyPress, keyboardEventToStroke } from './keyEvents';
import { detectIsMacPlatform } from './platform';
import type { KeyStroke } from './strokes';
import { isTextEditStroke, isTypedStroke } from './textEditing';

export interface ChordDispatcherOptions {
  isMac?: boolean;
  /** How long a chord that has begun waits for its next stroke. */
  chordTimeoutMs?: number;
  onExecute(commandId: string): void;
  /** Null when there is nothing to show any more. */
  onStatusChange?(text: string | null): void;
}

export interface KeyHint {
  /** Whether the key was aimed at a text field. */
  isTextInput?: boolean;
  /** Whether the key is being held down. */
  isRepeat?: boolean;
}

export interface KeyOutcome {
  /** The page must keep the key from everything else. */
  consumed: boolean;
  executedCommandId?: string;
}

const MISS_SHOWN_MS = 1200;
const PASSED: KeyOutcome = { consumed: false };
const CONSUMED: KeyOutcome = { consumed: true };

/** Turns the key presses of one page into commands. */
export class ChordDispatcher {
  readonly #isMac: boolean;
  readonly #chordTimeoutMs: number;
  readonly #options: ChordDispatcherOptions;
  #bindings: readonly ResolvedKeybinding[] = [];
  #pending: KeyStroke[] = [];
  #suspended = false;
  /** Ends a chord that has begun, or takes down the text about one that matched nothing. */
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(options: ChordDispatcherOptions) {
    this.#options = options;
    this.#isMac = options.isMac ?? detectIsMacPlatform();
    this.#chordTimeoutMs = options.chordTimeoutMs ?? 1500;
  }

  setBindings(bindings: readonly ResolvedKeybinding[]): void {
    this.#bindings = bindings;
    this.resetPending();
  }

  /** While suspended, every key passes. */
  setSuspended(suspended: boolean): void {
    this.#suspended = suspended;
    if (suspended) this.resetPending();
  }

  getPendingChord(): readonly KeyStroke[] {
    return this.#pending;
  }

  resetPending(): void {
    clearTimeout(this.#timer);
    this.#pending = [];
    this.#options.onStatusChange?.(null);
  }

  dispose(): void {
    this.resetPending();
  }

  handleKeyEvent(event: KeyPress, hint?: KeyHint): KeyOutcome {
    const stroke = this.#suspended ? undefined : keyboardEventToStroke(event, this.#isMac);
    return stroke ? this.handleStroke(stroke, hint) : PASSED;
  }

  handleStroke(stroke: KeyStroke, { isTextInput = false, isRepeat = false }: KeyHint = {}): KeyOutcome {
    if (this.#suspended) return PASSED;
    const isPending = this.#pending.length > 0;
    if (isPending && isPlainEscape(stroke)) {
      this.resetPending();
      return CONSUMED;
    }
    const belongsToText = isTypedStroke(stroke) || isTextEditStroke(stroke, this.#isMac);
    if (!isPending && isTextInput && belongsToText) return PASSED;

    const strokes = [...this.#pending, stroke];
    const match = matchChordSequence(strokes, this.#bindings);
    if (match.status === 'exact' && isRepeat && match.binding.command.ignoresRepeats) return CONSUMED;
    if (match.status === 'exact') return this.#execute(match.binding.command.id);
    if (match.status === 'prefix') this.#waitForMore(strokes);
    else if (isPending) this.#showMiss(strokes);
    else return PASSED;
    return CONSUMED;
  }

  /** The chord is over before the command runs, so that the command may change the keymap. */
  #execute(commandId: string): KeyOutcome {
    this.resetPending();
    this.#options.onExecute(commandId);
    return { consumed: true, executedCommandId: commandId };
  }

  #waitForMore(strokes: KeyStroke[]): void {
    this.#pending = strokes;
    const keys = this.#display(strokes).join(' ');
    this.#show(`(${keys}) was pressed. Waiting for second key of chord...`, this.#chordTimeoutMs);
  }

  #showMiss(strokes: KeyStroke[]): void {
    this.#pending = [];
    this.#show(`(${this.#display(strokes).join(', ')}) is not a bound command.`, MISS_SHOWN_MS);
  }

  #show(text: string, forMs: number): void {
    clearTimeout(this.#timer);
    this.#options.onStatusChange?.(text);
    this.#timer = setTimeout(() => this.resetPending(), forMs);
  }

  #display(strokes: readonly KeyStroke[]): string[] {
    return strokes.map((stroke) => formatStrokeForDisplay(stroke, this.#isMac));
  }
}

function isPlainEscape({ key, ctrl, alt, shift, meta }: KeyStroke): boolean {
  return key === 'escape' && !ctrl && !alt && !shift && !meta;
}
