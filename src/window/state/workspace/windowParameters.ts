import { normalizeWorkbenchPersona, type WorkbenchPersona } from '../../../shared/persona';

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

/** Once the project has been shown, a reload of the page brings back what the user left instead. */
export function forgetInitialProject(): void {
  const address = new URL(location.href);
  address.searchParams.delete('projectId');
  history.replaceState(null, '', address);
}
