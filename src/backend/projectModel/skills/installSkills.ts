/*
 * Runs the steps that install skills, and gathers the paths for the manifest. The choice between
 * the downloaded and the built-in board skill is made once, up front, and given to both steps that
 * depend on it.
 */
import type { Catalogs } from '../../catalog/catalogs';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { installBoardSkill, usesDownloadedBoardSkill } from './boardSkill';
import { installDownloadedSkills } from './downloadedSkills';
import { writeProfileSnapshot } from './profileSnapshot';
import { installProjectSkills } from './projectSkills';
import { SkillFiles } from './skillFiles';
import { BOARD_SKILL, BOARD_SKILL_FOLDER, skillFile } from './skillNames';

export interface InstalledSkills {
  /** The files with the skills' instructions, in the order in which agents read them. */
  paths: string[];
  hasProfileSnapshot: boolean;
}

/** Gives a project the skills for its boards, its kinds of programs and its feature modules. */
export async function installSkills(
  project: HarnessProject,
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<InstalledSkills> {
  const usesDownload = usesDownloadedBoardSkill(project, catalogs);
  // Reads the old manifest when created, so this has to happen before a new one is stored. Sharing
  // it puts all files archived in this run under one stamp.
  const files = new SkillFiles(project.folder);
  await installBoardSkill(project, usesDownload, files, report);
  // Comes after the board skill, which a self-bootstrap project still receives and about which the
  // others may need notes.
  if (project.isSelfBootstrap || project.isOwnSourceTree || project.skipSkill) {
    return { paths: [], hasProfileSnapshot: false };
  }
  const hasProfileSnapshot = await writeProfileSnapshot(project, catalogs, report);
  const hasBoardSkill = report.injected_files.includes(BOARD_SKILL_FOLDER);
  const paths = [
    ...(hasBoardSkill ? [skillFile(BOARD_SKILL)] : []),
    ...(await installProjectSkills(project, files, report)),
    ...(await installDownloadedSkills(project, usesDownload, catalogs, files, report)),
  ];
  // A download can have the name of a skill installed before it. It is then listed once, at the
  // earlier position.
  return { paths: [...new Set(paths)], hasProfileSnapshot };
}
