import { StringDecoder } from 'node:string_decoder';
import type { CommandResult } from '../../../node/process/commandResult';
import { type CommandOptions, runCommand } from '../../../node/process/runCommand';

const VERSION_SECONDS = 4;
const VERSION_BYTES = 65_536;
const VERSION_CHARS = 80;
/** What a shell answers for a program that it could not start: what is printed then is the shell's complaint. */
const NOT_STARTED = [126, 127];

/** Where tools are looked for and run. Never in the core's working folder, whose files might configure them. */
export interface ToolPlace {
  searchPath: string;
  cwd: string;
}

export interface ToolRun extends Pick<CommandOptions, 'timeout' | 'graceMs' | 'most'> {
  onText(text: string, stream: 'stdout' | 'stderr'): void;
}

export function runTool(
  argv: string[],
  { searchPath, cwd }: ToolPlace,
  { onText, ...limits }: ToolRun,
): Promise<CommandResult> {
  // A chunk may end in the middle of a character.
  const decoders = { stdout: new StringDecoder(), stderr: new StringDecoder() };
  return runCommand(startable(argv), {
    ...limits,
    cwd,
    env: { ...process.env, PATH: searchPath },
    onOutput: (chunk, stream) => onText(decoders[stream].write(chunk), stream),
  });
}

/** The first line that the tool prints when asked, also when it fails or hangs afterwards. */
export async function readCommandVersion(
  executable: string | undefined,
  place: ToolPlace,
): Promise<string | undefined> {
  if (!executable) return undefined;
  const printed = { stdout: '', stderr: '' };
  const { rc } = await runTool([executable, '--version'], place, {
    timeout: VERSION_SECONDS,
    most: VERSION_BYTES,
    onText: (text, stream) => {
      printed[stream] += text;
    },
  });
  if (NOT_STARTED.includes(rc)) return undefined;
  const [first = ''] = `${printed.stdout}\n${printed.stderr}`.trim().split('\n');
  return first.trim().slice(0, VERSION_CHARS) || undefined;
}

/** On Windows a batch file runs only through the command interpreter. */
export function startable(argv: string[], platform = process.platform): string[] {
  if (platform !== 'win32' || !/\.(?:cmd|bat)$/i.test(argv[0] ?? '')) return argv;
  const line = argv.map((word) => (/^[\w@/-]+$/.test(word) ? word : `"${word}"`)).join(' ');
  return ['cmd.exe', '/d', '/s', '/c', line];
}
