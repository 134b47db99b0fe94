/*
 * Works out which quick actions a window offers and what each button shows. A project's facts and
 * the persona are reduced to one project type, and that type, or null for no narrowing by type,
 * filters the list after the persona has ruled out what does not suit its window. Label and
 * description share one lookup that prefers an action's own text to a translated key. The
 * functions keep no state; their results depend on the arguments and the language tables.
 */
import { languages, t } from '../../../shared/language';
import type { WorkbenchPersona } from '../../../shared/persona';
import { type ExecutionFacts, isHostExecutionTarget } from '../../../shared/projects/projectTarget';
import type { ProjectType } from '../../../shared/projects/records';
import type { QuickAction } from '../../../shared/settings/records';

const SERVICE_STACKS = new Set(['ts-node-api', 'python-api', 'rust-api', 'go-api']);
const DRIVER_STACKS = new Set(['dts-overlay', 'kernel-module']);

/** The type by which quick actions are offered. */
export function inferProjectTypeHelper(
  project: ExecutionFacts | undefined,
  persona: WorkbenchPersona,
): ProjectType | string {
  // With no project open the persona alone decides.
  if (!project) return persona === 'kest-desktop' ? 'desktop-app' : 'arm-embedded-app';
  // A type written in the project wins over what its language suggests and is passed on unchecked,
  // hence the plain string in the return type.
  if (typeof project.project_type === 'string' && project.project_type) return project.project_type;
  const lang = String(project.lang ?? '').toLowerCase();
  // The stacks are tested before the execution target, so 'go-api' gives 'backend-service' even
  // for a project that runs on the host.
  if (SERVICE_STACKS.has(lang)) return 'backend-service';
  if (DRIVER_STACKS.has(lang)) return 'bsp-driver-dts';
  return isHostExecutionTarget(project) ? 'desktop-app' : 'arm-embedded-app';
}

/** The actions that a window offers, in the order of their file. `projectType` null shows those of every type. */
export function offeredQuickActions(
  actions: readonly QuickAction[],
  persona: WorkbenchPersona,
  projectType: string | null,
): QuickAction[] {
  const isDesktop = persona === 'kest-desktop';
  return actions.filter((action) => {
    const scopes = action.projectTypes ?? ['all'];
    const isForAll = scopes.includes('all');
    // ['arm-embedded-app'] is for embedded windows only, while ['arm-embedded-app', 'desktop-app']
    // is neither embedded-only nor desktop-only and passes in both. An empty list counts as both,
    // as `every` holds for no elements, and so is hidden everywhere.
    const isEmbeddedOnly =
      !isForAll && !scopes.includes('desktop-app') && !scopes.includes('backend-service');
    const isDesktopOnly = !isForAll && scopes.every((scope) => scope === 'desktop-app');
    // This comes before the test of the type, so a null `projectType` still hides what belongs to
    // the other persona.
    if (isDesktop ? isEmbeddedOnly || action.actionType === 'workbench_doctor' : isDesktopOnly) return false;
    return projectType === null || isForAll || scopes.includes(projectType);
  });
}

/**
 * The group leaves out the variation selector and the spaces, which are matched only so that they
 * are cut off with the pictograph.
 */
const PICTOGRAPH = /^(\p{Extended_Pictographic})\uFE0F?\s*/u;

/** The text of a button; a pictograph at its head is shown as an icon instead. */
export function quickActionLabel(action: QuickAction): string {
  const label = quickActionText(action.label, action.labelKey) ?? (action.id || 'Action');
  // A label that is nothing but a pictograph would become empty, so it is then kept whole.
  return label.replace(PICTOGRAPH, '') || label;
}

export function quickActionDescription(action: QuickAction): string {
  return quickActionText(action.description, action.descriptionKey) ?? '';
}

/** The pictograph at the head of an action's label. */
export function quickActionPictograph(action: QuickAction): string | undefined {
  return PICTOGRAPH.exec(action.label ?? '')?.[1];
}

function quickActionText(text: string | undefined, key: string | undefined): string | undefined {
  if (typeof text === 'string') return text;
  // A key that the baseline language lacks gives undefined, which lets the callers use their own
  // fallback.
  return key !== undefined && Object.hasOwn(languages.baseline.messages, key) ? t(key) : undefined;
}
