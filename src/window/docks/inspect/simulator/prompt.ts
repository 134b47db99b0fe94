/*
 * Builds the one-line instruction typed to the agent from what a hand-off has stored. It names the
 * component, or the whole GUI if none was picked, and points to the saved files only where their
 * paths are not empty.
 */
import { code, foreign, plain, sourcePlace } from '../../handoff/promptText';
import type { Stored } from '../sendDraft';

/**
 * Limits how much of a captured error is quoted in the prompt; the cut comes before `foreign` is
 * applied.
 */
const ERROR_CHARS = 140;

export function simulatorPrompt(stored: Stored, projectName: string, isLive: boolean): string {
  const { selection, uiError, path, screenshotPath } = stored;
  const subject = selection ? `${selection.component_id} (${selection.selector})` : `${projectName} GUI`;
  // Each piece brings its own leading space or punctuation, so absent ones can be filtered out and
  // the rest joined without a separator.
  return [
    `Update or fix GUI component ${code(subject)}`,
    selection?.source_file && ` mapped to ${code(sourcePlace(selection))}`,
    selection?.framework_component && ` in React component ${code(`<${selection.framework_component}>`)}`,
    selection?.user_note && ` — user request: "${plain(selection.user_note)}"`,
    uiError && ` (captured UI error: "${foreign(uiError.slice(0, ERROR_CHARS))}")`,
    path && `: inspect ${code(path)} (see ${membersSent(stored)})`,
    screenshotPath && ` and screenshot ${code(screenshotPath)}`,
    ', apply the change cleanly following the Vav Ayu Light style guide, and verify.',
    isLive &&
      ' The app is running in dev mode with hot reload, so edits show up in its window without a restart.',
  ]
    .filter(Boolean)
    .join('');
}

/** The file keeps an earlier hand-off's selection and error where this one has none. */
function membersSent({ selection, uiError }: Stored): string {
  // With both present this reads "`ui_selection`, including its `dom_snippet`, and `ui_error`";
  // with one, only that member is named.
  const members = [selection && '`ui_selection`, including its `dom_snippet`', uiError && '`ui_error`'];
  return members.filter(Boolean).join(', and ');
}
