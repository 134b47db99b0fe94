import { Turns } from '../shared/turns';
import { notAvailable } from './absentParts';
import { boardLink } from './board/boardLink';
import { full_status, type SetupStatus } from './board/tool/fullStatus';
import type { Catalogs } from './catalog/catalogs';
import { createCatalogs } from './catalog/catalogs';
import { createToolLibrary } from './catalog/library/toolLibrary';
import { createResources } from './catalog/resources';
import type { OneShotServices } from './commandLine/oneShot';
import { debugRuntime } from './host/debugRuntime';
import { detachedPrograms } from './host/detachedProcesses';
import { createProjectModel } from './projectModel/projectModel';
import type { ProjectRules } from './projectModel/rules/projectRules';
import { projectRules } from './projectModel/rules/projectRules';
import { BoardWatch } from './projects/boardSummary';
import { ProjectOperations } from './projects/projectOperations';
import { ProjectsPayload } from './projects/projectsPayload';
import type { RouteTable } from './server/router';
import { appControlRoutes } from './server/routes/appControl';
import { boardRoutes } from './server/routes/board';
import { debugContextRoutes } from './server/routes/debugContext';
import { docLibraryRoutes } from './server/routes/docLibrary';
import { folderRoutes } from './server/routes/folders';
import { hubPageRoutes } from './server/routes/hubPage';
import { identityRoutes } from './server/routes/identity';
import { projectRoutes } from './server/routes/projects';
import type { RunningPrograms } from './server/routes/shutdown';
import { unavailableRoutes } from './server/routes/unavailable';

export interface BackendServices extends OneShotServices {
  catalogs: Catalogs;
  rules: ProjectRules;
  payload: ProjectsPayload;
  programs: OneShotServices['programs'] & RunningPrograms;
  setupStatus(): Promise<SetupStatus>;
}

/** The one place where the backend's parts are built and handed to each other. */
export function createServices(): BackendServices {
  const library = createToolLibrary();
  const catalogs = createCatalogs(library);
  const model = createProjectModel(catalogs);
  const rules = projectRules;
  const payload = new ProjectsPayload(catalogs, model, rules, new BoardWatch(boardLink));
  const operations = new ProjectOperations({
    catalogs,
    model,
    rules,
    payload,
    debug: debugRuntime,
    board: boardLink,
    resources: createResources(library),
    folders: new Turns(),
  });
  return {
    catalogs,
    rules,
    model,
    payload,
    operations,
    debug: debugRuntime,
    programs: {
      deploy: async () => notAvailable('deploy'),
      diagnose: async () => notAvailable('diagnosis'),
      ...detachedPrograms,
    },
    setupStatus: () => full_status(true, true),
  };
}

/** All routes, one table a family. */
export function backendRoutes({ payload, operations, model }: BackendServices): RouteTable[] {
  return [
    hubPageRoutes,
    identityRoutes,
    boardRoutes,
    docLibraryRoutes,
    projectRoutes(payload, operations),
    folderRoutes(model),
    debugContextRoutes(model),
    appControlRoutes,
    unavailableRoutes,
  ];
}
