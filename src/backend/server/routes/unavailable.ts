import { uiMessage } from '../../../shared/language/authoredText';
import { json } from '../answers';
import type { RouteTable } from '../router';

const MISSING_PARTS: [message: string, routes: (keyof RouteTable)[]][] = [
  [
    'ui.558acf5bdb78',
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
      'POST /api/apps/control',
    ],
  ],
  ['ui.009b7f308259', ['GET /api/doc-library', 'GET /api/doc-library/*', 'POST /api/doc-library/*']],
  ['ui.9b50033125b4', ['GET /api/apps/desktop-inspector/*', 'POST /api/apps/desktop-inspector/*']],
  ['ui.d61ada897301', ['GET /api/apps/gui-preview', 'GET /api/apps/gui-preview-asset/*']],
  ['ui.75988ca01f65', ['GET /api/host/*', 'POST /api/host/*', 'GET /api/targets/*', 'POST /api/targets/*']],
  ['ui.5c69a0a6138e', ['POST /api/apps/deploy']],
  ['ui.de7ace55b25e', ['POST /api/apps/diagnose']],
];

/** What this version cannot do yet says so. */
export const unavailableRoutes: RouteTable = Object.fromEntries(
  MISSING_PARTS.flatMap(([message, routes]) =>
    routes.map((route) => [
      route,
      () => json({ ok: false, error_code: 'not_available', error: uiMessage(message) }),
    ]),
  ),
);
