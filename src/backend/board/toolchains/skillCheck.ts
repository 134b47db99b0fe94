/*
 * Looks in the resources root for the skill, its board tool, the target profile, the agents' entry
 * point and the board photos, and is ready only when all are found.
 */
import { join } from 'node:path';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';

const SKILL = '.agents/skills/phyboard-am64x';
const PHOTOS = ['pb-07225_quickstart_bootup.png', 'pb-07225_boot-sd.png'];

/** Whether the resources root holds what coding agents need to know of the board. */
export function check_skill_and_harness() {
  const has = (path: string) => isFile(join(backendState.ROOT, path));
  const skill_path = `${SKILL}/SKILL.md`;
  const tool = `${SKILL}/scripts/board_tool.mjs`;
  // The .mjs tool goes before the .py one. With neither present the .py path is still returned,
  // and board_tool_script is false.
  const helper_script = has(tool) ? tool : `${SKILL}/scripts/board_tool.py`;
  const target_profile = 'docs/targets/phyboard-am64x-alpha.md';
  const items = {
    skill_md: has(skill_path),
    board_tool_script: has(helper_script),
    target_profile_doc: has(target_profile),
    agents_entry_point: has('AGENTS.md'),
    board_visual_assets: PHOTOS.every((photo) => has(`docs/assets/phyboard-am64x/${photo}`)),
  };
  return { ready: Object.values(items).every(Boolean), items, skill_path, helper_script, target_profile };
}
