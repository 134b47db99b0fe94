import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { spawnChild } from '../../../node/process/spawnChild';

export interface ChooserRequest {
  title: string;
  /** Files are chosen, not folders. */
  files: boolean;
  start?: string;
  filters?: { name: string; extensions: string[] }[];
}

/** `path` is absent when the user cancelled. */
export interface Choice {
  path?: string;
}

/** Asks with the system's own dialog; undefined when there is none. */
export async function chooseWithSystem(request: ChooserRequest): Promise<Choice | undefined> {
  for (const { program, args, cancelled, read = asIs } of dialogs(request)) {
    const outcome = await run(program, args);
    if (outcome.code === 0) return outcome.text ? { path: read(outcome.text) } : {};
    if (outcome.code === cancelled) return {};
  }
}

const asIs = (text: string) => text;

interface Dialog {
  program: string;
  args: string[];
  /** What the program answers when the user wants nothing; any other failure leads to the next program. */
  cancelled: number;
  /** The chosen path in what it has printed, if that is not the path itself. */
  read?(text: string): string;
}

function dialogs(request: ChooserRequest): Dialog[] {
  if (process.platform === 'darwin') return [appleDialog(request)];
  if (process.platform === 'win32') return [windowsDialog(request)];
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return [];
  return [zenity(request), kdialog(request)];
}

function zenity({ title, files, start = homedir(), filters = [] }: ChooserRequest): Dialog {
  const patterns = filters.map(({ name, extensions }) => `--file-filter=${name} | ${globs(extensions)}`);
  // Without a folder it opens with the files used last, where there is no folder to choose.
  const args = ['--file-selection', `--title=${title}`, `--filename=${join(start, '/')}`, ...patterns];
  if (!files) args.push('--directory');
  return { program: 'zenity', args, cancelled: 1 };
}

function kdialog({ title, files, start = homedir(), filters = [] }: ChooserRequest): Dialog {
  const patterns = filters.map(({ name, extensions }) => `${name} (${globs(extensions)})`);
  const args = files
    ? ['--getopenfilename', start, ...(patterns.length > 0 ? [patterns.join('\n')] : [])]
    : ['--getexistingdirectory', start];
  return { program: 'kdialog', args: ['--title', title, ...args], cancelled: 1 };
}

function globs(extensions: string[]): string {
  return extensions.map((extension) => `*.${extension}`).join(' ');
}

/** Texts reach the script as its arguments: nothing in them can become code. */
function appleDialog({ title, files }: ChooserRequest): Dialog {
  const script = `on run argv
  return POSIX path of (choose ${files ? 'file' : 'folder'} with prompt (item 1 of argv))
end run`;
  return { program: 'osascript', args: ['-e', script, title], cancelled: 1 };
}

/** The console's encoding would change every letter outside of its own, so the path comes escaped. */
export function windowsDialog({ title, files, filters = [] }: ChooserRequest): Dialog {
  const filter = filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|');
  const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`;
  const dialog = files
    ? `$d = New-Object System.Windows.Forms.OpenFileDialog; $d.Title = ${quoted(title)}; $d.Filter = ${quoted(filter)}; $p = { $d.FileName }`
    : `$d = New-Object System.Windows.Forms.FolderBrowserDialog; $d.Description = ${quoted(title)}; $p = { $d.SelectedPath }`;
  const script = [
    'Add-Type -AssemblyName System.Windows.Forms',
    dialog,
    // Without an owner it can come up behind the window that asks.
    '$o = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }',
    "if ($d.ShowDialog($o) -eq 'OK') { [Uri]::EscapeDataString((& $p)) } else { exit 1 }",
  ].join('; ');
  return {
    program: 'powershell.exe',
    args: ['-NoProfile', '-STA', '-Command', script],
    cancelled: 1,
    read: decodeURIComponent,
  };
}

async function run(program: string, args: string[]): Promise<{ code: number | undefined; text: string }> {
  const dialog = spawnChild(program, args, { stdio: ['ignore', 'pipe', 'ignore'] });
  const close = () => dialog.kill();
  let text = '';
  dialog.stdout?.setEncoding('utf8').on('data', (part: string) => {
    text += part;
  });
  process.on('exit', close);
  const [code] = await once(dialog, 'close').catch(() => []);
  process.off('exit', close);
  return { code, text: text.replace(/\r?\n$/, '') };
}
