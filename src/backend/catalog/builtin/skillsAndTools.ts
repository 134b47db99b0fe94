import { uiText } from '../../../shared/language/authoredText';
import type { SkillToolEntry } from '../records';

/** The version of the harness and of the board's skill that this application brings into projects. */
export const CURRENT_SKILL_VERSION = '1.2.0';

/** The first row is the skill of the reference board: its latest version is the one that projects are compared with. */
export const SKILLS_AND_TOOLS: readonly SkillToolEntry[] = [
  {
    id: 'skill.phyboard-am64x',
    kind: 'AI Hardware Skill & Board Tool',
    name: 'phyboard-am64x Skill + board_tool.py (Anti-Brick & Doctor)',
    installed_version: CURRENT_SKILL_VERSION,
    latest_version: CURRENT_SKILL_VERSION,
    description: uiText(
      'Provides USB/Ethernet doctor, multi-language cross-compile check, and 5-layer anti-brick bootloader/kernel deployer.',
    ),
  },
  {
    id: 'tool.zig-aarch64-cc',
    kind: 'Cross-Compile Toolchain',
    name: 'Zig Drop-in C/C++ Cross-Compiler (aarch64-linux-musl / gnu.2.30)',
    installed_version: '0.13.0',
    latest_version: '0.13.0',
    description: uiText(
      'Zero-SDK hermetic C/C++ cross-compiler targeting static musl, Arago 2021.09 glibc 2.30, and Windows 11 PE32+.',
    ),
  },
  {
    id: 'tool.ipc-board-info',
    kind: 'On-Target Self-Describing Agent',
    name: 'ipc-board-info + /etc/ipc-profile.json Generator',
    installed_version: '1.0.0',
    latest_version: '1.0.0',
    description: uiText(
      'Reads onboard I2C ID EEPROMs (2-0050 / 3-0051), JTAGID, and active peripherals on first connection.',
    ),
  },
];
