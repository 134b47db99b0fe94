import {
  absentBoard,
  absentCatalogs,
  absentDebug,
  absentModel,
  absentPrograms,
  absentResources,
  absentRules,
} from './absentParts';
import { BoardWatch } from './projects/boardSummary';
import { ProjectOperations } from './projects/projectOperations';
import { ProjectsPayload } from './projects/projectsPayload';
import type { RouteTable } from './server/routes';
import { identityRoutes } from './server/routes/identity';
import { projectRoutes } from './server/routes/projects';
import type { RunningPrograms } from './server/routes/shutdown';
import { unavailableRoutes } from './server/routes/unavailable';
import { Turns } from './turns';

export interface BackendServices {
  payload: ProjectsPayload;
  operations: ProjectOperations;
  programs: RunningPrograms;
}

/** The one place where the backend's parts are built and handed to each other. */
export function createServices(): BackendServices {
  const catalogs = absentCatalogs;
  const model = absentModel;
  const rules = absentRules;
  const payload = new ProjectsPayload(catalogs, model, rules, new BoardWatch(absentBoard));
  const operations = new ProjectOperations({
    catalogs,
    model,
    rules,
    payload,
    debug: absentDebug,
    board: absentBoard,
    resources: absentResources,
    folders: new Turns(),
    boards: new Turns(),
  });
  return { payload, operations, programs: absentPrograms };
}

/** All routes, one table a family. */
export function backendRoutes({ payload, operations }: BackendServices): RouteTable[] {
  return [identityRoutes, projectRoutes(payload, operations), unavailableRoutes];
}
