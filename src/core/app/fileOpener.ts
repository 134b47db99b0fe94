import type { SpawnOptions } from 'node:child_process';
import { once } from 'node:events';
import { spawnChild } from '../../node/process/spawnChild';
import { findOnPathWindows } from '../../node/process/windowsPath';
import { quoteCmdExeToken } from '../../node/process/windowsQuoting';
import type { OpenFileResult } from '../../shared/contract/records';
import { errorText } from '../../shared/errorText';
import { settingAt } from '../../shared/settings/keyPaths';
import type { Settings } from '../../shared/settings/records';

/** Opens a file with the system's program for it; answers the error text, if any. */
type OpenWithSystem = (path: string) => Promise<string | undefined>;

/** Opens a JSON file in the editor that the user's settings name. */
export async function openJsonFile(
  path: string,
  settings: Settings,
  openWithSystem: OpenWithSystem,
): Promise<OpenFileResult> {
  if (settingAt(settings, 'workbench', 'json_editor') === 'custom') {
    return openFileInEditor(path, settingAt(settings, 'workbench', 'external_editor'));
  }
  return attempt(path, async () => {
    const error = await openWithSystem(path);
    if (error) throw new Error(error);
  });
}

/** The editor is one program, started without a shell; its text is never split into arguments. */
export function openFileInEditor(path: string, editorSetting: unknown): Promise<OpenFileResult> {
  return attempt(path, async () => {
    const editor = typeof editorSetting === 'string' ? editorSetting.trim() : '';
    if (!editor) throw new Error('Choose an external editor in Settings > Workbench first.');
    if (isUnsafeArgument(editor)) throw new Error('Unsafe external editor command.');
    if (!path || isUnsafeArgument(path)) throw new Error('Unsafe file path for external editor.');
    if (process.platform === 'darwin' && editor.endsWith('.app')) await openWithMacApplication(editor, path);
    else await startDetached(editor, path);
  });
}

/** It would be taken for an option, or break out of its line. */
function isUnsafeArgument(text: string): boolean {
  return text.startsWith('-') || /[\0\r\n]/.test(text);
}

async function openWithMacApplication(application: string, path: string): Promise<void> {
  const child = spawnChild('/usr/bin/open', ['-a', application, path], { stdio: 'ignore' });
  const [status] = await once(child, 'exit');
  if (status !== 0) throw new Error(`Unable to open editor application (exit ${status}).`);
}

async function startDetached(editor: string, path: string): Promise<void> {
  const { program, args, options } = editorStart(editor, path);
  const child = spawnChild(program, args, { ...options, stdio: 'ignore' });
  await once(child, 'spawn');
  child.unref();
}

/** On Windows only programs can be started by their files' names, and hidden ones would stay so. */
export function editorStart(
  editor: string,
  path: string,
  platform = process.platform,
  find = (name: string) => findOnPathWindows(name, process.env),
): { program: string; args: string[]; options: SpawnOptions } {
  const found = (platform === 'win32' && find(editor)) || editor;
  if (platform !== 'win32' || !/\.(?:cmd|bat)$/i.test(found)) {
    return { program: found, args: [path], options: { detached: true } };
  }
  const line = [found, path].map(quoteCmdExeToken).join(' ');
  // Detached, the command interpreter would open a black window of its own.
  const options = { windowsHide: true, windowsVerbatimArguments: true };
  return { program: 'cmd.exe', args: ['/d', '/s', '/c', `"${line}"`], options };
}

async function attempt(path: string, open: () => Promise<void>): Promise<OpenFileResult> {
  try {
    await open();
    return { ok: true, path };
  } catch (error) {
    return { ok: false, path, error: errorText(error) };
  }
}
