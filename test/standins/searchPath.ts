import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));
/** What the person who runs the tests may have installed and signed in. */
const OWNERS_TOOLS = ['claude', 'codex', 'pi', 'agy', 'gh'];

/**
 * A PATH on which only the agents are found that a test brings itself. A folder that holds one of the owner's gives way
 * to links to all else in it.
 */
export function pathWithoutAgents(path = ''): string {
  const isOwners = (folder: string) =>
    !folder.startsWith(ROOT) && OWNERS_TOOLS.some((tool) => existsSync(join(folder, tool)));
  return path
    .split(delimiter)
    .map((folder) => (isOwners(folder) ? linksToOthers(folder) : folder))
    .join(delimiter);
}

function linksToOthers(folder: string): string {
  const links = join(ROOT, 'node_modules/.cache/test-path', createHash('sha1').update(folder).digest('hex'));
  mkdirSync(links, { recursive: true });
  const known = new Set([...readdirSync(links), ...OWNERS_TOOLS]);
  for (const name of readdirSync(folder)) {
    if (!known.has(name)) symlinkSync(join(folder, name), join(links, name));
  }
  return links;
}
