/*
 * Builds the request that tells an agent which desktop interface to change. It names the picked
 * component, or the project where there is no selector or only the mark of a whole window.
 */
import { code, foreign, plain, sourcePlace } from '../../handoff/promptText';
import type { Stored } from '../sendDraft';

/** In place of a selector, for a picture of a whole window. */
export const NATIVE_WINDOW = 'native-window';

export function desktopPrompt({ selection, path, screenshotPath }: Stored, projectName: string): string {
  const subject =
    selection?.selector && selection.selector !== NATIVE_WINDOW
      ? `component ${code(selection.component_id)} (${foreign(selection.selector)})`
      : `desktop UI in ${code(projectName)}`;
  // Each part brings its own leading space or punctuation, so absent ones can be dropped and the
  // rest joined without a separator.
  return [
    `Inspect and update ${subject}`,
    selection?.source_file && ` at ${code(sourcePlace(selection))}`,
    selection?.user_note && ` — request: "${plain(selection.user_note)}"`,
    path && `: read ${code(path)}`,
    screenshotPath && ` and captured screenshot ${code(screenshotPath)}`,
    ', apply the requested desktop UI changes cleanly, and verify.',
  ]
    .filter(Boolean)
    .join('');
}
