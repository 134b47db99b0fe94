/*
 * Copies downloaded skills into a project, chosen by the boards of the project and its targets.
 * downloadedSkillsFor picks the records, and each skill's folder is then walked and copied file by
 * file through the shared SkillFiles, which archives what may be the user's. Whether the
 * downloaded board skill may be used has to be decided beforehand.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import type { Catalogs } from '../../catalog/catalogs';
import type { DownloadedSkillRecord } from '../../catalog/downloads/downloadedSkills';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import type { SkillFiles } from './skillFiles';
import { BOARD_SKILL, SKILLS_FOLDER, skillFile, skillName } from './skillNames';

/** Copies the skills that were downloaded for the project's boards. Answers the paths of their instructions. */
export async function installDownloadedSkills(
  { folder, target_profile, targets }: HarnessProject,
  usesDownloadedBoardSkill: boolean,
  catalogs: Catalogs,
  files: SkillFiles,
  report: InjectionReport,
): Promise<string[]> {
  const installed: string[] = [];
  for (const skill of downloadedSkillsFor(target_profile, targets, catalogs)) {
    const name = skillName(skill);
    // Without this the download would overwrite the application's own board skill, which
    // installBoardSkill has copied by then.
    if (name === BOARD_SKILL && !usesDownloadedBoardSkill) continue;
    const path = `${SKILLS_FOLDER}/${name}`;
    const destination = resolveContainedPath(folder, path);
    if (!destination) continue;

    await copySkillDirRecursive(skill.local_dir, path, files);
    // Looks at the project, not at the download. A skill without SKILL.md is copied and reported,
    // but agents are not pointed to it.
    if (isFile(join(destination, 'SKILL.md'))) installed.push(skillFile(name));
    report.add(path, 'synced');
  }
  return installed;
}

/** The downloads for the boards of a project and of its targets. */
export function downloadedSkillsFor(
  target_profile: string,
  targets: readonly TargetRecord[],
  { downloadedSkills }: Pick<Catalogs, 'downloadedSkills'>,
): DownloadedSkillRecord[] {
  const profiles = new Set([target_profile, ...targets.map((target) => textOf(target.target_profile))]);
  return downloadedSkills().filter((skill) => {
    const board = skill.board_id?.trim();
    // A record with no board or a blank one is dropped first, so it cannot match a target without
    // a profile. The name becomes a folder in the project, which rules out one like "../out".
    return board && profiles.has(board) && isSafeCatalogId(skillName(skill)) && isDir(skill.local_dir);
  });
}

/** Copies a skill without links and without the record of its download. Files that only the copy has stay. */
async function copySkillDirRecursive(source: string, destination: string, files: SkillFiles): Promise<void> {
  for (const entry of await readdir(source, { withFileTypes: true })) {
    // Holds at every depth, as subfolders come through here too.
    if (entry.name === 'skill-meta.json') continue;
    const [from, to] = [join(source, entry.name), `${destination}/${entry.name}`];
    // The entries describe links themselves, not what they point to, so a link is neither folder
    // nor file and is passed over.
    if (entry.isDirectory()) await copySkillDirRecursive(from, to, files);
    else if (entry.isFile()) await files.safeCopyIntoSkill(from, to);
  }
}
