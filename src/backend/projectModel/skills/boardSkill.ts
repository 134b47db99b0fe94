import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { Catalogs } from '../../catalog/catalogs';
import { BOARD_SKILL_DIR, backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { copyOver } from './copyOver';
import { PROFILE_SNAPSHOT_FILE } from './profileSnapshot';
import { BOARD_SKILL, BOARD_SKILL_FOLDER, skillName } from './skillNames';

/** The skill of the reference board, when the project needs it; for other projects notes about what is left there. */
export async function installBoardSkill(
  project: HarnessProject,
  usesDownload: boolean,
  report: InjectionReport,
): Promise<void> {
  const { folder, isSelfBootstrap, boardProfile, target_profile } = project;
  if (!boardProfile && !isSelfBootstrap) {
    noteLeftovers(project, report);
  } else if (!isSelfBootstrap && project.skipSkill) {
    for (const path of [BOARD_SKILL_FOLDER, PROFILE_SNAPSHOT_FILE]) {
      report.note(path, 'skipped (user opted out of skill injection)');
    }
  } else if (
    !usesDownload &&
    (isSelfBootstrap || [boardProfile, target_profile].includes(REFERENCE_BOARD_PROFILE))
  ) {
    const destination = resolveContainedPath(folder, BOARD_SKILL_FOLDER);
    if (!destination) return;
    const source = join(backendState.ROOT, BOARD_SKILL_DIR);
    if (destination !== resolveRealPath(source)) await copyBoardSkill(source, destination);
    report.add(BOARD_SKILL_FOLDER, 'synced');
  }
}

/** A downloaded board skill takes the place of the application's own when it is complete and not older. */
export function usesDownloadedBoardSkill(project: HarnessProject, catalogs: Catalogs): boolean {
  if (project.isSelfBootstrap || project.isOwnSourceTree || project.skipSkill) return false;
  const builtin = catalogs.builtin.skills_and_tools.find(({ id }) => id === `skill.${BOARD_SKILL}`);
  return catalogs
    .downloadedSkills()
    .some(
      (skill) =>
        skillName(skill) === BOARD_SKILL &&
        skill.board_id === REFERENCE_BOARD_PROFILE &&
        isFile(join(skill.local_dir, 'scripts/board_tool.mjs')) &&
        catalogs.compareVersions(
          skill.version || skill.installed_version || '0',
          builtin?.latest_version || '0',
        ) >= 0,
    );
}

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

async function copyBoardSkill(source: string, destination: string): Promise<void> {
  const { ROOT, SKILL_SCRIPT_DIR } = backendState;
  const resources = join(source, 'resources');
  const entries = isDir(resources) ? await readdir(resources, { withFileTypes: true }) : [];
  const files = [
    [join(source, 'SKILL.md'), 'SKILL.md'],
    ...['board_tool.mjs', 'board_tool.py'].map((name) => [join(SKILL_SCRIPT_DIR, name), `scripts/${name}`]),
    ...entries
      .filter((entry) => entry.isFile())
      .map(({ name }) => [join(resources, name), `resources/${name}`]),
    [join(ROOT, 'docs/design/ui-style-guide.md'), 'resources/ui-style-guide.md'],
  ];
  for (const [file = '', path = ''] of files) await safeCopyIntoSkill(file, destination, path);
}

/** Copies one file of a skill. One that is missing, or whose place passes a link, is passed over. */
async function safeCopyIntoSkill(source: string, skill: string, path: string): Promise<void> {
  const destination = resolveContainedPath(skill, path);
  if (destination && isFile(source)) await copyOver(source, destination);
}
