import { join } from 'node:path';
import { isSameJson } from '../../../shared/jsonValues';
import { readJsonRecord } from '../../paths/jsonRecords';
import { textIfReadable } from '../buildFiles/readText';
import { isOnlyMarkerBlock } from '../harness/markerBlock';
import { MANIFEST_FILE } from '../manifest/readManifest';
import { firstManifest } from '../manifest/writeManifest';
import { starterFiles } from '../starters/stackStarters';
import { defaultTarget } from './defaultTarget';
import type { HarnessProject } from './harnessProject';

type Wanted = Pick<
  HarnessProject,
  'lang' | 'desktop' | 'stack_config' | 'project_type' | 'target_profile' | 'takenIds'
> & { abi: string; exec_mode: string };

/**
 * Whether a file is one that a new project of this kind gets, and nobody has changed it since. A creation that was cut
 * short leaves such files behind.
 */
export function isOwnBeginning(folder: string, path: string, wanted: Wanted): boolean {
  const { lang, desktop, exec_mode: mode } = wanted;
  if (path === MANIFEST_FILE) {
    const target = defaultTarget({ ...wanted, folder, isExisting: false }, wanted.abi, mode);
    // Its commands were chosen when no other file was there yet.
    const manifest = firstManifest(folder, [target], { ...wanted, mode, project_dir: '' });
    return isSameJson(readJsonRecord(join(folder, path)), manifest);
  }
  const text = textIfReadable(join(folder, path));
  return path === 'AGENTS.md'
    ? isOnlyMarkerBlock(text)
    : starterFiles(lang, desktop, mode)[path.replaceAll('\\', '/')] === text;
}
