import { type DocLibraryManifest, PRODUCT_CATALOG, type Targeting } from '../store/manifest';

/** Who asks. What is empty is not known. */
export interface Scope {
  persona: string;
  projectType: string;
  board: string;
  stacks: string[];
  modules: string[];
}

const BOARD_PROJECT_TYPES = ['arm-embedded-app', 'bsp-driver-dts'];

/**
 * The documents of one project, from the general to the particular. Those for a board, a stack or a module are there
 * only when the project has it; without a project that leaves the general ones.
 */
export function forProject(documents: DocLibraryManifest[], scope: Scope): DocLibraryManifest[] {
  const { projectType, stacks, modules } = scope;
  const board = isHost(scope.board) || scope.persona === 'kest-desktop' ? '' : scope.board;
  const runsOnHost = projectType !== '' && board === '' && !BOARD_PROJECT_TYPES.includes(projectType);
  const persona = runsOnHost ? 'kest-desktop' : scope.persona;
  const applies = ({ targeting, catalog }: DocLibraryManifest) =>
    catalog !== PRODUCT_CATALOG &&
    isForPersona(targeting, persona) &&
    (projectType === '' || admits(targeting.project_types, [projectType])) &&
    (admits(targeting.boards, [board]) || (persona === 'kest-desktop' && targeting.boards.some(isHost))) &&
    admits(targeting.stacks, stacks) &&
    admits(targeting.modules, modules);
  return documents.filter(applies).sort((a, b) => particularity(a) - particularity(b));
}

/** For browsing: only what is known of the scope leaves anything out. */
export function notRuledOut(documents: DocLibraryManifest[], scope: Scope): DocLibraryManifest[] {
  const allows = (listed: string[], known: string[]) => !known.some(Boolean) || admits(listed, known);
  return documents.filter(
    ({ targeting }) =>
      isForPersona(targeting, scope.persona) &&
      allows(targeting.project_types, [scope.projectType]) &&
      allows(targeting.boards, [scope.board]) &&
      allows(targeting.stacks, scope.stacks) &&
      allows(targeting.modules, scope.modules),
  );
}

export function isForBoards({ personas, boards, project_types: types }: Targeting): boolean {
  return (
    personas.join() === 'kest-arm' ||
    (boards.length > 0 && !boards.some(isHost)) ||
    (types.length > 0 && types.every((type) => BOARD_PROJECT_TYPES.includes(type)))
  );
}

function isForPersona(targeting: Targeting, persona: string): boolean {
  if (persona === '') return true;
  return admits(targeting.personas, [persona]) && !(persona === 'kest-desktop' && isForBoards(targeting));
}

const admits = (listed: string[], has: string[]) =>
  listed.length === 0 || listed.some((name) => has.includes(name));

const isHost = (profile: string) => profile.startsWith('desktop.');

function particularity({ targeting }: DocLibraryManifest): number {
  const { project_types, stacks, boards, modules } = targeting;
  return [project_types.length === 1, stacks.length > 0, boards.length > 0, modules.length > 0].lastIndexOf(
    true,
  );
}
