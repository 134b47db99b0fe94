import { trimmed } from '../../shared/jsonValues';
import type { WorkbenchPersona } from '../../shared/persona';
import type { PickedElement } from '../docks/handoff/drafts';
import { debugContextPath } from '../docks/handoff/promptText';
import type { BackendClient } from '../state/projects/backendClient';

/** What only the window knows of a failure. The backend adds it to the file that agents read. */
export type DebugContextRequest = {
  project_dir: string;
  target_id?: string;
  /** Recent plain text of the shells. */
  terminal_tail?: string;
  ui_selection?: PickedElement | null;
  ui_error?: string;
  /** A PNG. */
  screenshot_b64?: string;
};

/** What is known of the failure now. */
export interface DebugContextFindings {
  /** The file, relative to the project. */
  path: string;
  hasCapturedError: boolean;
  /** Sources were edited since the failure was captured. */
  isStale: boolean;
  /** The stored picture of the program's screen. */
  screenshotPath: string;
  /** Why the window's part was not stored. The file may then hold an older failure. */
  error?: string;
}

/** Hands the window's part over. Without a usable answer nothing is known but where the file belongs. */
export async function collectDebugContext(
  backend: BackendClient,
  persona: WorkbenchPersona,
  request: DebugContextRequest,
): Promise<DebugContextFindings> {
  const route = persona === 'kest-desktop' ? 'POST /api/host/debug-context' : 'POST /api/apps/debug-context';
  const answer = await backend.ask(route, request);
  const path = debugContextPath(request.target_id);
  if (!answer.ok)
    return { path, hasCapturedError: false, isStale: false, screenshotPath: '', error: answer.error };
  return {
    path: answer.rel_path || path,
    hasCapturedError: answer.has_captured_error,
    isStale: answer.context?.stale_since_edit === true,
    screenshotPath: trimmed(answer.context?.screenshot_path),
  };
}
