import { quotePosix, quotePowerShell } from '../../../shared/shellQuoting';

export { quotePosix, quotePowerShell };

/** The same as an argument of a program: Windows PowerShell hands inner double quotes on unescaped. */
export function quotePowerShellArgument(text: string): string {
  return quotePowerShell(text.replace(/(\\*)"/g, '$1$1\\"'));
}

/** Model ids and the like look better without quotes, and come from places that nobody has checked. */
export function quoteUnlessPlain(value: string, platform: NodeJS.Platform = process.platform): string {
  if (/^[\w./:@+-]+$/.test(value)) return value;
  return platform === 'win32' ? quotePowerShellArgument(value) : quotePosix(value);
}

/** The first prompt of an agent as one word of its command line. */
export function featurePromptArgs(prompt: string, platform: NodeJS.Platform): string {
  const oneLine = prompt.replace(/[\x00-\x1f\x7f]+/g, ' ');
  // A bullet list begins like an option.
  const text = oneLine.startsWith('-') ? ` ${oneLine}` : oneLine;
  return platform === 'win32' ? quotePowerShellArgument(text) : quotePosix(text);
}
