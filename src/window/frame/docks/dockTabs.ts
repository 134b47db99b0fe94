/*
 * Decides from the type, language and surface of a project or target whether its window can be
 * inspected, by which means, and which dock tabs are offered. `hasDesktopGuiInspect` gates the
 * other two: a subject it turns down has the kind 'none' and, in a desktop window, no `preview`
 * tab.
 */
import type { WorkbenchPersona } from '../../../shared/persona';
import {
  DESKTOP_GUI_STACKS,
  type ExecutionFacts,
  isHostExecutionTarget,
} from '../../../shared/projects/projectTarget';
import type { StackConfig } from '../../../shared/projects/records';
import type { DockTab } from '../../../shared/workspace';
import { CANONICAL_DOCK_TABS } from '../../state/cells';

/** How the inspector of a desktop window looks at a program. */
export type DesktopInspectKind = 'none' | 'electron-cdp' | 'web-preview' | 'native-window';

/** A project or one of its targets. */
export type DockSubject = ExecutionFacts & { stack_config?: StackConfig };

export function hasDesktopGuiInspect(subject: DockSubject | undefined): boolean {
  if (!subject || !isHostExecutionTarget(subject)) return false;
  if (word(subject.project_type) === 'backend-service') return false;
  const surface = word(subject.stack_config?.surface);
  // A stated surface outweighs the language: 'rust-egui' with 'cli' is turned down, while 'zig'
  // with 'desktop-ui' passes.
  if (surface === 'cli' || surface === 'service') return false;
  return surface === 'desktop-ui' || DESKTOP_GUI_STACKS.has(word(subject.lang));
}

export function getDesktopInspectKind(subject: DockSubject | undefined): DesktopInspectKind {
  if (!hasDesktopGuiInspect(subject)) return 'none';
  const lang = word(subject?.lang);
  if (lang === 'ts-react-electron') return 'electron-cdp';
  return lang === 'ts-react-web' ? 'web-preview' : 'native-window';
}

/** The dock tabs that a window offers for a project or target. */
export function getAllowedDockTabs(
  subject: DockSubject | undefined,
  persona?: WorkbenchPersona,
): readonly DockTab[] {
  // The persona decides when it is given; only without one does the subject's own execution target
  // count.
  const isHostProject = persona ? persona === 'kest-desktop' : isHostExecutionTarget(subject);
  if (!isHostProject) return CANONICAL_DOCK_TABS;
  return hasDesktopGuiInspect(subject) ? ['deploy', 'debug', 'preview'] : ['deploy', 'debug'];
}

/**
 * Turns a missing or non-string value into '' and evens out case and outer blanks, so ' CLI '
 * equals 'cli'.
 */
const word = (value: unknown) => (typeof value === 'string' ? value.trim().toLowerCase() : '');
