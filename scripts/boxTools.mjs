// What the board in a box is made of. Installed, these packages would register an emulator and start a server for the
// whole machine, so they are only unpacked.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const PACKAGES = ['openssh-server', 'libwrap0', 'busybox', 'qemu-user-static'];
/** Since Debian 13 the server wants the first, and the emulator lies in the second. */
const NEWER_PACKAGES = ['libwtmpdb0', 'qemu-user'];
const folder = fileURLToPath(new URL('../artifacts/board-box', import.meta.url));

/** What the kernel has against a desk with a board, if anything. */
export function whyNoDesk() {
  // Some kernels give the namespaces, but no rights in them, and those before 6.7 none to run programs for ARM.
  const trial = ['-Urnmpf', '--mount-proc', 'mount', '-t', 'binfmt_misc', 'none', '/proc/sys/fs/binfmt_misc'];
  const { status, stderr, error } = spawnSync('unshare', trial, { encoding: 'utf8' });
  if (status !== 0) return `There can be no board in a box here: ${error?.message ?? stderr.trim()}`;
}

/** Answers the folder that holds them, and fetches them first if it is not there or has no BusyBox. */
export function unpackBoxTools() {
  if (existsSync(join(folder, 'bin/busybox'))) return folder;
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(dirname(folder), { recursive: true });
  const downloads = mkdtempSync(`${folder}-`);
  try {
    download(downloads);
    for (const name of readdirSync(downloads))
      execFileSync('dpkg', ['-x', name, 'tools'], { cwd: downloads });
    const tools = join(downloads, 'tools');
    // Since Debian 13 it lies among the emulators.
    if (existsSync(join(tools, 'usr/bin/busybox'))) {
      mkdirSync(join(tools, 'bin'), { recursive: true });
      renameSync(join(tools, 'usr/bin/busybox'), join(tools, 'bin/busybox'));
    }
    dropOtherEmulators(join(tools, 'usr/bin'));
    if (!existsSync(folder)) renameSync(tools, folder);
  } finally {
    rmSync(downloads, { recursive: true });
  }
  return folder;
}

function download(cwd) {
  const isKnown = (name) => spawnSync('apt-cache', ['show', name]).status === 0;
  const fetch = () => {
    const packages = NEWER_PACKAGES.every(isKnown) ? [...PACKAGES, ...NEWER_PACKAGES] : PACKAGES;
    return spawnSync('apt-get', ['download', '-qq', ...packages], { cwd }).status === 0;
  };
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
  for (const name of readdirSync(programs)) {
    if (!/^qemu-aarch64(-static)?$/.test(name)) rmSync(join(programs, name));
  }
}
