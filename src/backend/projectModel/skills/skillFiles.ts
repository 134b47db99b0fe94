import { stat, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { textList, textOf } from '../../../shared/jsonValues';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { copyToInactive, uniqueNanoStamp } from '../inactiveArchive';
import { copyOver } from './copyOver';
import { DOC_MANIFEST_FILE } from './docManifest';

/** The time that all copies get. A file that is younger than the project's manifest has been changed by somebody. */
const TIME_OF_COPIES = new Date('2000-01-01T00:00:00Z');

/**
 * Puts skills into one project. A skill that the project's manifest does not list may be the user's own, and so may a
 * change in one that it lists: what gives way there is kept in the archive.
 */
export class SkillFiles {
  private readonly stamp = uniqueNanoStamp();
  private readonly installed: readonly string[];
  private readonly installedAt: number;

  constructor(private readonly folder: string) {
    const manifest = readJsonRecord(join(folder, DOC_MANIFEST_FILE));
    this.installed = textList(manifest?.skills).map((path) => `${dirname(path)}/`);
    const time = textOf(manifest?.updated_at);
    // In UTC or, beside copied documents, in local time.
    this.installedAt = Math.min(Date.parse(time), Date.parse(`${time}Z`));
  }

  /** Answers false for a file that is missing, or whose place in the project passes a link. */
  async safeCopyIntoSkill(source: string, path: string): Promise<boolean> {
    const destination = resolveContainedPath(this.folder, path);
    if (!destination || !isFile(source)) return false;
    await copyOver(source, destination, async () => {
      if (!(await this.isOurs(path, destination))) await copyToInactive(this.folder, path, this.stamp);
    });
    // Without it the file only counts as the user's.
    await utimes(destination, TIME_OF_COPIES, TIME_OF_COPIES).catch(() => {});
    return true;
  }

  private async isOurs(path: string, file: string): Promise<boolean> {
    const isListed = this.installed.some((skill) => path.startsWith(skill));
    return isListed && (await stat(file)).mtimeMs <= this.installedAt;
  }
}
