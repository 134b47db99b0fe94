/*
 * Runs the project operations by name from one table. `run` takes a name and a request body, adds
 * the services given to the constructor, and starts the entry within `answerRefusals`, so that a
 * refusal comes back as an answer. The names and the answer types are derived from the table, so
 * an entry added there widens `ProjectOperation` by itself.
 */
import type { JsonObject } from '../../shared/settings/records';
import { answerRefusals, type Failure } from '../refusal';
import { type BuildServices, build_and_deploy_studio_project } from './build/buildDeploy';
import { download_catalog_item, download_catalog_item_async } from './downloads/downloadItem';
import { type DownloadServices, sync_studio_remote_catalog } from './downloads/syncCatalog';
import { add_studio_project } from './operations/addProject';
import { change_studio_project_lang } from './operations/changeStack';
import { type DeleteServices, delete_studio_project, list_deleted_files } from './operations/deleteProject';
import { rescan_studio_project_targets, scaffold_studio_project_target } from './operations/projectTargets';
import { rename_studio_project } from './operations/renameProject';
import { sync_studio_project_skill } from './operations/syncProjects';
import { update_studio_settings } from './operations/updateSettings';

const OPERATIONS = {
  add_studio_project,
  rename_studio_project,
  delete_studio_project,
  list_deleted_files,
  sync_studio_project_skill,
  change_studio_project_lang,
  scaffold_studio_project_target,
  rescan_studio_project_targets,
  update_studio_settings,
  build_and_deploy_studio_project,
  sync_studio_remote_catalog,
  download_catalog_item,
  download_catalog_item_async,
};

export type ProjectOperation = keyof typeof OPERATIONS;

/** What each operation answers when it is not refused. */
type OperationAnswers = { [Name in ProjectOperation]: Awaited<ReturnType<(typeof OPERATIONS)[Name]>> };

/**
 * Retyped by name so that `run` can index it with a generic `Name` and get that operation's own
 * answer type; `OPERATIONS` itself would give a union of functions. The assignment also makes the
 * compiler reject an entry whose parameters do not fit.
 */
const operations: {
  [Name in ProjectOperation]: (
    body: JsonObject,
    services: OperationServices,
  ) => Promise<OperationAnswers[Name]>;
} = OPERATIONS;

export interface OperationServices extends BuildServices, DeleteServices, DownloadServices {}

/** The operations on the user's projects. Each takes a request's record and answers one, also when it refuses. */
export class ProjectOperations {
  constructor(private readonly services: OperationServices) {}

  run<Name extends ProjectOperation>(
    name: Name,
    body: JsonObject,
  ): Promise<OperationAnswers[Name] | Failure> {
    // An error that is no refusal still rejects: the store tests expect that of an unreadable
    // store.
    return answerRefusals(() => operations[name](body, this.services));
  }
}
