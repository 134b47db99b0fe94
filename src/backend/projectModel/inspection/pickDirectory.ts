/*
 * Opens the macOS folder dialog through osascript and turns its outcome into a result value: a
 * path, a cancellation, or a refusal on other platforms.
 */
import { runCommand } from '../../../node/process/runCommand';
import { type UiText, uiText } from '../../../shared/language/authoredText';

export type PickedDirectory = { ok: true; path: string } | { ok: false; cancelled?: true; error: UiText };

const PROMPT = 'Select Existing Project Directory for Kest:';

/** Asks the user for a folder in the system's own dialog, where the system has one for programs without windows. */
export async function pick_directory_native(
  prompt = PROMPT,
  run: typeof runCommand = runCommand,
  platform: NodeJS.Platform = process.platform,
): Promise<PickedDirectory> {
  if (platform !== 'darwin')
    return { ok: false, error: uiText('Native OS folder picker requires macOS or Pelm desktop app.') };
  // The prompt lands inside an AppleScript string literal, which an unescaped quote would end
  // early.
  const text = prompt.replace(/["\\]/g, '\\$&');
  const script = `POSIX path of (choose folder with prompt "${text}")`;
  const { rc, stdout } = await run(['osascript', '-e', script], { timeout: 60 });
  const path = stdout.trim();
  if (rc !== 0 || path === '')
    return { ok: false, cancelled: true, error: uiText('Directory selection cancelled.') };
  // Trailing slashes go, but the lookbehind needs a character before them: /a/b/ becomes /a/b,
  // while the root / stays as it is.
  return { ok: true, path: path.replace(/(?<=.)\/+$/, '') };
}
