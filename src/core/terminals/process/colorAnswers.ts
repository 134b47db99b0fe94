import type { TerminalPalette } from '../../../shared/settings/terminalThemes';
import type { PseudoTerminal } from './pseudoTerminal';

const QUESTION = /\x1b\]1([01]);\s*\?\s*(?:\x07|\x1b\\)/g;
/** What the end of a chunk can hold of a question whose rest comes with the next one. */
const BEGUN = /\x1b(?:\](?:1(?:[01](?:;(?:\?\x1b?)?)?)?)?)?$/;
const LONGEST_BEGUN = '\x1b]11;?\x1b'.length;

/**
 * Tells programs the colours of text and ground, by which they choose their own. They wait only for a moment, in
 * which the page may be loading.
 */
export class ColorAnswers {
  private begun = '';

  constructor(
    private readonly terminal: Pick<PseudoTerminal, 'write'>,
    private readonly palette: () => Pick<TerminalPalette, 'foreground' | 'background'>,
  ) {}

  take(chunk: string): void {
    const text = this.begun + chunk;
    this.begun = BEGUN.exec(text.slice(-LONGEST_BEGUN))?.[0] ?? '';
    for (const [, kind] of text.matchAll(QUESTION)) {
      const { foreground, background } = this.palette();
      this.terminal.write(`\x1b]1${kind};${hexToOscRgb(kind === '0' ? foreground : background)}\x1b\\`);
    }
  }
}

/** A colour such as "#fbfbfb" in the form in which terminals name colours. */
export function hexToOscRgb(color: string): string {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1]?.toLowerCase() ?? 'fbfbfb';
  const parts = digits.length === 3 ? [...digits].map((digit) => digit + digit) : digits.match(/../g);
  return `rgb:${parts?.map((part) => part + part).join('/')}`;
}
