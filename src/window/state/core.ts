import type { CodingArea } from '../../shared/contract/codingArea';
import { EVENT_NAMES, MESSAGE_NAMES, REQUEST_NAMES } from '../../shared/contract/members';

const unavailable = () => Promise.reject(new Error('Requires the desktop application.'));

/** The core with every member: where the page runs without some of them, their requests fail and nothing is told. */
export function completeCore(offered: Partial<CodingArea>): CodingArea {
  const missing = {
    ...Object.fromEntries(REQUEST_NAMES.map((name) => [name, unavailable])),
    ...Object.fromEntries(MESSAGE_NAMES.map((name) => [name, () => {}])),
    ...Object.fromEntries(EVENT_NAMES.map((name) => [name, () => () => {}])),
  };
  return { ...missing, ...offered } as CodingArea;
}

/** False for a request that can only fail where this page runs. */
export const isOffered = (request: (...given: never[]) => Promise<unknown>): boolean =>
  request !== unavailable;
