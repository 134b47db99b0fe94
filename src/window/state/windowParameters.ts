import { normalizeWorkbenchPersona, type WorkbenchPersona } from '../../shared/persona';

export interface WindowParameters {
  persona: WorkbenchPersona;
  /** The project that the window was opened for; empty when there is none. */
  initialProjectId: string;
}

export function readInitialWindowUrlParams(search = location.search): WindowParameters {
  const query = new URLSearchParams(search);
  return {
    persona: normalizeWorkbenchPersona(query.get('persona')),
    initialProjectId: query.get('projectId')?.trim() ?? '',
  };
}
