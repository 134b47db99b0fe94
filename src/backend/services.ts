import { absentBoard, absentCatalogs, absentModel, absentPrograms, absentRules } from './absentParts';
import { BoardWatch } from './projects/boardSummary';
import { ProjectsPayload } from './projects/projectsPayload';
import type { RouteTable } from './server/routes';
import { identityRoutes } from './server/routes/identity';
import { projectRoutes } from './server/routes/projects';
import type { RunningPrograms } from './server/routes/shutdown';
import { unavailableRoutes } from './server/routes/unavailable';

export interface BackendServices {
  payload: ProjectsPayload;
  programs: RunningPrograms;
}

/** The one place where the backend's parts are built and handed to each other. */
export function createServices(): BackendServices {
  const payload = new ProjectsPayload(absentCatalogs, absentModel, absentRules, new BoardWatch(absentBoard));
  return { payload, programs: absentPrograms };
}

/** All routes, one table a family. */
export function backendRoutes({ payload }: BackendServices): RouteTable[] {
  return [identityRoutes, projectRoutes(payload), unavailableRoutes];
}
