import { dirname, join } from 'node:path';
import { textList } from '../../../shared/jsonValues';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { copyToInactive, uniqueNanoStamp } from '../inactiveArchive';
import { copyOver } from './copyOver';
import { DOC_MANIFEST_FILE } from './docManifest';

/**
 * Puts skills into one project. A skill that the project's manifest does not list may be the user's own: what gives way
 * there is kept in the archive.
 */
export class SkillFiles {
  private readonly stamp = uniqueNanoStamp();
  private readonly installed: readonly string[];

  constructor(private readonly folder: string) {
    const manifest = readJsonRecord(join(folder, DOC_MANIFEST_FILE));
    this.installed = textList(manifest?.skills).map((path) => `${dirname(path)}/`);
  }

  /** Answers false for a file that is missing, or whose place in the project passes a link. */
  async safeCopyIntoSkill(source: string, path: string): Promise<boolean> {
    const destination = resolveContainedPath(this.folder, path);
    if (!destination || !isFile(source)) return false;
    const isOurs = this.installed.some((skill) => path.startsWith(skill));
    await copyOver(source, destination, async () => {
      if (!isOurs) await copyToInactive(this.folder, path, this.stamp);
    });
    return true;
  }
}
