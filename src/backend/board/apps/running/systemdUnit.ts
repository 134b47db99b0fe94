import { sha256Text } from '../../../../node/digest';
import type { CommandResult } from '../../../../node/process/commandResult';
import { TARGET_BOARD_AGENT_BIN } from '../../link/boardPaths';
import type { BoardRunner } from '../../link/boardShell';
import { checkedWrite } from '../../link/upload';

export const unitName = (id: string) => `${id}.service`;
export const unitFile = (id: string) => `/etc/systemd/system/${unitName(id)}`;
/** Where a program lives once systemd runs it. */
export const promotedPath = (id: string) => `/usr/local/bin/${id}`;

/** The line by which a unit is known that a promotion has written. */
export const unitDescription = (id: string) => `Description=Kest Managed Service (${id})`;

/** With a line break an argument would write lines of its own into a unit. */
export const hasControlCharacters = (args: readonly string[]) => args.some((word) => /[\0\r\n]/.test(word));
export const UNSAFE_ARGUMENTS = 'Application arguments contain unsafe control characters.';

/** Writes an application's unit. systemd has yet to be told. */
export function writeUnit(id: string, args: readonly string[], run: BoardRunner): Promise<CommandResult> {
  const text = Buffer.from(unitText(id, args));
  return run(checkedWrite(unitFile(id), sha256Text(text)), 15, text);
}

export async function rewriteUnit(
  id: string,
  args: readonly string[],
  run: BoardRunner,
): Promise<CommandResult> {
  const written = await writeUnit(id, args, run);
  return written.rc === 0 ? run('systemctl daemon-reload', 15) : written;
}

export function unitText(id: string, args: readonly string[]): string {
  return `[Unit]
${unitDescription(id)}
After=network.target

[Service]
Type=simple
ExecStart=${[promotedPath(id), ...args.map(quoteForUnit)].join(' ')}
ExecStopPost=${TARGET_BOARD_AGENT_BIN} actuate --safe-state
Restart=on-failure
RestartSec=2

[Install]
WantedBy=multi-user.target
`;
}

/** Unlike a shell, systemd expands "%", "$" and "\" inside quotes too. */
function quoteForUnit(word: string): string {
  return `'${word.replace(/[%$\\]/g, '$&$&').replaceAll("'", "'\\''")}'`;
}
