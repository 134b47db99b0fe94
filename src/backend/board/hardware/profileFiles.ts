import { join } from 'node:path';
import { BOARD_SKILL_DIR, backendState } from '../../context';
import { TARGET_PROFILE_SHARE } from '../link/boardPaths';

/** The board's profile and its pictures, under the resources root of the moment. */
export function hostProfileFiles() {
  const resources = join(backendState.ROOT, BOARD_SKILL_DIR, 'resources');
  const photos = join(backendState.ROOT, 'docs/assets/phyboard-am64x');
  return {
    profile: join(resources, 'ipc-profile.json'),
    board_top_png: join(photos, 'pb-07225_quickstart_bootup.png'),
    dip_switch_png: join(photos, 'pb-07225_boot-sd.png'),
    x27_header_svg: join(resources, 'headers/x27.svg'),
  };
}

/** Where the pictures are on the board. */
export const BOARD_PICTURES = {
  board_top_png: `${TARGET_PROFILE_SHARE}/board-top.png`,
  dip_switch_png: `${TARGET_PROFILE_SHARE}/dip-switch.png`,
  x27_header_svg: `${TARGET_PROFILE_SHARE}/headers/x27.svg`,
};
