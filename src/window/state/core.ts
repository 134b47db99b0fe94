import type { CodingArea } from '../../shared/contract/codingArea';
import { EVENT_NAMES, MESSAGE_NAMES, REQUEST_NAMES } from '../../shared/contract/members';

const missingRequests = new WeakSet<object>();

function unavailable(name: string) {
  const request = () => Promise.reject(new Error(`${name} is not available here`));
  missingRequests.add(request);
  return request;
}

/** The core with every member: where the page runs without some of them, their requests fail and nothing is told. */
export function completeCore(offered: Partial<CodingArea>): CodingArea {
  const missing = {
    ...Object.fromEntries(REQUEST_NAMES.map((name) => [name, unavailable(name)])),
    ...Object.fromEntries(MESSAGE_NAMES.map((name) => [name, () => {}])),
    ...Object.fromEntries(EVENT_NAMES.map((name) => [name, () => () => {}])),
  };
  return { ...missing, ...offered } as CodingArea;
}

/** False for a request that can only fail where this page runs. */
export const isOffered = (request: (...given: never[]) => Promise<unknown>): boolean =>
  !missingRequests.has(request);
