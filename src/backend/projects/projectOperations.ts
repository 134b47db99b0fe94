import type { JsonObject } from '../../shared/settings/records';
import { answerRefusals } from '../refusal';
import { type BuildServices, buildAndDeployProject } from './build/buildDeploy';
import { download_catalog_item_async } from './downloads/downloadItem';
import { type DownloadServices, syncRemoteCatalog } from './downloads/syncCatalog';
import { addProject } from './operations/addProject';
import { changeProjectStack } from './operations/changeStack';
import { deleteProject } from './operations/deleteProject';
import { rescanProjectTargets, scaffold_project_target } from './operations/projectTargets';
import { renameProject } from './operations/renameProject';
import { syncProjectSkill } from './operations/syncProjects';
import { updateSettings } from './operations/updateSettings';

const OPERATIONS = {
  add: addProject,
  rename: renameProject,
  delete: deleteProject,
  syncSkill: syncProjectSkill,
  changeStack: changeProjectStack,
  scaffoldTarget: scaffold_project_target,
  rescanTargets: rescanProjectTargets,
  updateSettings,
  buildAndDeploy: buildAndDeployProject,
  syncCatalog: syncRemoteCatalog,
  download: download_catalog_item_async,
};

export interface OperationServices extends BuildServices, DownloadServices {}

/** The operations on the user's projects. Each takes a request's record and answers one, also when it refuses. */
export class ProjectOperations {
  constructor(private readonly services: OperationServices) {}

  run(operation: keyof typeof OPERATIONS, body: JsonObject): Promise<object> {
    return answerRefusals<object>(() => OPERATIONS[operation](body, this.services));
  }
}
