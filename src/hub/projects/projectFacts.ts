import { say } from '../../shared/language';
import type { WorkbenchPersona } from '../../shared/persona';
import { isHostExecutionTarget, resolveProjectPersona } from '../../shared/projects/projectTarget';
import type { EnrichedProject } from '../../shared/projects/records';

export const isDesktopProject = isHostExecutionTarget;

/** "c" shows C projects and no C++ ones. */
export const LANGUAGE_FILTERS = ['all', 'rust', 'go', 'c', 'cpp'] as const;
export type LanguageFilter = (typeof LANGUAGE_FILTERS)[number];

export function projectsOf(
  all: readonly EnrichedProject[],
  persona: WorkbenchPersona | undefined,
): readonly EnrichedProject[] {
  return persona ? all.filter((project) => resolveProjectPersona(project) === persona) : all;
}

export function filterProjects(
  projects: readonly EnrichedProject[],
  language: LanguageFilter,
  search: string,
): readonly EnrichedProject[] {
  const wanted = search.trim().toLowerCase();
  return projects.filter(
    ({ lang, name, description = '', peripherals = [], path }) =>
      (language === 'all' || lang === language) &&
      [name, description, ...peripherals, path].some((text) => text.toLowerCase().includes(wanted)),
  );
}

/** What a project is, where it lies and what it is made for, in one line. */
export function projectSubline({
  project_type,
  path,
  builtin,
  target_profile = '',
}: EnrichedProject): string {
  const place = builtin ? say('built in') : shortPath(path);
  return [projectTypeName(project_type), place, shortProfile(target_profile)].filter(Boolean).join(' · ');
}

export function projectTypeName(type: string | undefined): string {
  switch (type) {
    case 'desktop-app':
      return say('Desktop application');
    case 'backend-service':
      return say('Service');
    case 'bsp-driver-dts':
      return say('BSP / driver');
    default:
      return say('ARM application');
  }
}

/** The home folder is written as people say it; of a long path the last parts count. */
function shortPath(path: string): string {
  const short = path.replace(/^(\/home\/[^/]+|\/Users\/[^/]+|\/root|[A-Z]:\\Users\\[^\\]+)(?=[/\\]|$)/, '~');
  const names = short.split(/[/\\]/);
  return names.length > 4 ? `…/${names.slice(-2).join('/')}` : short;
}

/** "phytec.phyboard-am64x-alpha.linux" without its maker and system. */
const shortProfile = (id: string) => id.split('.').slice(1, -1).join('.') || id;
