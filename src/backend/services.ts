import { Turns } from '../shared/turns';
import { boardLink } from './board/boardLink';
import { full_status, type SetupStatus } from './board/tool/fullStatus';
import type { Catalogs } from './catalog/catalogs';
import { createCatalogs } from './catalog/catalogs';
import { createToolLibrary } from './catalog/library/toolLibrary';
import { createResources } from './catalog/resources';
import type { OneShotServices } from './commandLine/oneShot';
import type { Neighbours } from './desktop/deploy/project';
import { DesktopInspector } from './desktop/inspector/desktopInspector';
import { debugRuntime } from './host/debugRuntime';
import { createHostPrograms, type HostPrograms } from './host/hostPrograms';
import { createProjectModel } from './projectModel/projectModel';
import { BoardWatch } from './projects/boardSummary';
import { ProjectOperations } from './projects/projectOperations';
import { load_studio_state } from './projects/projectStore';
import { ProjectsPayload } from './projects/projectsPayload';
import { _unknown_stack_warning } from './projects/unknownStack';
import type { BrokenPromises } from './server/promises';
import { appControlRoutes } from './server/routes/appControl';
import { boardRoutes } from './server/routes/board';
import { debugContextRoutes } from './server/routes/debugContext';
import { deployRoutes, inspectorRoutes, previewRoutes } from './server/routes/desktop';
import { docLibraryRoutes } from './server/routes/docLibrary';
import { folderRoutes } from './server/routes/folders';
import { hostRoutes, targetRoutes } from './server/routes/host';
import { hubPageRoutes } from './server/routes/hubPage';
import { projectRoutes } from './server/routes/projects';
import type { RunningPrograms } from './server/routes/shutdown';

export interface BackendServices extends OneShotServices {
  catalogs: Catalogs;
  payload: ProjectsPayload;
  host: HostPrograms;
  inspector: DesktopInspector;
  programs: OneShotServices['programs'] & RunningPrograms;
  setupStatus(): Promise<SetupStatus>;
}

/** The one place where the backend's parts are built and handed to each other. */
export function createServices(): BackendServices {
  const library = createToolLibrary();
  const catalogs = createCatalogs(library);
  const model = createProjectModel(catalogs);
  const payload = new ProjectsPayload(catalogs, new BoardWatch(boardLink));
  const inspector: DesktopInspector = new DesktopInspector((scope) => host.runner.stopOwnEntryProcess(scope));
  const host = createHostPrograms({
    projects: async () => (await load_studio_state()).projects,
    inspect: model.inspect,
    inspector,
    findCrash: async (scope, command) => {
      const { findCrashOfCommand } = await import('./desktop/diagnosis/crashOfCommand');
      return findCrashOfCommand(scope, command);
    },
  });
  const makeRoomForBuild = host.runner.makeRoomForBuild.bind(host.runner);
  const operations = new ProjectOperations({
    catalogs,
    model,
    payload,
    host,
    debug: debugRuntime,
    makeRoomForBuild,
    board: boardLink,
    resources: createResources(library),
    folders: new Turns(),
  });
  const entries = () => import('./desktop/deploy/entries');
  const neighbours: Neighbours = {
    inspect: model.inspect,
    unknownStack: _unknown_stack_warning,
    makeRoomForBuild,
  };
  return {
    catalogs,
    model,
    payload,
    operations,
    host,
    inspector,
    debug: debugRuntime,
    programs: {
      deploy: async (request) => (await entries()).deploy_project_unified(request, neighbours),
      diagnose: async (request) => (await entries()).diagnose_project_unified(request, neighbours),
      stop: host.stop,
      resume: host.resume,
    },
    setupStatus: () => full_status(true, true),
  };
}

/** All routes, one table a family. */
export function backendRoutes({ payload, operations, model, host, programs, inspector }: BackendServices) {
  return [
    hubPageRoutes,
    boardRoutes,
    docLibraryRoutes,
    projectRoutes(payload, operations),
    folderRoutes(model),
    debugContextRoutes(model),
    hostRoutes(host.runner, model),
    targetRoutes(host.targets),
    appControlRoutes,
    deployRoutes(programs),
    previewRoutes(model),
    inspectorRoutes(inspector, model),
  ];
}

/** Does not compile while a page may ask what no route answers as promised. */
export type KeptPromises = None<BrokenPromises<ReturnType<typeof backendRoutes>[number]>>;
type None<T extends never> = T;
