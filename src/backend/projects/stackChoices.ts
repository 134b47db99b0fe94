import { join } from 'node:path';
import { isJsonObject } from '../../shared/jsonValues';
import type { HardwareProfileEntry } from '../catalog/records';
import { BOARD_SKILL_DIR, backendState } from '../context';
import { readJsonRecord } from '../paths/jsonRecords';
import { catalog, type StackCatalog } from '../projectModel/stacks/stackCatalog';

/** The stacks that a hardware profile offers, given the toolchains of the reference board's skill. */
export function profile_stack_catalog(profile: HardwareProfileEntry): StackCatalog {
  const facts = join(backendState.ROOT, BOARD_SKILL_DIR, 'resources', 'ipc-profile.json');
  const capabilities = readJsonRecord(facts)?.capabilities;
  return catalog(profile, (isJsonObject(capabilities) && capabilities.toolchains) || []);
}
