import type { GuideUiScope } from '../../../shared/guide/commands';
import type { VisibleControl } from '../../../shared/hubMessages';

export const MAX_VISIBLE_CONTROLS = 80;

export interface ControlList {
  controls: VisibleControl[];
  scope: string;
  truncated: boolean;
}

export interface ControlSources {
  /** Absent while no modal dialog of the window is open. */
  modal?: () => ControlList;
  workbench(limit: number): ControlList;
  /** Undefined when the page is not shown or does not answer. */
  hub(): Promise<ControlList | undefined>;
}

/** Chooses whose controls a scope means, and shares the room of one answer among them. */
export async function listControls(scope: GuideUiScope, sources: ControlSources): Promise<ControlList> {
  const wantsDialog = scope === 'auto' || scope === 'dialog';
  if (wantsDialog && sources.modal) return sources.modal();
  const hub = scope === 'all' || !sources.modal ? await sources.hub() : undefined;
  const hasHubDialog = hub?.scope.startsWith('iframe:dialog:');
  if (wantsDialog && hub && hasHubDialog) return hub;
  if (scope === 'dialog') return { controls: [], scope: 'dialog:none', truncated: false };
  return scope === 'all'
    ? merge(sources.modal?.(), sources.workbench, hub)
    : merge(undefined, sources.workbench, hasHubDialog ? undefined : hub);
}

function merge(
  modal: ControlList | undefined,
  scanWorkbench: ControlSources['workbench'],
  hub: ControlList | undefined,
): ControlList {
  const lists = modal ? [modal] : [];
  const room = () => MAX_VISIBLE_CONTROLS - lists.flatMap(({ controls }) => controls).length;
  const hubCount = hub?.controls.length ?? 0;
  // A crowded workbench leaves the hub page up to half of the room.
  const budget = room() - Math.min(hubCount, Math.floor(room() / 2));
  if (budget > 0) lists.push(scanWorkbench(budget));
  const left = room();
  if (hub && hubCount > 0 && left > 0) lists.push({ ...hub, controls: hub.controls.slice(0, left) });
  return {
    controls: lists.flatMap(({ controls }) => controls),
    scope: lists.map(({ scope }) => scope).join('+'),
    truncated: hubCount > left || lists.some(({ truncated }) => truncated),
  };
}
