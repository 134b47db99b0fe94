import type { HubPageView } from '../../shared/hubMessages';
import { normalizeWorkbenchPersona, type WorkbenchPersona } from '../../shared/persona';

/** What the window that shows this page in a frame says in the page's address. A page of its own has none of it. */
export interface PageParameters {
  /** Without one the page shows the projects of both. */
  persona: WorkbenchPersona | undefined;
  view: HubPageView;
  /** The project whose settings open at once. */
  settingsProjectId: string | undefined;
}

export function readPageParameters(search: string): PageParameters {
  const query = new URLSearchParams(search);
  const persona = query.get('persona');
  return {
    persona: persona ? normalizeWorkbenchPersona(persona) : undefined,
    view: query.get('view') === 'setup' ? 'setup' : 'projects',
    settingsProjectId: query.get('settings') || undefined,
  };
}
