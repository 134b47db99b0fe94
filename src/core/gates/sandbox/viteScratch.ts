import { existsSync } from 'node:fs';
import { lstat, mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { GateStart } from './launch';
import { isTooWide } from './toolFolders';

const VITE_SCRATCH = '.vite-temp';

/**
 * Vite, and so Vitest, cannot read its settings without writing into this folder of the nearest packages. Answers
 * where the gate sees each; an empty one now stands there, as it does after Vite's first run.
 */
export async function makeViteScratch({
  snapshotDir,
  dependencies,
}: Pick<GateStart['copy'], 'snapshotDir' | 'dependencies'>): Promise<string[]> {
  const packages = dependencies
    .filter(({ path, live }) => basename(path) === 'node_modules' && !isTooWide(live))
    .map(({ path, live, isCloned }) => {
      const inCopy = join(snapshotDir, path);
      return { source: isCloned ? inCopy : live, inCopy };
    });
  const hasVite = ({ source }: { source: string }) =>
    ['vite', 'vitest'].some((name) => existsSync(join(source, name)));
  if (!packages.some(hasVite)) return [];
  const folders = packages.map(async ({ source, inCopy }) => {
    await mkdir(join(source, VITE_SCRATCH)).catch(() => {});
    const facts = await lstat(join(source, VITE_SCRATCH)).catch(() => undefined);
    return facts?.isDirectory() ? [join(inCopy, VITE_SCRATCH)] : [];
  });
  return (await Promise.all(folders)).flat();
}
