import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';
import { writeIfMissing } from '../../paths/writeIfMissing';
import { copyToInactive, uniqueNanoStamp } from '../inactiveArchive';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { LINK_LEAVES_PROJECT, projectFile } from '../projectFile';
import { buildSpec } from '../stacks/buildSpec';
import { scaffold } from '../stacks/scaffold';
import { isUntouchedStarter, mustGiveWay, starterFiles } from './stackStarters';

/**
 * Writes the first sources of a project where nothing is yet. Only when a project changes its stack do files give way:
 * those with which it once began and, for stacks whose files only work together, the user's too. All are kept in the
 * project's archive.
 */
export async function writeStarters(
  project: HarnessProject,
  mode: string,
  report: InjectionReport,
): Promise<void> {
  const { folder, lang, desktop, stack_config, regenerates: changesStack } = project;
  const stamp = uniqueNanoStamp();
  const setAside = async (path: string, file: string, mayGo: (text: string) => boolean) => {
    if (!changesStack || !isFile(file) || !mayGo(await readFile(file, 'utf8'))) return;
    const place = await copyToInactive(folder, path, stamp);
    await rm(file);
    report.note(path, `archived at ${place}`);
  };

  if (buildSpec(stack_config, lang)) {
    for (const path of SHARED_NAMES) {
      const file = projectFile(folder, path);
      if (file) await setAside(path, file, (text) => isUntouchedStarter(path, text));
    }
    await scaffold(folder, stack_config, lang, join(backendState.ROOT, 'resources/starters'));
    return;
  }
  for (const [path, text] of Object.entries(starterFiles(lang, desktop, mode))) {
    const file = projectFile(folder, path);
    report.add(path, file ? undefined : LINK_LEAVES_PROJECT);
    if (!file) continue;
    await setAside(
      path,
      file,
      (old) => old !== text && (mustGiveWay(lang, path) || isUntouchedStarter(path, old)),
    );
    await writeIfMissing(file, text);
  }
}

/** Files that the starter folders have in common with other stacks. */
const SHARED_NAMES = ['package.json', 'go.mod', 'main.go'];
