import type { WorkbenchPersona } from '../../shared/persona';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type { BackendClient } from '../state/projects/backendClient';

/** What only the window knows of a failure. The backend adds it to the file that agents read. */
export type DebugContextRequest = {
  project_dir: string;
  target_id?: string;
  /** Recent plain text of the shells. */
  terminal_tail?: string;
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
}

/** Hands the window's part over. Without a usable answer nothing is known but where the file belongs. */
export async function collectDebugContext(
  backend: BackendClient,
  persona: WorkbenchPersona,
  request: DebugContextRequest,
): Promise<DebugContextFindings> {
  const route = persona === 'kest-desktop' ? '/api/host/debug-context' : '/api/apps/debug-context';
  const answer = await backend.post(route, request).catch(() => undefined);
  const known = isPlainObject(answer) ? answer : {};
  const context = isPlainObject(known.context) ? known.context : {};
  return {
    path: textOf(known.rel_path) || expectedPath(request.target_id),
    hasCapturedError: known.has_captured_error === true,
    isStale: context.stale_since_edit === true,
    screenshotPath: textOf(context.screenshot_path),
  };
}

function expectedPath(targetId: string | undefined): string {
  return `.agents/runtime/${targetId ? `targets/${targetId}/` : ''}debug-context.json`;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
