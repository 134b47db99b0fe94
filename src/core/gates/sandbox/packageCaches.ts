import { existsSync } from 'node:fs';
import { chmod, lstat, mkdir, rm } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { join } from 'node:path';

/** Where Go keeps the modules that it has downloaded. */
export const goModules = () => process.env.GOMODCACHE || join(homedir(), 'go/pkg/mod');

/** The folders of downloaded packages, and where the tools look for them in the moved home. */
export function packageCaches(): { place: string; source: string }[] {
  const cargo = process.env.CARGO_HOME || join(homedir(), '.cargo');
  return [
    { place: '.cargo/registry', source: join(cargo, 'registry') },
    { place: '.cargo/git', source: join(cargo, 'git') },
    { place: '.m2/wrapper', source: join(homedir(), '.m2/wrapper') },
    { place: 'go/pkg/mod', source: goModules() },
  ].filter(({ source }) => existsSync(source));
}

/**
 * What Maven has downloaded. It has to lie at its own path, since Java asks the system for the home folder, not `HOME`.
 * Beside it are the user's passwords.
 */
export function mavenFolders(): string[] {
  return ['repository', 'wrapper'].map((name) => join(ownHome(), '.m2', name)).filter(existsSync);
}

function ownHome(): string {
  try {
    return userInfo().homedir;
  } catch {
    // Some containers run as a user whom the system doesn't know.
    return homedir();
  }
}

/** Notes there tell from which mirror a package came. They would hide it, as the mirrors' settings are not to be seen. */
export const MAVEN_OPTS = '-Daether.enhancedLocalRepository.trackingFilename=none';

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
