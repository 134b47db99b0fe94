import { type AbsentPart, notAvailable } from '../../absentParts';
import type { RouteTable } from '../router';

interface Absence {
  part: AbsentPart;
  /** Whoever wants a page, a picture or a written report looks at the status and not at what comes with it. */
  status?: number;
  routes: (keyof RouteTable)[];
}

const ABSENT: Absence[] = [
  {
    part: 'inspector',
    routes: [
      'GET /api/apps/desktop-inspector/state',
      'POST /api/apps/desktop-inspector/launch',
      'POST /api/apps/desktop-inspector/stop',
      'POST /api/apps/desktop-inspector/command',
      'POST /api/apps/desktop-inspector/screenshot',
    ],
  },
  { part: 'inspector', status: 409, routes: ['GET /api/apps/desktop-inspector/screenshot'] },
];

/** What this version cannot do yet says so. */
export const unavailableRoutes: RouteTable = Object.fromEntries(
  ABSENT.flatMap(({ part, status, routes }) =>
    routes.map((route) => [route, () => ({ json: notAvailable(part), status })]),
  ),
);
