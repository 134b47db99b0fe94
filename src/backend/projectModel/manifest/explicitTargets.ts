import type { JsonObject } from '../../../shared/settings/records';
import { renameTarget } from './installPaths';
import { normalizeTargetCwd } from './targetCwd';
import { serializeTargetEntry, type WriteContext } from './targetEntry';
import { numberedId } from './targetIds';
import { TARGET_MEMBERS, type TargetEntry, type TargetRecord, textOf } from './targetRecord';

/**
 * The entries for a complete list of targets. What users and agents had written into the former entries, and the
 * new list does not speak of, stays.
 */
export function entriesForTargets(
  targets: readonly TargetRecord[],
  former: readonly JsonObject[],
  context: WriteContext,
): TargetEntry[] {
  const entries = withUniqueIds(targets.map((target) => serializeTargetEntry(target, context)));
  const known = new Set(entries.map(({ id }) => id));
  const left = former.filter((entry) => !known.has(idOf(entry)));
  return entries.map((entry, index) => {
    const old = former.find((candidate) => idOf(candidate) === entry.id) ?? takeRenamed(left, entry);
    return old ? withFormerMembers(entry, targets[index] ?? {}, old) : entry;
  });
}

function withUniqueIds(entries: TargetEntry[]): TargetEntry[] {
  const taken = new Set<string>();
  return entries.map((entry) => {
    const id = taken.has(entry.id) ? numberedId(entry.id, (candidate) => taken.has(candidate)) : entry.id;
    taken.add(id);
    return id === entry.id ? entry : renameTarget(entry, id);
  });
}

/** A target that got another id still has its folder and its build output. */
function takeRenamed(left: JsonObject[], entry: TargetEntry): JsonObject | undefined {
  const index = left.findIndex(
    ({ cwd, host_artifact: artifact }) =>
      normalizeTargetCwd(cwd) === entry.cwd && textOf(artifact) === entry.host_artifact,
  );
  return index < 0 ? undefined : left.splice(index, 1)[0];
}

const DECLARED_MEMBERS: ReadonlySet<string> = new Set(TARGET_MEMBERS);
/** Further members whose present value the new entry already has. */
const WRITTEN_MEMBERS: ReadonlySet<string> = new Set(['args', 'configs', 'safe_state_cmd', 'dev_cmd']);

function withFormerMembers(entry: TargetEntry, target: TargetRecord, former: JsonObject): TargetEntry {
  const result = { ...entry };
  for (const [name, value] of Object.entries(former)) {
    if (DECLARED_MEMBERS.has(name)) continue;
    const now = target[name];
    if (now === undefined) result[name] = value;
    else if (!WRITTEN_MEMBERS.has(name)) result[name] = now;
  }
  return result;
}

const idOf = (entry: JsonObject) => textOf(entry.id).trim();
