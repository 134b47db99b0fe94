import { quotePosix, quotePowerShell } from '../../../shared/shellQuoting';

/** Model ids and the like look better without quotes, and come from places that nobody has checked. */
export function quoteUnlessPlain(value: string, platform: NodeJS.Platform = process.platform): string {
  if (/^[\w./:@+-]+$/.test(value)) return value;
  return quoteArgument(value, platform);
}

/** The first prompt of an agent as one word of its command line. */
export function featurePromptArgs(prompt: string, platform: NodeJS.Platform): string {
  const oneLine = prompt.replace(/[\x00-\x1f\x7f]+/g, ' ');
  // A bullet list begins like an option.
  const text = oneLine.startsWith('-') ? ` ${oneLine}` : oneLine;
  return quoteArgument(text, platform);
}

function quoteArgument(text: string, platform: NodeJS.Platform): string {
  if (platform !== 'win32') return quotePosix(text);
  // Windows PowerShell hands inner double quotes on to programs as they are.
  return quotePowerShell(text.replace(/(\\*)"/g, '$1$1\\"'));
}
