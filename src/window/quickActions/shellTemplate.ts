import { quotePosix, quotePowerShell } from '../../shared/shellQuoting';
import type { TerminalProgram } from '../../shared/terminals/records';

export type ShellKind = NonNullable<TerminalProgram['shell']>;

/** Nothing in it means anything to a shell. */
const PLAIN = /^[\w./:@%+=,-]+$/;

/** The value as it must stand after this beginning of a command, so that the shell takes it as it is. */
export function quoteAfter(beginning: string, value: string, shell: ShellKind): string {
  if (PLAIN.test(value)) return value;
  return shell === 'powershell' ? quoteForPowerShell(beginning, value) : quoteForPosix(beginning, value);
}

function quoteForPosix(beginning: string, value: string): string {
  const { quote, isInBackquotes } = posixContext(beginning);
  const quoted = quotePosix(value);
  const fitting = quote === "'" ? quoted.slice(1, -1) : `${quote}${quoted}${quote}`;
  return isInBackquotes ? fitting.replace(/[\\`$]/g, '\\$&') : fitting;
}

interface PosixContext {
  /** The quote that is open. */
  quote: string;
  isInBackquotes: boolean;
}

/** A command inside `$(…)` or backquotes begins without quotes, even where quotes are open around it. */
function posixContext(text: string): PosixContext {
  const outer: PosixContext[] = [];
  let context: PosixContext = { quote: '', isInBackquotes: false };
  const enter = (isInBackquotes: boolean) => {
    outer.push(context);
    context = { quote: '', isInBackquotes };
  };
  for (const [part] of text.matchAll(/\\[\s\S]|\$\(|[\s\S]/g)) {
    if (context.quote === "'") {
      // A backslash means nothing here.
      if (part.endsWith("'")) context.quote = '';
    } else if (part === '"') context.quote = context.quote ? '' : '"';
    else if (part === '$(') enter(context.isInBackquotes);
    else if (part === '`') {
      if (context.isInBackquotes) context = outer.pop() ?? context;
      else enter(true);
    } else if (context.quote === '') {
      if (part === "'") context.quote = "'";
      else if (part === '(') enter(context.isInBackquotes);
      else if (part === ')') context = outer.pop() ?? context;
    }
  }
  return context;
}

function quoteForPowerShell(beginning: string, value: string): string {
  const quote = powerShellQuote(beginning);
  if (quote === '"') return value.replace(/[`$"\u201c-\u201e]/g, '`$&');
  return quote === "'" ? quotePowerShell(value).slice(1, -1) : quotePowerShell(value);
}

function powerShellQuote(text: string): string {
  let quote = '';
  for (const [part] of text.matchAll(/`[\s\S]|['"]/g)) {
    if (part === quote) quote = '';
    else if (quote === '' && part.length === 1) quote = part;
  }
  return quote;
}
