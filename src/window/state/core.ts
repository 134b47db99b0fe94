import type { CodingArea } from '../../shared/contract/codingArea';
import { EVENT_NAMES, MESSAGE_NAMES, REQUEST_NAMES } from '../../shared/contract/members';

const unavailable = (name: string) => async () => {
  throw new Error(`${name} is not available here`);
};

/** The core with every member: where the page runs without some of them, their requests fail and nothing is told. */
export function completeCore(offered: Partial<CodingArea>): CodingArea {
  const missing = {
    ...Object.fromEntries(REQUEST_NAMES.map((name) => [name, unavailable(name)])),
    ...Object.fromEntries(MESSAGE_NAMES.map((name) => [name, () => {}])),
    ...Object.fromEntries(EVENT_NAMES.map((name) => [name, () => () => {}])),
  };
  return { ...missing, ...offered } as CodingArea;
}
