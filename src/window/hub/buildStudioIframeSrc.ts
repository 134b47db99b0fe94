import type { WorkbenchPersona } from '../../shared/persona';
import type { WorkbenchView } from '../state/cells';

export interface HubPlace {
  backendUrl: string;
  persona: WorkbenchPersona;
  view: WorkbenchView;
  /** The project whose settings the page opens when it loads. */
  settingsProjectId?: string | null;
}

/**
 * The address of the hub page. Only the board set-up has one of its own, so that the other views can come and go
 * without loading the page again.
 */
export function buildStudioIframeSrc({ backendUrl, persona, view, settingsProjectId }: HubPlace): string {
  const query = new URLSearchParams({
    embed: '1',
    v: '2',
    persona,
    view: view === 'board-doctor' && persona === 'kest-arm' ? 'setup' : 'projects',
    keybindingParentOrigin: globalThis.origin,
  });
  if (settingsProjectId && view === 'projects-hub') query.set('settings', settingsProjectId);
  return `${backendUrl}/?${query}`;
}
