import type { BackendFailure } from '../projects/records';
import type { JsonObject } from '../settings/records';
import type { DesktopAnswers } from './desktop';
import type { HostAnswers } from './host';
import type { LiveBoardAnswers } from './liveBoard';
import type { Answers } from './projects';

/** What pages may ask, and what they have been promised. */
export type AllAnswers = Answers & HostAnswers & DesktopAnswers & LiveBoardAnswers;

/** Failures come as answers, and some of them still carry what has changed. */
export type Outcome<Answer> = (Answer & { ok: true }) | (Partial<Answer> & Omit<BackendFailure, 'stage'>);

/** The path and options that `fetch` needs for a route such as "GET /api/projects". */
export function requestOf(route: string, values: JsonObject) {
  const [method = '', path = ''] = route.split(' ');
  if (method === 'POST') {
    const headers = { 'Content-Type': 'application/json' };
    return [path, { method, headers, body: JSON.stringify(values) }] as const;
  }
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== '');
  const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return [given.length > 0 ? `${path}?${query}` : path, { cache: 'no-store' }] as const;
}
