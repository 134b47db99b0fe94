import { type AbsentPart, notAvailable } from '../../absentParts';
import { json } from '../answers';
import type { RouteTable } from '../router';

const ABSENT: [part: AbsentPart, routes: (keyof RouteTable)[]][] = [
  [
    'boardLink',
    [
      'GET /api/setup/status',
      'GET /api/setup/boot-status',
      'GET /api/setup/board-profile',
      'GET /api/board/twin',
      'GET /api/board/inventory',
      'POST /api/setup/identify',
      'POST /api/setup/toolchain',
      'POST /api/setup/test-lang',
      'POST /api/setup/board-profile',
      'POST /api/setup/boot-backup',
      'POST /api/setup/boot-deploy',
      'POST /api/board/actuate',
      'POST /api/apps/run-report',
    ],
  ],
  ['documentLibrary', ['GET /api/doc-library', 'GET /api/doc-library/*', 'POST /api/doc-library/*']],
  ['inspector', ['GET /api/apps/desktop-inspector/*', 'POST /api/apps/desktop-inspector/*']],
  ['preview', ['GET /api/apps/gui-preview', 'GET /api/apps/gui-preview-asset/*']],
  ['hostPrograms', ['GET /api/host/*', 'POST /api/host/*', 'GET /api/targets/*', 'POST /api/targets/*']],
  ['deploy', ['POST /api/apps/deploy']],
  ['diagnosis', ['POST /api/apps/diagnose']],
];

/** What this version cannot do yet says so. */
export const unavailableRoutes: RouteTable = Object.fromEntries(
  ABSENT.flatMap(([part, routes]) => routes.map((route) => [route, () => json(notAvailable(part))])),
);
