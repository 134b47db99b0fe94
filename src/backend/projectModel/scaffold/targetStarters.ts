import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { backendState } from '../../context';
import { targetSlug } from '../manifest/targetIds';
import { type StarterFiles, starterFiles } from '../starters/stackStarters';
import { buildGoApiStarterMain } from './goApiStarter';
import type { TargetPlan } from './targetPlan';

/** The first files of a target in a folder of its own. Fails when the starter folder of its stack is missing. */
export async function startersOfTarget(
  folder: string,
  place: string,
  plan: TargetPlan,
): Promise<StarterFiles> {
  const { id, packageName, lang, desktop, mode } = plan;
  if (lang === 'ts-node-cli')
    return readStarterFolder(join(backendState.ROOT, 'resources/starters/node-cli'));
  // A Makefile would build the program under the name that it has in a project of its own.
  const { Makefile: _, ...files } = starterFiles(lang, desktop, mode);
  if (lang === 'go' || lang === 'go-api') {
    const isService = lang === 'go-api' || mode === 'service';
    const main = isService ? buildGoApiStarterMain(id) : (files['main.go'] ?? '');
    const hasSources = (await readdir(place).catch(() => [])).some((name) => name.endsWith('.go'));
    return {
      'go.mod': `module ${targetSlug(basename(folder))}/${packageName}\n\ngo 1.22\n`,
      ...(!hasSources && { 'main.go': main }),
    };
  }
  const cargo = files['Cargo.toml'];
  return cargo
    ? { ...files, 'Cargo.toml': cargo.replace(/^name = ".*"/m, `name = "${packageName}"`) }
    : files;
}

async function readStarterFolder(folder: string): Promise<StarterFiles> {
  const entries = await readdir(folder, { withFileTypes: true });
  const names = entries.filter((entry) => entry.isFile()).map(({ name }) => name);
  const texts = names.map(async (name) => [name, await readFile(join(folder, name), 'utf8')]);
  return Object.fromEntries(await Promise.all(texts));
}
