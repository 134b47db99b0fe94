import { dirname, join } from 'node:path';
import { findOnPathWindows } from '../../../node/process/windowsPath';
import { readIfThere } from '../../../node/readIfThere';
import { quotePowerShell } from '../../../shared/shellQuoting';

/** How a terminal's shell starts an agent's program. */
export interface ProgramStart {
  words: string;
  /** False where the command interpreter would read the arguments, and run what it finds in them. */
  takesText: boolean;
}

/** In each folder PowerShell takes its own scripts first. */
const EXTENSIONS = '.ps1;.com;.exe;.bat;.cmd';

/** On Windows, batch files of package managers only start Node.js with a script. That is started without them. */
export function programStart(program: string, searchPath: string, platform = process.platform): ProgramStart {
  if (platform !== 'win32') return { words: program, takesText: true };
  const file = findOnPathWindows(program, { PATH: searchPath, PATHEXT: EXTENSIONS });
  if (!file || !/\.(?:cmd|bat)$/i.test(file)) return { words: program, takesText: true };
  const words = behindBatchFile(file);
  return words
    ? { words: `& ${words.map(quotePowerShell).join(' ')}`, takesText: true }
    : { words: program, takesText: false };
}

/** Its last line reads `"C:\\node.exe" "C:\\cli.js" %*`, with `%~dp0` or `%dp0%` for its own folder. */
function behindBatchFile(file: string): [string, string] | undefined {
  const folder = dirname(file);
  const [, program = '', script] =
    /"([^"]+)"\s+"([^"]+\.[cm]?js)"\s+%\*/i.exec(readIfThere(file) ?? '') ?? [];
  if (!script) return;
  const place = (path: string) => {
    const [, inside] = /^%(?:~dp0|dp0%)\\?(.*)$/i.exec(path) ?? [];
    return inside === undefined ? path : join(folder, ...inside.split('\\'));
  };
  const own = findOnPathWindows(join(folder, 'node.exe'), {});
  return [/\.exe$/i.test(program) ? place(program) : (own ?? 'node'), place(script)];
}
