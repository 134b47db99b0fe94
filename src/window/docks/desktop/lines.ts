import { t } from '../../../shared/language';
import { inCommandPrompt, quotePosix, quotePowerShell } from '../../../shared/shellQuoting';
import type { ShellKind } from '../../quickActions/shellTemplate';
import type { DockProject } from '../cells';
import type { Handover, Recipient } from '../handoff/handOff';
import { catLine, code, debugContextPath, foreign, runtimeFolder, STALE_NOTE } from '../handoff/promptText';

// What the desktop dock types into a terminal.

/** A start that was refused has left no record, or an older one, so the prompt itself tells the reason. */
export function failureHandover(
  { projectName, targetId }: DockProject,
  to: Recipient,
  { refusal = '', isStale = false } = {},
): Handover {
  const context = to.pathOf(debugContextPath(targetId));
  if (to.isShell) return { line: catLine(context) };
  const files = `${code(context)} and ${code(to.pathOf(appLogPath(targetId)))}`;
  const lead = refusal
    ? `Start from this message: "${foreign(refusal)}"`
    : `Read ${files}${isStale ? STALE_NOTE : ''}`;
  return {
    line: `Local host run or check for ${code(projectName)} reported errors. ${lead}, identify the root cause, fix it cleanly, and re-verify.`,
    said: t('desktop.logs.sentToAgent', { agent: to.title }),
  };
}

export const appLogPath = (targetId: string | undefined) => `${runtimeFolder(targetId)}/app-run.log`;

export function installLine(folder: string, command: string, shell: ShellKind): string {
  return shell === 'posix'
    ? `cd ${quotePosix(folder)} && ${command}`
    : `Set-Location -LiteralPath ${quotePowerShell(folder)}; if ($?) { ${command} }`;
}

/**
 * PowerShell before version 7 knows no "&&", and only shows a program's name that stands in quotes. Each makes two words
 * of `-Dfile.encoding=UTF-8`.
 */
export function foundLine(command: string, shell: ShellKind): string {
  const isTheSameThere = /^[\w./\\ :=-]+$/.test(command) && !/ -[a-z][^ ]*\./i.test(command);
  return shell === 'posix' || isTheSameThere ? command : inCommandPrompt(command);
}
