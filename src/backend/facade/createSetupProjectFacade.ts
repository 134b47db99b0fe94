import type { IncomingMessage, ServerResponse } from 'node:http';
import { withLanguageMetadata } from '../../shared/language/authoredText';
import type { ConnectedBoardSummary, SummarizeBoard } from '../../shared/projects/board';
import type { StudioProject } from '../../shared/projects/records';
import { LABELS } from '../../shared/projects/stackLabels';
import type { JsonObject } from '../../shared/settings/records';
import { _render_versioned_doc_markdown } from '../catalog/documents/renderDocument';
import { readDownloadedDocRawMarkdown } from '../catalog/downloads/downloadedDocuments';
import type { DocCatalogEntry } from '../catalog/records';
import { backendState, setRepoRoot } from '../context';
import { resolveTargetExecution } from '../host/executionScope';
import type { HarnessProject } from '../projectModel/injection/harnessProject';
import type { ScaffoldOptions } from '../projectModel/injection/options';
import { _inject_versioned_doc_library } from '../projectModel/skills/copyDocuments';
import { buildSpec } from '../projectModel/stacks/buildSpec';
import { copyMissing, scaffold } from '../projectModel/stacks/scaffold';
import { catalog } from '../projectModel/stacks/stackCatalog';
import { module_selection_error, validate } from '../projectModel/stacks/validate';
import type { ProjectOperation } from '../projects/projectOperations';
import { changeStudioState } from '../projects/projectStore';
import { profile_stack_catalog } from '../projects/stackChoices';
import type { StudioState } from '../projects/studioState';
import {
  createStudioHttpServer,
  handleStudioHttpRequest,
  startStudioBackendServer,
  writeAnswer,
} from '../server/httpServer';
import { Router } from '../server/router';
import { readPageMarkup } from '../server/routes/hubPage';
import { shutdownRoutes } from '../server/routes/shutdown';
import { backendRoutes, createServices } from '../services';
import * as boardTool from './boardTool';
import * as plainOperations from './plainOperations';
import { injectOptions, inspectionArguments } from './scriptArguments';
import { scriptDesktop } from './scriptDesktop';
import { scriptHost } from './scriptHost';

/** Everything that scripts can do with the backend without starting it, in one object. */
export function createSetupProjectFacade() {
  const services = createServices();
  const { catalogs, model, payload } = services;
  const operation =
    (name: ProjectOperation) =>
    async (body: JsonObject = {}) =>
      withLanguageMetadata(await services.operations.run(name, body));

  let endBackend: (() => void) | undefined;
  const routes = [...backendRoutes(services), shutdownRoutes(services.programs, () => endBackend?.())];
  const router = new Router(routes);

  return {
    ...plainOperations,
    ...scriptDesktop(services),
    ...scriptHost(services),

    get_merged_documentation_catalog: catalogs.documents,
    _render_versioned_doc_markdown: (document: DocCatalogEntry) =>
      _render_versioned_doc_markdown(document, catalogs.library),
    readDownloadedDocRawMarkdown: (id: string) => readDownloadedDocRawMarkdown(id, catalogs.library),
    _inject_versioned_doc_library: (project: HarnessProject) =>
      _inject_versioned_doc_library(project, catalogs.library),
    inspect_existing_project: (folder: string, ...values: Parameters<typeof inspectionArguments>) =>
      model.inspect(folder, inspectionArguments(...values)),
    inject_into_project: (folder: string, ...options: Parameters<typeof injectOptions>) =>
      model.inject(folder, injectOptions(...options)),
    scaffold_project_target: (folder: string, target: JsonObject = {}, options: ScaffoldOptions = {}) =>
      model.scaffoldTarget(folder, target, options),
    resolveTargetExecution: (folder: string, targetId = '') =>
      resolveTargetExecution(folder, targetId, model.inspect),

    save_studio_state: (state: StudioState) =>
      changeStudioState((stored) => {
        Object.assign(stored, state);
      }),
    get_enriched_projects_payload: async (board?: ConnectedBoardSummary) =>
      withLanguageMetadata(await payload.get_enriched_projects_payload(board)),
    get_live_connection_payload: async () =>
      withLanguageMetadata(await payload.get_live_connection_payload()),
    _offline_board_summary: () => payload.offlineBoard(),
    _board_summary_for_entry: (project: StudioProject) => payload._board_summary_for_entry(project),
    _evaluate_board_compatibility: (project: StudioProject, board: ConnectedBoardSummary) =>
      payload.compatibility(project, board),
    profile_stack_catalog,

    add_studio_project: operation('add_studio_project'),
    rename_studio_project: operation('rename_studio_project'),
    delete_studio_project: operation('delete_studio_project'),
    sync_studio_project_skill: operation('sync_studio_project_skill'),
    change_studio_project_lang: operation('change_studio_project_lang'),
    scaffold_studio_project_target: operation('scaffold_studio_project_target'),
    rescan_studio_project_targets: operation('rescan_studio_project_targets'),
    update_studio_settings: operation('update_studio_settings'),
    build_and_deploy_studio_project: operation('build_and_deploy_studio_project'),
    sync_studio_remote_catalog: operation('sync_studio_remote_catalog'),
    download_catalog_item: operation('download_catalog_item'),
    download_catalog_item_async: operation('download_catalog_item_async'),

    startStudioBackendServer: (port?: number, host?: string) =>
      startStudioBackendServer(routes, { port, host }),
    createStudioHttpServer: () => createStudioHttpServer(router),
    handleStudioHttpRequest: (request: IncomingMessage, response: ServerResponse) =>
      handleStudioHttpRequest(router, request, response),
    writeJsonResponse: (request: IncomingMessage, response: ServerResponse, json: unknown, status = 200) =>
      writeAnswer(request, response, { json, status }),
    writeFileResponse: (request: IncomingMessage, response: ServerResponse, file: string, type: string) =>
      writeAnswer(request, response, { file, type }),
    /** What an accepted request to end the backend runs. */
    registerBackendShutdownHandler: (handler?: () => void) => {
      endBackend = handler;
    },

    board_tool: boardTool,
    project_stacks: {
      LABELS,
      catalog,
      validate,
      buildSpec,
      scaffold,
      copyMissing,
      module_selection_error: (modules: unknown, profileId: string) =>
        module_selection_error(modules, profileId, catalogs),
    },
    get SETUP_HTML() {
      return readPageMarkup();
    },

    get ROOT() {
      return backendState.ROOT;
    },
    set ROOT(path) {
      setRepoRoot(String(path));
    },
    get STUDIO_STATE_FILE() {
      return backendState.STUDIO_STATE_FILE;
    },
    set STUDIO_STATE_FILE(path) {
      backendState.STUDIO_STATE_FILE = String(path);
    },
    get DEFAULT_PROJECTS_DIR() {
      return backendState.DEFAULT_PROJECTS_DIR;
    },
    set DEFAULT_PROJECTS_DIR(path) {
      backendState.DEFAULT_PROJECTS_DIR = String(path);
    },
    get DOWNLOADS_DIR() {
      return backendState.DOWNLOADS_DIR;
    },
    set DOWNLOADS_DIR(path) {
      backendState.DOWNLOADS_DIR = String(path);
    },
    get DEBUG_MAX_APP_LOG_BYTES() {
      return backendState.DEBUG_MAX_APP_LOG_BYTES;
    },
    set DEBUG_MAX_APP_LOG_BYTES(bytes) {
      backendState.DEBUG_MAX_APP_LOG_BYTES = Number(bytes);
    },
    get _get_connected_board_summary(): SummarizeBoard {
      return backendState.getConnectedBoardSummaryOverride ?? payload._get_connected_board_summary;
    },
    set _get_connected_board_summary(summarize) {
      const isOwn = summarize === payload._get_connected_board_summary;
      backendState.getConnectedBoardSummaryOverride = isOwn ? undefined : summarize;
    },
  };
}
