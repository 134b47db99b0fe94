import { existsSync } from 'node:fs';
import { chmod, lstat, mkdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folders of downloaded packages, and where the tools look for them in the moved home. */
export function packageCaches(): { place: string; source: string }[] {
  const cargo = process.env.CARGO_HOME || join(homedir(), '.cargo');
  return [
    { place: '.cargo/registry', source: join(cargo, 'registry') },
    { place: '.cargo/git', source: join(cargo, 'git') },
    { place: 'go/pkg/mod', source: process.env.GOMODCACHE || join(homedir(), 'go/pkg/mod') },
  ].filter(({ source }) => existsSync(source));
}

/** An earlier gate may have left a link on the way, which would lead whoever makes the folder elsewhere. */
export async function makeFolderInHome(tempDir: string, place: string): Promise<string> {
  await chmod(tempDir, 0o700);
  let folder = tempDir;
  for (const name of place.split('/')) {
    folder = join(folder, name);
    const facts = await lstat(folder).catch(() => undefined);
    if (!facts?.isDirectory()) await rm(folder, { force: true });
    await mkdir(folder, { recursive: true });
    await chmod(folder, 0o700);
  }
  return folder;
}
