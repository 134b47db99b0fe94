// Brings in what this machine lacks: packages, a browser and, for the tests, a display and its window manager.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { unpackBoxTools, whyNoDesk } from './boxTools.mjs';
import { build } from './build.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Programs that the tests need, and the packages that bring them. */
const TEST_PROGRAMS = {
  Xvfb: ['xvfb'],
  openbox: ['openbox'],
  xdotool: ['xdotool'],
  zenity: ['zenity'],
  cc: ['gcc', 'libc6-dev'],
  make: ['make'],
  cmake: ['cmake'],
  ninja: ['ninja-build'],
  ps: ['procps'],
  python3: ['python3'],
  tmux: ['tmux'],
  bwrap: ['bubblewrap'],
  // For the board in a box.
  ssh: ['openssh-client'],
  ip: ['iproute2'],
  file: ['file'],
  cargo: ['cargo'],
  gdb: ['gdb'],
  strace: ['strace'],
  'aarch64-linux-gnu-gcc': ['gcc-aarch64-linux-gnu', 'libc6-dev-arm64-cross'],
};

const NODE_FOR_PI = 'node@22.24.0';

export async function setUp({ forTests = false } = {}) {
  if (Number.parseInt(process.versions.node, 10) < 20) fail('Node.js 20 or newer is needed.');
  installPackages();
  installNodeForPi();
  await build();
  const { findBrowser } = await import(pathToFileURL(join(root, 'dist/core/machine.js')).href);
  const missing = findBrowser() ? [] : ['chromium'];
  if (forTests && process.platform === 'linux') {
    const programs = Object.entries(TEST_PROGRAMS).filter(([name]) => !isInstalled(name));
    missing.push(...programs.flatMap(([, packages]) => packages));
  }
  if (missing.length > 0) installPrograms(missing);
  try {
    if (forTests && isInstalled('apt-get') && !whyNoDesk()) unpackBoxTools();
  } catch (error) {
    fail(error.message);
  }
}

function installPackages() {
  if (packagesAreCurrent()) return;
  console.log('Installing the packages that the project is built from …');
  // `ci` begins by deleting what is there, which a running instance may still need, and mends an installation that was
  // interrupted. Some versions of `install` would otherwise write the lock file anew.
  const isWhole = existsSync(join(root, 'node_modules/.package-lock.json'));
  const command = isWhole ? ['install', '--no-save'] : ['ci'];
  // The build needs the packages for development, which a NODE_ENV of "production" leaves out.
  run('npm', [...command, '--include=dev', '--no-audit', '--no-fund'], {
    shell: process.platform === 'win32',
  });
}

function packagesAreCurrent() {
  const installed = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installed)) return false;
  const wanted = readPackages(join(root, 'package-lock.json'));
  const present = readPackages(installed);
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || optional || present[path]?.version === version,
  );
}

function readPackages(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}

/** The `pi` agent does not start on an older Node.js. Its shim looks here; no terminal's `node` changes. */
function installNodeForPi() {
  if (process.versions.node.localeCompare('22.19', 'en', { numeric: true }) >= 0) return;
  const isWindows = process.platform === 'win32';
  const folder = 'node_modules/.cache/node22';
  const isThere = () =>
    existsSync(join(root, folder, 'node_modules/node/bin', isWindows ? 'node.exe' : 'node'));
  if (isThere()) return;
  const npm = (args, timeout) =>
    spawnSync('npm', args, { cwd: root, encoding: 'utf8', timeout, shell: isWindows }).stdout;
  // An installation takes more than a minute to find out that there is no way to the registry.
  const question = ['view', NODE_FOR_PI, 'version', '--fetch-retries=0', '--fetch-timeout=5000'];
  if (npm(question, 15_000)) {
    console.log('Installing a newer Node.js for the pi agent alone …');
    npm(['install', '--prefix', folder, '--no-audit', '--no-fund', NODE_FOR_PI], 120_000);
  }
  if (isThere()) return;
  console.log('The newer Node.js for the pi agent could not be fetched; the next start tries again.');
  console.log('Until then pi runs only in terminals whose node is 22.19 or newer.');
}

function installPrograms(packages) {
  const names = packages.join(' ');
  const hasApt = isInstalled('apt-get');
  if (process.getuid?.() !== 0 || !hasApt) {
    const note = hasApt || names === 'chromium' ? '' : "\nThe tests' packages have Debian's names here.";
    fail(`Please install what is missing and start again:\n  ${installCommand(names)}${note}`);
  }
  console.log(`Installing ${names} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], { env });
  run(
    'apt-get',
    ['install', '-o', 'DPkg::Lock::Timeout=600', '-y', '-qq', '--no-install-recommends', ...packages],
    { env },
  );
}

function installCommand(names) {
  if (process.platform === 'darwin') return 'brew install --cask google-chrome';
  if (process.platform === 'win32') return 'winget install Google.Chrome';
  const managers = {
    'apt-get': 'sudo apt-get update && sudo apt-get install',
    dnf: 'sudo dnf install',
    pacman: 'sudo pacman -S',
    zypper: 'sudo zypper install',
  };
  const manager = Object.keys(managers).find(isInstalled);
  return manager ? `${managers[manager]} ${names}` : names;
}

function isInstalled(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

function run(command, args, options) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (status !== 0) fail(`${command} ${args.join(' ')} failed${error ? `: ${error.message}` : ''}`);
}

function fail(reason) {
  console.error(reason);
  process.exit(1);
}
