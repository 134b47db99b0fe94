import { withoutEscapes } from '../../shared/terminals/escapes';

/** How much of a program's output is kept or shown, in characters. */
export const DEBUG_MAX_STREAM_CHARS = 16_384;

/** A program's output as people and agents may read it: without escapes and secrets, and of long texts only the end. */
export function _strip_ansi_and_redact(
  text: string | null | undefined,
  max_chars = DEBUG_MAX_STREAM_CHARS,
): string {
  // The cut comes last, so that it hides no name.
  return keepEnd(withoutSecrets(text ?? '').trim(), max_chars);
}

/** The end of a text that is clean already, behind a line that says so when it is longer. */
export function keepEnd(clean: string, max_chars: number): string {
  return clean.length > max_chars
    ? `[...truncated to last ${max_chars} chars...]\n${lastCharacters(clean, max_chars)}`
    : clean;
}

/** A piece of a log without escapes and secrets: uncut, and with the blanks around it. */
export function withoutSecrets(text: string): string {
  // Escapes go first, so that a coloured name is recognised.
  return withoutEscapes(text).replace(/\r\n?/g, '\n').replace(SECRET, '$1$2$3[REDACTED]');
}

const NO_TERMINAL =
  /^\S*sh: (?:cannot set terminal process group .*|no job control in this shell|\d+: can't access tty.*)(?:\n|$)/gm;

/** The user's shell complains that it has no terminal. That would be taken for the reason of a failure. */
export function withoutShellComplaints(output: string): string {
  return output.replace(NO_TERMINAL, '');
}

const SECRET_NAME = String.raw`(?:secret|token|password|passwd|authorization|api[_-]?key)(?:\\?["'])?`;
/** In a JSON text within another one the quotes are escaped. */
const QUOTED_VALUE = String.raw`(\\?["'])(?:(?!\2)(?:\\.|[^\\\n]))+`;
const PLAIN_VALUE = String.raw`((?:(?:bearer|basic)\s+)?)[^\s"',;]+`;
const SECRET = new RegExp(String.raw`(${SECRET_NAME}\s*[:=]\s*)(?:${QUOTED_VALUE}|${PLAIN_VALUE})`, 'gi');

/** How much is told of a program that writes without end. */
export const SHOWN_OF_ENDLESS = 4096;

export function lastCharacters(text: string, count: number): string {
  // A character outside the basic plane has two halves; the second alone is none.
  return text.slice(-count).replace(/^[\uDC00-\uDFFF]/, '');
}
