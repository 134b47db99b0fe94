import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';
import STARTER_AGENTS_MD from './agentsMd/board.md?raw';
import DESKTOP_STARTER_AGENTS_MD from './agentsMd/desktop.md?raw';

export { DESKTOP_STARTER_AGENTS_MD, STARTER_AGENTS_MD };

/** The general rules for coding agents: those of the document library, else those for the project's side. */
export async function readAgentsTemplate(desktop: boolean): Promise<string> {
  const file = join(backendState.ROOT, 'docs/library/common/agents-md.md');
  if (isFile(file)) return readFile(file, 'utf8');
  return desktop ? DESKTOP_STARTER_AGENTS_MD : STARTER_AGENTS_MD;
}
