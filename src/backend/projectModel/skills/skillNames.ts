import type { DownloadedSkillRecord } from '../../catalog/downloads/downloadedSkills';

export const SKILLS_FOLDER = '.agents/skills';
export const BOARD_SKILL = 'phyboard-am64x';
export const BOARD_SKILL_FOLDER = `${SKILLS_FOLDER}/${BOARD_SKILL}`;

/** The file with a skill's instructions, inside a project. */
export const skillFile = (name: string) => `${SKILLS_FOLDER}/${name}/SKILL.md`;

/** The name of a downloaded skill's folder: catalogs put a word before it. */
export function skillName({ skill_name, id }: Pick<DownloadedSkillRecord, 'skill_name' | 'id'>): string {
  return (skill_name || id || '').replace(/^skill\./, '').trim();
}
