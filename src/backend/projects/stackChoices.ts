import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { BOARD_SKILL_DIR, backendState } from '../context';
import { rememberPerFile } from '../paths/fileMemory';
import type { HardwareProfile, ProjectModel, StackCatalog } from './neighbours';

/** The stacks that a hardware profile offers, given the toolchains of the reference board's skill. */
export function profile_stack_catalog(
  profile: HardwareProfile,
  model: Pick<ProjectModel, 'stackCatalog'>,
): StackCatalog {
  const facts = join(backendState.ROOT, BOARD_SKILL_DIR, 'resources', 'ipc-profile.json');
  return model.stackCatalog(profile, toolchainsOf(facts) ?? []);
}

const toolchainsOf = rememberPerFile((path): unknown => {
  try {
    const profile: unknown = JSON.parse(readFileSync(path, 'utf8'));
    const capabilities = isPlainObject(profile) ? profile.capabilities : undefined;
    return isPlainObject(capabilities) ? capabilities.toolchains : undefined;
  } catch {
    return undefined;
  }
});
