import type { CommandResult } from '../../../node/process/commandResult';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { refuse } from '../../refusal';
import { TARGET_REGISTRY_JSON } from '../link/boardPaths';
import { failureText, runOnBoard } from '../link/boardShell';
import { installOnBoard } from '../link/upload';

/** The board's own list of what was put on it. Others write it too, so what is not understood stays as it is. */
export type BoardRegistry = JsonObject & { applications: JsonValue[] };

const EMPTY = { schema_version: '1.0.0', applications: [] };

/** Shell text that prints the list. */
export const READ_REGISTRY = `if [ -e ${TARGET_REGISTRY_JSON} ]; then cat ${TARGET_REGISTRY_JSON}; else echo '${JSON.stringify(EMPTY)}'; fi`;

/** Refuses when the board did not answer: taken for empty, the list would lose its entries at the next write. */
export async function _load_target_registry(host: string): Promise<BoardRegistry> {
  const read = await runOnBoard(host, READ_REGISTRY, { timeout: 6 });
  if (read.rc !== 0) refuse(failureText(read));
  return parseRegistry(read.stdout) ?? { ...EMPTY, applications: [] };
}

/** Nothing for a text that is no registry. */
export function parseRegistry(text: string): BoardRegistry | undefined {
  try {
    const content: JsonValue = JSON.parse(text);
    if (!isJsonObject(content) || !Array.isArray(content.applications)) return undefined;
    return { ...content, applications: content.applications };
  } catch {
    return undefined;
  }
}

export function writeRegistry(host: string, registry: BoardRegistry): Promise<CommandResult> {
  return installOnBoard(host, JSON.stringify(registry, null, 2), TARGET_REGISTRY_JSON);
}

export async function _save_target_registry(host: string, registry: BoardRegistry): Promise<boolean> {
  return (await writeRegistry(host, registry)).rc === 0;
}

export const entriesOf = (registry: BoardRegistry) => registry.applications.filter(isJsonObject);

export function dropEntries(registry: BoardRegistry, goes: (entry: JsonObject) => boolean): void {
  registry.applications = registry.applications.filter((entry) => !isJsonObject(entry) || !goes(entry));
}

/** The application that an entry stands for. Whoever runs it checks its id and its path first. */
export function appOf(entry: JsonObject) {
  return {
    id: trimmed(entry.id),
    binary: trimmed(entry.target_bin_path),
    args: argumentsOf(entry),
    cwd: trimmed(entry.cwd),
  };
}

export const argumentsOf = ({ args }: JsonObject) => (Array.isArray(args) ? args.map(String) : []);
