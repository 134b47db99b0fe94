// What the board in a box is made of. Installed, these packages would register an emulator and start a server for the
// whole machine, so they are only unpacked.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const PACKAGES = ['openssh-server', 'libwrap0', 'busybox', 'qemu-user-static'];
const folder = fileURLToPath(new URL('../artifacts/board-box', import.meta.url));

/** Answers the folder that holds them, and fetches them first if it is not there. */
export function unpackBoxTools() {
  if (existsSync(folder)) return folder;
  mkdirSync(dirname(folder), { recursive: true });
  const downloads = mkdtempSync(`${folder}-`);
  try {
    download(downloads);
    for (const name of readdirSync(downloads))
      execFileSync('dpkg', ['-x', name, 'tools'], { cwd: downloads });
    dropOtherEmulators(join(downloads, 'tools/usr/bin'));
    if (!existsSync(folder)) renameSync(join(downloads, 'tools'), folder);
  } finally {
    rmSync(downloads, { recursive: true });
  }
  return folder;
}

function download(cwd) {
  const fetch = () => spawnSync('apt-get', ['download', '-qq', ...PACKAGES], { cwd }).status === 0;
  if (fetch()) return;
  // The package lists are missing or old.
  const isUpdated = process.getuid() === 0 && spawnSync('apt-get', ['update', '-qq']).status === 0;
  if (isUpdated && fetch()) return;
  throw new Error(
    `apt-get cannot download ${PACKAGES.join(' ')}. Please bring its lists up to date and start again:\n  sudo apt-get update`,
  );
}

/** They are 350 MB. */
function dropOtherEmulators(programs) {
  for (const name of readdirSync(programs)) if (name !== 'qemu-aarch64-static') rmSync(join(programs, name));
}
