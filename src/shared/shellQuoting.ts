/** The text as one word that a POSIX shell takes as it is, and fish too, which reads backslashes in single quotes. */
export function quotePosix(text: string): string {
  return `'${text.replace(/['\\]/g, "'\\$&'")}'`;
}

/** The text as a PowerShell string. PowerShell also takes typographic quotes for the end of a string. */
export function quotePowerShell(text: string): string {
  return `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`;
}

/** A line for PowerShell that hands a command to the command prompt, for which it was written. */
export function inCommandPrompt(command: string): string {
  return `cmd.exe --% /d /s /c "${command}"`;
}
