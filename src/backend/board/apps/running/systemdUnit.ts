import { sha256Text } from '../../../../node/digest';
import type { CommandResult } from '../../../../node/process/commandResult';
import { TARGET_BOARD_AGENT_BIN } from '../../link/boardPaths';
import type { BoardRunner } from '../../link/boardShell';
import { checkedWrite } from '../../link/upload';

/** What a unit starts. */
export interface UnitProgram {
  id: string;
  args?: readonly string[];
  /** The folder in which it runs. Without one it is the home folder, but "/" for what an older build has promoted. */
  cwd?: string;
}

/** Systemd's word for the home folder. */
export const HOME_FOLDER = '~';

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
export function writeUnit(app: UnitProgram, run: BoardRunner): Promise<CommandResult> {
  const text = Buffer.from(unitText(app));
  return run(checkedWrite(unitFile(app.id), sha256Text(text)), 15, text);
}

export async function rewriteUnit(app: UnitProgram, run: BoardRunner): Promise<CommandResult> {
  const written = await writeUnit(app, run);
  return written.rc === 0 ? run('systemctl daemon-reload', 15) : written;
}

export function unitText({ id, args = [], cwd }: UnitProgram): string {
  // Only with a user the program has a home.
  const place = cwd ? `User=root\nWorkingDirectory=-${cwd.replaceAll('%', '%%')}\n` : '';
  return `[Unit]
${unitDescription(id)}
After=network.target

[Service]
Type=simple
${place}ExecStart=${[promotedPath(id), ...args.map(quoteForUnit)].join(' ')}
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
