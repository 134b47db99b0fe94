import { accessSync, constants, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join, relative } from 'node:path';

type Environment = Record<string, string | undefined>;

/** The first installed browser that can show application windows. */
export function findBrowser(platform = process.platform, env: Environment = process.env): string | undefined {
  return candidates(platform, env).find(isProgram);
}

/** Whether windows can be seen here. */
export function hasDisplay(platform = process.platform, env: Environment = process.env): boolean {
  return platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
}

/** Ubuntu's Chromium is one: it runs confined, and sees only a part of the files. */
export function isSnap(program: string): boolean {
  return basename(realpathSync(program)) === 'snap';
}

/** Whether this browser can show pages from that folder. */
export function canRead(program: string, folder: string): boolean {
  // Other disks it may read where the user has allowed it.
  return (
    !isSnap(program) || /^\/(media|mnt|run\/media)\//.test(folder) || !/^\./.test(relative(homedir(), folder))
  );
}

function candidates(platform: NodeJS.Platform, env: Environment): string[] {
  if (platform === 'darwin') {
    const applications = ['/Applications', join(env.HOME ?? '/', 'Applications')];
    return applications.flatMap((folder) => MAC_PROGRAMS.map((program) => join(folder, program)));
  }
  if (platform === 'win32') {
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (root) => root !== undefined,
    );
    return WINDOWS_PROGRAMS.flatMap((program) => roots.map((root) => join(root, program)));
  }
  // Ubuntu's `chromium-browser` only starts the snap, which stands here whether or not PATH says so.
  const folders = [...(env.PATH ?? '').split(delimiter).filter(Boolean), '/snap/bin'];
  return LINUX_PROGRAMS.flatMap((program) => folders.map((folder) => join(folder, program)));
}

const MAC_PROGRAMS = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
];

const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
];

const LINUX_PROGRAMS = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
];

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
