/*
 * Checks dashboard requests from a window before they reach the terminals' dashboard, and opens
 * the links and files it points to. Malformed input is not thrown back as an error but answered
 * with the failure value of that request. Requests about an agent carry the persona of the asking
 * window along. Artifacts are first resolved to a location by the dashboard, then opened as a web
 * page or in the external editor.
 */
import { t } from '../../../shared/language';
import { settingAt } from '../../../shared/settings/keyPaths';
import { openFileInEditor } from '../../app/fileOpener';
import type { RequestHandlers } from '../../app/requests';
import type { Desktop } from '../../desktop/types';
import type { SessionStore } from '../../settings/sessionStore';
import { getDashboardProjectLinks, openDashboardGitHubLink } from '../../terminals/dashboard/githubLinks';
import type { PtyManager } from '../../terminals/ptyManager';

export interface DashboardServices {
  terminals: Pick<PtyManager, 'dashboard'>;
  store: Pick<SessionStore, 'getSettings'>;
  desktop: Pick<Desktop, 'openExternal'>;
}

export function dashboardRequests({ terminals, store, desktop }: DashboardServices) {
  const { dashboard } = terminals;
  // Both project links and pull artifacts go through this one function, so the same link handling
  // applies to them.
  const openLink = (url: string) => openDashboardGitHubLink(url, (page) => desktop.openExternal(page));
  return {
    getAgentDashboard: ({ persona }) => dashboard.getAgentDashboard(persona),
    summarizeDashboardAgent: async ({ persona }, request) => {
      // The order matters: with no request at all isText fails first, and request.scope is never
      // read.
      const isValid = isText(request?.sessionId) && ['reply', 'task'].includes(request.scope);
      // An invalid request gives an empty object, which has neither a summary nor an error.
      return isValid ? dashboard.summarizeDashboard(request, persona) : {};
    },
    sendDashboardReply: async ({ persona }, request) =>
      isText(request?.sessionId)
        ? dashboard.sendDashboardReply(request, persona)
        : { ok: false, outcome: 'rejected' },
    respondDashboardPermission: ({ persona }, request) => {
      // The empty object lets a missing request be taken apart; its fields are then undefined and
      // fail the check below.
      const { sessionId, generation, question, screenSignature, decision } = request ?? {};
      const isValid =
        [sessionId, generation, question, screenSignature].every(isText) &&
        ['approve', 'deny'].includes(decision);
      // The four texts and the decision must all hold. Otherwise the answer is stale, so nothing
      // is approved or denied on incomplete input.
      return isValid ? dashboard.respondDashboardPermission(request, persona) : { ok: false, stale: true };
    },
    // Takes separate arguments, not one object. The kind is limited to the two values that the
    // last line can tell apart.
    openDashboardArtifact: async ({ persona }, sessionId, snapshotId, kind, value) => {
      const isValid = [sessionId, snapshotId, value].every(isText) && ['file', 'pull'].includes(kind);
      const artifact = { kind, value };
      // Becomes false for invalid input without asking the dashboard. Otherwise it is the location
      // found for this persona, and an empty or missing one ends in { ok: false } too.
      const location =
        isValid && (await dashboard.dashboardArtifactLocation(sessionId, snapshotId, artifact, persona));
      if (!location) return { ok: false };
      // What is opened is the resolved location, not the value that the window sent.
      return kind === 'pull' ? openLink(location) : openInEditor(location, store);
    },
    getHandoffReports: ({ persona }, references) => dashboard.getHandoffReports(references, persona),
    // An undefined result is turned into null, so the answer for no links is explicit.
    getDashboardProjectLinks: async (_caller, projectPath) =>
      (await getDashboardProjectLinks(projectPath)) ?? null,
    openDashboardProjectLink: (_caller, url) => openLink(url),
    suggestProjectMilestone: async (_caller, context) =>
      (await dashboard.suggestProjectMilestone(context)) ?? null,
  } satisfies RequestHandlers;
}

const isText = (value: unknown): value is string => typeof value === 'string';

async function openInEditor(
  path: string,
  store: DashboardServices['store'],
): Promise<{ ok: boolean; error?: string }> {
  // Looked up at each opening, so a changed setting needs no restart.
  const editor = settingAt(store.getSettings(), 'workbench', 'external_editor');
  // A value of blanks alone counts as no editor, the same as a missing one or one that is not
  // text.
  if (!isText(editor) || !editor.trim()) return { ok: false, error: t('dashboard.editorRequired') };
  const result = await openFileInEditor(path, editor);
  // Builds a new answer with just ok and error; anything else in the result stays here.
  return result.ok ? { ok: true } : { ok: false, error: result.error };
}
