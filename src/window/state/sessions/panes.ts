import type { LayoutMode } from '../../../shared/workspace';

// Which sessions show as panes. All lists hold session ids; "project" is the list of a project's sessions.

const PANES: Record<LayoutMode, number> = { tabs: 1, 'split-2': 2, 'split-3': 3, 'grid-4': 4 };

export const LAYOUT_MODES = Object.keys(PANES) as LayoutMode[];
export const DEFAULT_LAYOUT: LayoutMode = 'split-3';

export const maxPanesForMode = (mode: LayoutMode) => PANES[mode] ?? PANES[DEFAULT_LAYOUT];

/** The panes that can be shown now: of one project, at most the limit, filled up when the stored ones do not fit. */
export function effectivePanes(
  stored: readonly string[],
  project: readonly string[],
  active: string | null,
  limit: number,
): string[] {
  if (project.length === 0) return [];
  if (limit === 1) return [active !== null && project.includes(active) ? active : (project[0] as string)];
  const own = stored.filter((id) => project.includes(id));
  if (own.length > 0 && own.length === stored.length) return own.slice(0, limit);
  return fill(own, project, limit);
}

/** A session was created: it joins the panes, in place of the last one when there is no room. */
export function panesWithNew(
  shown: readonly string[],
  project: readonly string[],
  created: string,
  limit: number,
): string[] {
  if (limit === 1) return [created];
  return add(
    shown.filter((id) => project.includes(id)),
    created,
    limit,
  );
}

/** A session was selected: the panes change only as far as needed to show it. */
export function panesWithSelected(
  shown: readonly string[],
  project: readonly string[],
  selected: string,
  limit: number,
  switchesProject: boolean,
): string[] {
  if (limit === 1 || project.length === 0) return [selected];
  const foreign = shown.length === 0 || shown.some((id) => !project.includes(id));
  if (switchesProject || foreign) {
    const first = project.slice(0, limit);
    return first.includes(selected) ? first : [...project.slice(0, limit - 1), selected];
  }
  return shown.includes(selected) ? [...shown] : add(shown, selected, limit);
}

/** The split button of a session: hides it unless it is the last pane, shows it otherwise. */
export function panesToggled(
  shown: readonly string[],
  project: readonly string[],
  toggled: string,
  limit: number,
): string[] {
  const own = shown.filter((id) => project.includes(id));
  if (own.includes(toggled)) return own.length === 1 ? own : own.filter((id) => id !== toggled);
  return limit === 1 ? [toggled] : add(own, toggled, limit);
}

/** Another layout: the active session leads, then what was shown, then the project's other sessions. */
export function panesForLayout(
  shown: readonly string[],
  project: readonly string[],
  active: string | null,
  limit: number,
): string[] {
  const lead = active !== null && project.includes(active) ? active : project[0];
  if (lead === undefined) return [];
  return fill([lead, ...shown.filter((id) => id !== lead && project.includes(id))], project, limit);
}

/** A project with more terminals than panes gets a wider layout when one of its sessions is selected. */
export function widenedLayout(mode: LayoutMode, sessionsOfProject: number): LayoutMode {
  if (mode === 'tabs') return mode;
  if (sessionsOfProject >= 4) return 'grid-4';
  return sessionsOfProject === 3 && mode === 'split-2' ? 'split-3' : mode;
}

function add(shown: readonly string[], id: string, limit: number): string[] {
  return [...shown.slice(0, limit - 1), id];
}

function fill(first: readonly string[], project: readonly string[], limit: number): string[] {
  return [...new Set([...first, ...project])].slice(0, limit);
}
