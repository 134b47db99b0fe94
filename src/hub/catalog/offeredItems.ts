import type { Catalog, CatalogRow } from '../../shared/answers/projects';
import type { WorkbenchPersona } from '../../shared/persona';

type Offered = Pick<Catalog, 'hardware_profiles' | 'documentation_library' | 'skills_and_tools'>;

/** What the server's catalog has for a window: boards, and what is only for them, are no business of a desktop window. */
export function offeredItems(catalog: Offered, persona: WorkbenchPersona | undefined): Offered {
  const { hardware_profiles, documentation_library, skills_and_tools } = catalog;
  if (persona !== 'kest-desktop') return { hardware_profiles, documentation_library, skills_and_tools };
  return {
    hardware_profiles: [],
    documentation_library: documentation_library.filter((row) => !isForBoards(row)),
    skills_and_tools: skills_and_tools.filter((row) => !isForBoards(row)),
  };
}

const isForBoards = ({ id = '', board_id, platform }: CatalogRow) =>
  Boolean(board_id) || platform === 'arm' || BOARD_TOOLS.includes(id);

/** The rows that come with the application name no board. */
const BOARD_TOOLS = ['skill.phyboard-am64x', 'tool.ipc-board-info'];
