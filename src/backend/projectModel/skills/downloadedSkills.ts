import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { textOf } from '../manifest/targetRecord';
import { copyOver } from './copyOver';
import { BOARD_SKILL, SKILLS_FOLDER, skillFile, skillName } from './skillNames';

/** Copies the skills that were downloaded for the project's boards. Answers the paths of their instructions. */
export async function installDownloadedSkills(
  { folder, target_profile, targets }: HarnessProject,
  usesDownloadedBoardSkill: boolean,
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<string[]> {
  const profiles = new Set([target_profile, ...targets.map((target) => textOf(target.target_profile))]);
  const installed: string[] = [];
  for (const skill of catalogs.downloadedSkills()) {
    const board = skill.board_id?.trim();
    const name = skillName(skill);
    if (!board || !profiles.has(board) || !catalogs.isSafeCatalogId(name)) continue;
    if (name === BOARD_SKILL && !usesDownloadedBoardSkill) continue;
    const path = `${SKILLS_FOLDER}/${name}`;
    const destination = resolveContainedPath(folder, path);
    if (!destination || !isDir(skill.local_dir)) continue;

    await copySkillDirRecursive(skill.local_dir, destination);
    if (isFile(join(destination, 'SKILL.md'))) installed.push(skillFile(name));
    report.add(path, 'synced');
  }
  return installed;
}

/** Copies a skill without links and without the record of its download. Files that only the copy has stay. */
async function copySkillDirRecursive(source: string, destination: string, path = ''): Promise<void> {
  for (const entry of await readdir(join(source, path), { withFileTypes: true })) {
    const child = join(path, entry.name);
    const place = resolveContainedPath(destination, child);
    if (entry.name === 'skill-meta.json' || !place) continue;
    if (entry.isDirectory()) await copySkillDirRecursive(source, destination, child);
    else if (entry.isFile()) await copyOver(join(source, child), place);
  }
}
