/*
 * Makes three route tables: deploying and diagnosing, the preview of a project's interface, and
 * the desktop inspector. The deploy routes hand the body on as it is, while the others let scopeOf
 * find the project folder and target first. The preview routes work together: opening the preview
 * in a browser redirects to an address that carries a token, and the asset route serves the files
 * under that token. Project content from either preview route goes out with the sandbox headers.
 */
import type { DeployAnswer, DiagnosisAnswer } from '../../../shared/answers/desktop';
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import type { DesktopInspector } from '../../desktop/inspector/desktopInspector';
import { resolveTargetExecution } from '../../host/executionScope';
import type { ProjectModel } from '../../projectModel/projectModel';
import { html, json, redirect } from '../answers';
import { parseStrictLoopbackHostHeader } from '../gate';
import type { RouteRequest, RouteTable } from '../router';

interface Entries {
  deploy(request: JsonObject): Promise<DeployAnswer>;
  diagnose(request: JsonObject): Promise<DiagnosisAnswer>;
}

/** One way in for all projects, whether they run on this computer or on the board. */
export function deployRoutes({ deploy, diagnose }: Entries) {
  return {
    'POST /api/apps/deploy': async ({ body }) => json(await deploy(body)),
    'POST /api/apps/diagnose': async ({ body }) => json(await diagnose(body)),
  } satisfies RouteTable;
}

/**
 * Whatever a browser makes of a project's file gets an origin of its own, from which the backend lets it load its
 * files and nothing else.
 */
const SANDBOXED = {
  'Content-Security-Policy': 'sandbox allow-scripts allow-forms',
  'X-Content-Type-Options': 'nosniff',
};

export function previewRoutes(model: ProjectModel) {
  return {
    'GET /api/apps/gui-preview-meta': async (request) => {
      // Loaded at the first request that needs it, so the backend starts without the preview
      // modules; later imports get the same module again.
      const { resolve_gui_preview_metadata } = await import('../../desktop/preview/metadata');
      // Without parameters the core asks which resources root is served. A manifest there must not change the answer.
      const folder = request.search === '' ? backendState.ROOT : (await scopeOf(request, model)).workDir;
      return json(await resolve_gui_preview_metadata(folder));
    },
    'GET /api/apps/gui-preview': async (request) => {
      const { resolve_gui_preview_metadata } = await import('../../desktop/preview/metadata');
      const { previewAddress } = await import('../../desktop/preview/assets');
      const { renderPreview } = await import('../../desktop/preview/page');
      const { workDir } = await scopeOf(request, model);
      const metadata = await resolve_gui_preview_metadata(workDir);
      // False or empty when the project has no usable preview. No redirect happens then, and
      // renderPreview supplies the page and its status.
      const token = metadata.ok && metadata.asset_token;
      if (token && isOpened(request)) {
        // The port is the one the browser itself used, taken from its Host header. A header
        // without a port means 80, the default of HTTP.
        const port = parseStrictLoopbackHostHeader(request.headers.host)?.port ?? 80;
        return redirect(previewAddress(token, port));
      }
      const { status, page } = await renderPreview(metadata, request.query('scenario'));
      return html(page, status, SANDBOXED);
    },
    'GET /api/apps/gui-preview-asset/*': async (request) => {
      const { serve_gui_preview_asset } = await import('../../desktop/preview/assets');
      // The first segment is the token and the others are the file: "t1/img/a%20b.png" gives "t1"
      // and "img/a%20b.png". The path is handed on still encoded.
      const [token = '', ...path] = request.rest.split('/');
      const { status, type, body } = await serve_gui_preview_asset(token, path.join('/'), isOpened(request));
      // SANDBOXED comes last, so no header before it can weaken it. Its nosniff makes the browser
      // keep to the type given here.
      return { status, body, headers: { 'Content-Type': type, 'Cache-Control': 'no-store', ...SANDBOXED } };
    },
  } satisfies RouteTable;
}

/** A browser says so when it asks for a page to show; other programs say nothing. */
function isOpened({ headers }: RouteRequest): boolean {
  // A missing header becomes the text "undefined", which is not in the list, so such a request
  // counts as not opened.
  return ['document', 'iframe', 'frame'].includes(String(headers['sec-fetch-dest']));
}

export function inspectorRoutes(inspector: DesktopInspector, model: ProjectModel) {
  const scope = (request: RouteRequest) => scopeOf(request, model);
  return {
    'GET /api/apps/desktop-inspector/state': async (request) =>
      json(await inspector.state(await scope(request))),
    'POST /api/apps/desktop-inspector/launch': async (request) =>
      json(await inspector.launch(await scope(request))),
    'POST /api/apps/desktop-inspector/stop': async (request) =>
      json(await inspector.stop(await scope(request))),
    'POST /api/apps/desktop-inspector/command': async (request) =>
      json(await inspector.command(await scope(request), request.body)),
    'GET /api/apps/desktop-inspector/screenshot': async (request) => {
      const png = await inspector.screenshot(await scope(request));
      const headers = { 'Content-Type': 'image/png', 'Cache-Control': 'no-store' };
      // The inspector returns either the image or a record with `error`. Here the image goes out
      // as bare bytes and a failure as JSON with 409; the POST route below wraps the image in JSON
      // as base64.
      return 'error' in png ? { json: png, status: 409 } : { body: png, headers };
    },
    'POST /api/apps/desktop-inspector/screenshot': async (request) => {
      const png = await inspector.screenshot(await scope(request));
      return json('error' in png ? png : { ok: true, data_b64: png.toString('base64') });
    },
  } satisfies RouteTable;
}

/** The target that a request names in its body or its query. */
function scopeOf({ body, query }: RouteRequest, { inspect }: ProjectModel) {
  // The query counts only where the body has no such member or null. An empty text in the body
  // therefore wins over the query, and for `project_dir` that means the backend's root.
  const given = (name: string) => trimmed(body[name] ?? query(name));
  return resolveTargetExecution(given('project_dir') || backendState.ROOT, given('target_id'), inspect);
}
