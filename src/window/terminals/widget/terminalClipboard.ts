import type { Terminal } from '@xterm/xterm';
import { characterOfCode } from '../../../shared/keymap/keyNames';
import { detectIsMacPlatform } from '../../../shared/keymap/platform';
import type { JsonObject } from '../../../shared/settings/records';
import type { AgentType } from '../../../shared/terminals/records';
import { takeComposedText } from './composedText';
import { OptionKeys } from './optionKeys';

const CONTROL_V = '\x16';
const INPUT_METHOD = 229;
const LONGEST_READING_MS = 10_000;
/** All but tab, line feed and carriage return: an escape sequence could end the paste and press keys. */
const CONTROL_CHARACTERS = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;

/** How far the wheel turns for a line: in pixels, lines or pages, whichever the system counts. */
const WHEEL_A_LINE = [40, 1, 1 / 3];

/** Once a program that text was copied in hangs, the browser answers no later reading either. */
let isClipboardHung = false;

/** How keys, the right mouse button and the clipboard work together in a terminal. */
export class TerminalClipboard {
  private readonly isMac = detectIsMacPlatform();
  private readonly optionKeys?: OptionKeys;
  private readonly keyOptions = {
    shift_enter_newline: true,
    windows_clipboard_shortcuts: true,
    right_click_copy_paste: true,
  };
  /** While the clipboard is read: what the user does meanwhile, which comes after its text. */
  private held?: (() => void)[];

  constructor(
    private readonly terminal: Terminal,
    container: HTMLElement,
    public agentType: AgentType,
    private readonly onData: (data: string) => void,
  ) {
    terminal.onData((data) => this.send(data));
    terminal.onBinary((data) => this.send(data));
    if (this.isMac) this.optionKeys = new OptionKeys(terminal);
    terminal.attachCustomKeyEventHandler((event) => this.leavesToWidget(event));
    terminal.attachCustomWheelEventHandler((event) => this.turnWheel(event));
    takeComposedText(terminal, container);
    container.addEventListener('paste', (event) => this.onPaste(event), { capture: true });
    if (this.isMac)
      container.addEventListener('mousedown', () => this.prepareOptionClick(), { capture: true });
    else container.addEventListener('contextmenu', (event) => this.onContextMenu(event));
  }

  applyKeyOptions(settings: JsonObject): void {
    for (const name of Object.keys(this.keyOptions) as (keyof typeof this.keyOptions)[]) {
      const value = settings[name];
      if (typeof value === 'boolean') this.keyOptions[name] = value;
    }
  }

  private send(data: string): void {
    if (this.held) this.held.push(() => this.terminal.input(data, false));
    else this.onData(data);
  }

  /** False for a key that the terminal must not see. */
  private leavesToWidget(event: KeyboardEvent): boolean {
    if (this.optionKeys?.composes(event)) return false;
    // The text that an input method makes of the key comes by itself. With Option, a dead key is a Meta key.
    if (event.keyCode === INPUT_METHOD && event.type === 'keydown') return event.altKey;
    // The widget would take AltGr for the end of a word that is being composed.
    if (event.isComposing) return event.key !== 'AltGraph';
    const act = (action: () => void) => {
      event.preventDefault();
      if (event.type === 'keydown') action();
      return false;
    };
    const text = isMisread(event) ? event.key : this.optionKeys?.textOf(event);
    if (text) return act(() => this.terminal.input(text));
    const hasOther = event.altKey || event.metaKey;
    if (event.key === 'Enter' && event.shiftKey && !event.ctrlKey && !hasOther) {
      if (!this.keyOptions.shift_enter_newline || this.isInEditor()) return true;
      return act(() => this.terminal.input(shiftEnterSequence(this.agentType)));
    }
    if (this.isMac || !this.keyOptions.windows_clipboard_shortcuts || !event.ctrlKey || hasOther) return true;
    const letter = letterOf(event);
    // With Shift the browser pastes by itself.
    if (letter === 'v') return !event.shiftKey && act(() => void this.pasteTextOrForwardKey());
    if (letter !== 'c') return true;
    return this.terminal.hasSelection() ? act(() => void this.copySelection()) : !event.shiftKey;
  }

  /** In a program that fills the screen the widget presses one arrow key, however far the wheel has turned. */
  private turnWheel({ deltaY, deltaMode, shiftKey }: WheelEvent): boolean {
    const { buffer, modes } = this.terminal;
    const lines = Math.round(Math.abs(deltaY) / (WHEEL_A_LINE[deltaMode] ?? 1));
    if (lines > 1 && !shiftKey && buffer.active.type === 'alternate' && !this.followsMouse()) {
      const arrow = `\x1b${modes.applicationCursorKeysMode ? 'O' : '['}${deltaY < 0 ? 'A' : 'B'}`;
      this.terminal.input(arrow.repeat(lines - 1));
    }
    return true;
  }

  private onPaste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain');
    event.preventDefault();
    event.stopPropagation();
    if (text) this.paste(text);
  }

  private onContextMenu(event: MouseEvent): void {
    if (!this.keyOptions.right_click_copy_paste) return;
    event.preventDefault();
    event.stopPropagation();
    if (this.terminal.hasSelection()) void this.copySelection();
    else if (!this.isForProgram(event)) void this.pasteText().then(() => this.terminal.focus());
  }

  /** A program that follows the mouse answers with a menu, where pasted text would press keys. */
  private isForProgram({ shiftKey }: MouseEvent): boolean {
    return this.followsMouse() && !shiftKey;
  }

  /** Beside such a program Option selects text. Elsewhere it selects a rectangle, and a click moves the cursor. */
  private prepareOptionClick(): void {
    const { options } = this.terminal;
    options.macOptionClickForcesSelection = this.followsMouse();
    options.altClickMovesCursor = !this.followsMouse();
  }

  /**
   * Editors take for other keys what begins a new line in agents and shells. An agent that fills the screen leaves the
   * cursor keys as they are. Within tmux, which does not, Claude Code is known by following each movement of the mouse.
   */
  private isInEditor(): boolean {
    const { buffer, modes } = this.terminal;
    const fillsScreen = buffer.active.type === 'alternate';
    return fillsScreen && modes.applicationCursorKeysMode && modes.mouseTrackingMode !== 'any';
  }

  private followsMouse(): boolean {
    return this.terminal.modes.mouseTrackingMode !== 'none';
  }

  /** An agent that reads pictures from the clipboard itself is asked to do so when there is no text. */
  private pasteTextOrForwardKey(): Promise<void> {
    return this.pasteText(() => this.terminal.input(CONTROL_V));
  }

  private async pasteText(orElse?: () => void): Promise<void> {
    if (isClipboardHung) return;
    if (this.held) return void this.held.push(() => void this.pasteText(orElse));
    const held: (() => void)[] = [];
    this.held = held;
    // The browser refuses to read for a window that has lost the focus meanwhile.
    const reading = navigator.clipboard.readText().catch(() => (document.hasFocus() ? '' : undefined));
    const text = await Promise.race([reading, givenUp()]);
    this.held = undefined;
    // An Enter that was meant to follow the text could do harm without it.
    if (text === undefined) {
      isClipboardHung = true;
      return void reading.then(() => (isClipboardHung = false));
    }
    if (text) this.paste(text);
    else orElse?.();
    for (const act of held) act();
  }

  private paste(text: string): void {
    this.terminal.paste(text.replace(CONTROL_CHARACTERS, ''));
  }

  private async copySelection(): Promise<void> {
    const isCopied = await navigator.clipboard.writeText(this.terminal.getSelection()).then(
      () => true,
      () => false,
    );
    if (isCopied) this.terminal.clearSelection();
  }
}

function givenUp(): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, LONGEST_READING_MS, undefined));
}

/** A new line in the composer of each agent. */
export function shiftEnterSequence(agentType: AgentType): string {
  return agentType === 'pi' ? '\n' : '\x1b\r';
}

/** The letter that a key types, or on a keyboard of another script the one that it bears. */
function letterOf({ key, code }: KeyboardEvent): string | undefined {
  return /^[a-z]$/i.test(key) ? key.toLowerCase() : characterOfCode(code);
}

/**
 * Emoji pickers under Wayland type with keys of their own, which may lie where others have Escape or Enter. The widget
 * would press those, and cut an emoji in half.
 */
function isMisread({ key, keyCode, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const isCharacter = [...key].length === 1 && key > ' ' && !ctrlKey && !altKey && !metaKey;
  return isCharacter && (key.length > 1 || [8, 9, 13, 27].includes(keyCode));
}
