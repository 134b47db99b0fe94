/*
 * Decides what happens to the reference board's skill in a project and copies the application's
 * own edition of it. The answer of usesDownloadedBoardSkill has to be known first, because
 * installBoardSkill leaves the folder alone when a download will fill it. Each file goes through
 * the SkillFiles object that the caller shares between the installing steps. The entry made in the
 * report is also what installSkills goes by when it lists the skill.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { Catalogs } from '../../catalog/catalogs';
import { _compare_doc_versions } from '../../catalog/documents/versions';
import { BOARD_SKILL_DIR, backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { PROFILE_SNAPSHOT_FILE } from './profileSnapshot';
import type { SkillFiles } from './skillFiles';
import { BOARD_SKILL, BOARD_SKILL_FOLDER, skillName } from './skillNames';

/** The skill of the reference board, when the project needs it; for other projects notes about what is left there. */
export async function installBoardSkill(
  project: HarnessProject,
  usesDownload: boolean,
  files: SkillFiles,
  report: InjectionReport,
): Promise<void> {
  const { folder, isSelfBootstrap, boardProfile, target_profile } = project;
  // The order of the branches matters: a self-bootstrap project passes the first two whatever its
  // board or its choice about skills, and reaches the copying.
  if (!boardProfile && !isSelfBootstrap) {
    noteLeftovers(project, report);
  } else if (!isSelfBootstrap && project.skipSkill) {
    for (const path of [BOARD_SKILL_FOLDER, PROFILE_SNAPSHOT_FILE]) {
      report.note(path, 'skipped (user opted out of skill injection)');
    }
  } else if (!usesDownload && (isSelfBootstrap || usesReferenceBoard(boardProfile, target_profile))) {
    // A project whose board is not the reference board matches no branch, and gets neither a copy
    // nor a note.
    const destination = resolveContainedPath(folder, BOARD_SKILL_FOLDER);
    if (!destination) return;
    const source = join(backendState.ROOT, BOARD_SKILL_DIR);
    // In a self-bootstrap project the destination can be the source folder itself, which must not
    // be copied onto itself. The entry in the report is made all the same.
    if (destination !== resolveRealPath(source)) await copyBoardSkill(source, files);
    report.add(BOARD_SKILL_FOLDER, 'synced');
  }
}

/**
 * The two can differ, since a target's board goes before the project's own profile. Either one is
 * enough.
 */
export function usesReferenceBoard(boardProfile: string | undefined, ownProfile: string): boolean {
  return [boardProfile, ownProfile].includes(REFERENCE_BOARD_PROFILE);
}

/** A downloaded board skill takes the place of the application's own when it is complete and not older. */
export function usesDownloadedBoardSkill(project: HarnessProject, catalogs: Catalogs): boolean {
  if (project.isSelfBootstrap || project.isOwnSourceTree || project.skipSkill) return false;
  const builtin = catalogs.builtin.skills_and_tools.find(({ id }) => id === `skill.${BOARD_SKILL}`);
  // A download with an equal version wins. One without any version counts as "0", and so does a
  // missing version of the application's own skill.
  return catalogs
    .downloadedSkills()
    .some(
      (skill) =>
        skillName(skill) === BOARD_SKILL &&
        skill.board_id === REFERENCE_BOARD_PROFILE &&
        isFile(join(skill.local_dir, 'scripts/board_tool.mjs')) &&
        _compare_doc_versions(
          skill.version || skill.installed_version || '0',
          builtin?.latest_version || '0',
        ) >= 0,
    );
}

/**
 * Leaves the files untouched and just reports them.
 */
function noteLeftovers({ folder, isOwnSourceTree }: HarnessProject, report: InjectionReport): void {
  if (isDir(join(folder, BOARD_SKILL_FOLDER))) {
    const source = 'preserved (Kest repository skill source)';
    const unused = 'left in place (board skill not used by desktop projects)';
    report.note(BOARD_SKILL_FOLDER, isOwnSourceTree ? source : unused);
  }
  if (isFile(join(folder, PROFILE_SNAPSHOT_FILE))) {
    report.note(PROFILE_SNAPSHOT_FILE, 'left in place (not used by desktop projects)');
  }
}

async function copyBoardSkill(source: string, files: SkillFiles): Promise<void> {
  const { ROOT, SKILL_SCRIPT_DIR } = backendState;
  const resources = join(source, 'resources');
  // The resources folder may be missing. Folders inside it are not copied.
  const entries = isDir(resources) ? await readdir(resources, { withFileTypes: true }) : [];
  // The two scripts come from the shared script folder, not from the skill's source. The style
  // guide is last, so it replaces a resource of the same name.
  const contents = [
    [join(source, 'SKILL.md'), 'SKILL.md'],
    ...['board_tool.mjs', 'board_tool.py'].map((name) => [join(SKILL_SCRIPT_DIR, name), `scripts/${name}`]),
    ...entries
      .filter((entry) => entry.isFile())
      .map(({ name }) => [join(resources, name), `resources/${name}`]),
    [join(ROOT, 'docs/design/ui-style-guide.md'), 'resources/ui-style-guide.md'],
  ];
  // A source that does not exist is passed over: safeCopyIntoSkill answers false, and the answer
  // is not used here.
  for (const [file = '', path = ''] of contents) {
    await files.safeCopyIntoSkill(file, `${BOARD_SKILL_FOLDER}/${path}`);
  }
}
