/*
 * Merges built-in, offered and downloaded skills by id, each pass laying its rows over the earlier
 * ones. The computed members come after the spreads, so what a row says of its own installation
 * does not stand unchecked.
 */
import { SKILLS_AND_TOOLS } from '../builtin/skillsAndTools';
import { isSkillDownloadedOnDisk, readDownloadedSkillsMetaFromDisk } from '../downloads/downloadedSkills';
import { isSkillRow, wellFormed } from '../outsideRows';
import type { SkillToolEntry } from '../records';
import { cachedRows } from '../source/catalogCache';

/** All skills and tools, each with whether it is installed and in which version. */
export function get_merged_skills_catalog(): SkillToolEntry[] {
  const skills = new Map<string, SkillToolEntry>();
  // A built-in skill counts as installed without any download if its row names an installed
  // version.
  for (const row of SKILLS_AND_TOOLS) {
    const { installed, installed_version } = isSkillDownloadedOnDisk(row.id);
    skills.set(row.id, {
      ...row,
      installed: installed || Boolean(row.installed_version),
      installed_version: installed_version || row.installed_version,
    });
  }
  for (const row of wellFormed(cachedRows('skills_and_tools'), isSkillRow)) {
    const known = skills.get(row.id);
    const { installed, installed_version } = isSkillDownloadedOnDisk(row.id);
    // An offered `installed_version` is overwritten: without a copy on disk it becomes null.
    skills.set(row.id, {
      ...known,
      ...row,
      latest_version: row.latest_version || row.version || known?.latest_version || '1.0.0',
      installed,
      installed_version: installed_version || (installed ? row.version || '1.0.0' : null),
    });
  }
  for (const row of readDownloadedSkillsMetaFromDisk()) {
    const known = skills.get(row.id);
    // Here the known latest version goes first, so a downloaded 1.5 does not hide an offered 2.0.
    skills.set(row.id, {
      ...known,
      ...row,
      latest_version: known?.latest_version || row.latest_version || row.version || '1.0.0',
      installed_version: row.installed_version || row.version || '1.0.0',
      installed: true,
    });
  }
  return [...skills.values()];
}
