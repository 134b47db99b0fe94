import { createStore } from 'jotai';
import type { CodingArea } from '../../shared/contract/codingArea';
import type { WorkbenchPersona } from '../../shared/persona';
import type { EnrichedProject } from '../../shared/projects/records';
import type { WorkspaceSession } from '../../shared/workspace';
import type { WindowContext } from './context';

/** A window without a screen: what it asks of the core is recorded, answers are given beforehand. */
export function testWindow(
  options: {
    persona?: WorkbenchPersona;
    core?: Partial<Record<keyof CodingArea, (...args: never[]) => unknown>>;
    backend?: Record<string, unknown>;
  } = {},
) {
  const calls: [name: string, ...args: unknown[]][] = [];
  // No method needs declaring here: whatever name is read from the core becomes a function that
  // records its call.
  const core = new Proxy({} as CodingArea, {
    get:
      (_, name: string) =>
      (...args: unknown[]) => {
        // Recorded before the answer runs, so a call whose answer throws still counts.
        calls.push([name, ...args]);
        const answer = options.core?.[name as keyof CodingArea] as
          | ((...given: unknown[]) => unknown)
          | undefined;
        // The answer runs inside the promise, so one that throws becomes a rejection, as from a
        // failing core. A missing or undefined answer becomes null; false and 0 stay.
        return new Promise((resolve) => resolve(answer?.(...args) ?? null));
      },
  });
  const window: WindowContext = {
    persona: options.persona ?? 'kest-arm',
    store: createStore(),
    core,
    backend: {
      // An answer stands under its path; a function there makes it from the request's values.
      ask: async (route, values) => {
        calls.push([route, values]);
        // The method is cut off: 'POST /api/x' finds the answer under '/api/x', while the call is
        // recorded under the full route.
        const answer = Object(options.backend)[route.replace(/^\w+ /, '')];
        const given = typeof answer === 'function' ? await answer(values) : answer;
        return given ?? { ok: false, error: 'No answer', unanswered: true };
      },
      get: async (path, query) => {
        calls.push([`GET ${path}`, query]);
        // Given as it stands: unlike in `ask`, a function is not called.
        return options.backend?.[path];
      },
      post: async (path) => options.backend?.[path],
    },
    widgets: {
      serializeAllTermWraps: () => ({}),
      applyTerminalSettingsToAllTermWraps: () => {},
      focus: () => {},
      clear: () => {},
      getRecentPlainTextTail: () => '',
      disposePersistentTermSession: () => {},
      prunePersistentTermSessions: () => {},
      size: () => undefined,
      resetModes: () => {},
      showFailure: () => {},
    },
    hub: {
      reloadProjects: () => calls.push(['hub.reload']),
      handleOpenProjectHub: (dialog) => calls.push(['hub.open', dialog]),
    },
  };
  // The name is cut off: `killPty('a')` gives [['a']] for 'killPty'.
  const called = (name: string) => calls.filter((call) => call[0] === name).map((call) => call.slice(1));
  return { window, called };
}

export const project = (id: string, facts: Partial<EnrichedProject> = {}): EnrichedProject => ({
  id,
  name: id,
  path: `/work/${id}`,
  project_type: 'arm-embedded-app',
  exists: true,
  available_stacks: [],
  skill_ready: true,
  skill_update_available: false,
  agents_md_ready: true,
  doc_manifest: null,
  artifact: { ready: false },
  targets: [],
  deployment_settings: {},
  protected: false,
  compatibility: { status: 'offline', badge_text: '', detail: '' },
  run_report: null,
  ...facts,
});

export const session = (
  id: string,
  projectId: string,
  facts: Partial<WorkspaceSession> = {},
): WorkspaceSession => ({
  id,
  title: id,
  projectId,
  agentType: 'shell',
  cwd: `/work/${projectId}`,
  createdAt: 0,
  ...facts,
});
