import { existsSync } from 'node:fs';
import { constants, copyFile, readdir, symlink } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import type { GateIsolationMode } from '../../../shared/autopilot/gates';
import { makeFolderInHome } from './packageCaches';

const PLAYWRIGHT_NOTES = '.links';
const NEW_CLONE = constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE;

/** Where Playwright, Cypress and Puppeteer keep the browsers that the user has installed for them. */
export function browserFolders(): { variable: string; source: string }[] {
  const caches = userCaches();
  const usual = {
    PLAYWRIGHT_BROWSERS_PATH: join(caches, 'ms-playwright'),
    CYPRESS_CACHE_FOLDER: join(caches, 'Cypress', process.platform === 'win32' ? 'Cache' : ''),
    PUPPETEER_CACHE_DIR: join(homedir(), '.cache/puppeteer'),
  };
  return Object.entries(usual)
    .map(([variable, folder]) => ({ variable, source: process.env[variable] || folder }))
    .filter(({ source }) => !isAbsolute(source) || existsSync(source));
}

function userCaches(): string {
  const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Caches');
  if (process.platform === 'win32') return LOCALAPPDATA || join(homedir(), 'AppData/Local');
  return XDG_CACHE_HOME || join(homedir(), '.cache');
}

/**
 * Leads a gate's tools to them, and answers the variables for that. A path that is not absolute, such as Playwright's
 * "0", belongs to the project.
 */
export async function provideBrowsers(tempDir: string, mode: GateIsolationMode): Promise<NodeJS.ProcessEnv> {
  const env: NodeJS.ProcessEnv = {};
  for (const { variable, source } of browserFolders()) {
    const isOpen = mode === 'host_env_only' || !isAbsolute(source);
    // The variable would outdo a project's own settings.
    if (variable === 'PUPPETEER_CACHE_DIR' && !process.env[variable])
      await linkBrowsers(source, tempDir, '.cache/puppeteer');
    else env[variable] = isOpen ? source : await linkBrowsers(source, tempDir, `.browsers/${variable}`);
  }
  return env;
}

/**
 * The gate gets folders of its own, since the tools write notes beside the browsers, even to install what is there
 * already. Only the browsers themselves are the user's, which a sandbox lets nobody change.
 */
async function linkBrowsers(source: string, tempDir: string, place: string, levels = 1): Promise<string> {
  const folder = await makeFolderInHome(tempDir, place);
  const entries = await readdir(source, { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    const [from, to] = [join(source, entry.name), join(folder, entry.name)];
    if (entry.name === PLAYWRIGHT_NOTES) continue;
    if (levels > 0 && entry.isDirectory()) await linkBrowsers(from, tempDir, `${place}/${entry.name}`, 0);
    // An earlier gate may have it already.
    else
      await (entry.isFile() ? copyFile(from, to, NEW_CLONE) : symlink(from, to, 'junction')).catch(() => {});
  }
  return folder;
}
