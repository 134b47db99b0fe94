import { join } from 'node:path';
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { trimmed } from '../../../shared/jsonValues';
import { BOARD_SKILL_DIR, backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { listFolder } from '../../paths/listFolder';
import { CURRENT_SKILL_VERSION } from '../builtin/skillsAndTools';
import { isSkillRow, type OutsideSkill, wellFormed } from '../outsideRows';

/** The record of its download, beside a skill's own files. */
export const SKILL_META_FILE = 'skill-meta.json';

export type DownloadedSkillRecord = OutsideSkill & { local_dir: string };

/** The skills that were downloaded, with the folders where they are. */
export function readDownloadedSkillsMetaFromDisk(): DownloadedSkillRecord[] {
  const skills = join(backendState.DOWNLOADS_DIR, 'skills');
  return listFolder(skills).flatMap(({ name }) => {
    const local_dir = join(skills, name);
    const record = readJsonRecord(join(local_dir, SKILL_META_FILE));
    return wellFormed(record ? [record] : [], isSkillRow).map((skill) => ({ ...skill, local_dir }));
  });
}

/** Whether a skill, named by its id or its folder, is here, and in which version as far as that is known. */
export function isSkillDownloadedOnDisk(id: string): { installed: boolean; installed_version?: string } {
  const name = id.trim().replace(/^skill\./, '');
  const file = isSafeCatalogId(name)
    ? resolveContainedPath(backendState.DOWNLOADS_DIR, join('skills', name, SKILL_META_FILE))
    : undefined;
  if (file && isFile(file)) {
    const record = readJsonRecord(file);
    if (!record) return { installed: true };
    const installed_version = trimmed(record.version) || trimmed(record.installed_version) || '1.0.0';
    return { installed: true, installed_version };
  }
  const isShipped = name === 'phyboard-am64x' && isFile(join(backendState.ROOT, BOARD_SKILL_DIR, 'SKILL.md'));
  return isShipped ? { installed: true, installed_version: CURRENT_SKILL_VERSION } : { installed: false };
}
