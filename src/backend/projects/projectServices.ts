import type { Turns } from '../../shared/turns';
import type { Catalogs } from '../catalog/catalogs';
import type { ProjectModel } from '../projectModel/projectModel';
import type { ProjectsPayload } from './projectsPayload';

/** What the operations on projects work with. */
export interface ProjectServices {
  catalogs: Catalogs;
  model: ProjectModel;
  payload: ProjectsPayload;
  /** Work that changes a project's folder, such as a build, waits for the folder's turn. */
  folders: Turns;
}
