import type { JsonObject } from '../../../shared/settings/records';
import type { Catalogs } from '../../projects/neighbours';
import type { DocManifest } from '../skills/docManifest';
import type { HarnessProject } from './harnessProject';

/** A skill that was downloaded for a board. */
export interface DownloadedSkill {
  id?: string;
  skill_name?: string;
  board_id?: string;
  version?: string;
  installed_version?: string;
  local_dir: string;
}

/** What the agent harness takes from the catalogs and the document library, beside what projects read there. */
export interface HarnessCatalogs extends Catalogs {
  /** What coding agents should know about a board; nothing when no profile is known. */
  profileSnapshot(profileId: string): JsonObject | undefined;
  /** In the order in which the folder of downloads lists them. */
  downloadedSkills(): readonly DownloadedSkill[];
  isSafeCatalogId(id: string): boolean;
  /** Negative, zero or positive as the first version is lower than, equal to or higher than the second. */
  compareVersions(first: string, second: string): number;
  /** The place of a library document in a project; nothing for a path that is unsafe or passes a link. */
  documentPlace(folder: string, relPath: string): string | undefined;
  /** Copies the documents that apply to a project and its targets into it. */
  copyDocuments(project: HarnessProject): Promise<{ doc_manifest: DocManifest; injected_docs: string[] }>;
}
