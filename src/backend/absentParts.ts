import { uiMessage } from '../shared/language/authoredText';
import { type BoardProbes, NO_USB } from './projects/boardSummary';
import type { BoardDeploy } from './projects/neighbours';

/** The parts that later versions bring, with what their absence is told by. */
const ABSENT_PARTS = {
  boardLink: 'ui.558acf5bdb78',
  documentLibrary: 'ui.009b7f308259',
  inspector: 'ui.9b50033125b4',
  preview: 'ui.d61ada897301',
  hostPrograms: 'ui.75988ca01f65',
  deploy: 'ui.5c69a0a6138e',
  diagnosis: 'ui.de7ace55b25e',
};

export type AbsentPart = keyof typeof ABSENT_PARTS;

/** The answer to everything that is asked of such a part. */
export function notAvailable(part: AbsentPart) {
  return { ok: false as const, error_code: 'not_available', error: uiMessage(ABSENT_PARTS[part]) };
}

/** Until the board link is there, no board is found. */
export const absentBoard: BoardProbes & BoardDeploy = {
  deploy: async () => notAvailable('boardLink'),
  discover: async () => ({ connected: false, ssh_target: null, error: notAvailable('boardLink').error }),
  probeUsb: async () => NO_USB,
};
