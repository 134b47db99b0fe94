import { uiMessage } from '../../../shared/language/authoredText';
import { CURRENT_SKILL_VERSION } from '../../projects/studioState';
import type { SkillToolEntry } from '../records';

/** The first row is the skill of the reference board: its latest version is the one that projects are compared with. */
export const SKILLS_AND_TOOLS: readonly SkillToolEntry[] = [
  {
    id: 'skill.phyboard-am64x',
    kind: 'AI Hardware Skill & Board Tool',
    name: 'phyboard-am64x Skill + board_tool.py (Anti-Brick & Doctor)',
    installed_version: CURRENT_SKILL_VERSION,
    latest_version: CURRENT_SKILL_VERSION,
    description: uiMessage('ui.ed9b26c2ab2e'),
  },
  {
    id: 'tool.zig-aarch64-cc',
    kind: 'Cross-Compile Toolchain',
    name: 'Zig Drop-in C/C++ Cross-Compiler (aarch64-linux-musl / gnu.2.30)',
    installed_version: '0.13.0',
    latest_version: '0.13.0',
    description: uiMessage('ui.c6d84a33035f'),
  },
  {
    id: 'tool.ipc-board-info',
    kind: 'On-Target Self-Describing Agent',
    name: 'ipc-board-info + /etc/ipc-profile.json Generator',
    installed_version: '1.0.0',
    latest_version: '1.0.0',
    description: uiMessage('ui.7df15fbf709e'),
  },
];
