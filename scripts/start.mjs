// Opens the workbench, after setting up what is missing. Arguments go to the application: npm start -- --flag
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isBuilt } from './build.mjs';
import { setUp } from './setup.mjs';

const handOver = new URL('../dist/core/handOver.js', import.meta.url);

if (await isHandedOver()) {
  if (!isBuilt()) {
    console.log(
      'Pelm has changed since it was built. To get the update, quit it with all its windows and start it again.',
    );
  }
} else {
  await setUp();
  await tellOfUnseenWindows();
  await tellOfUnreadableFolder();
  await import('../dist/core/main.js');
}

/** Nothing is installed or built under a running instance: its next window would not fit the rest of it. */
async function isHandedOver() {
  // The instance may be from before there was this program.
  if (!existsSync(handOver)) bundleHandOver();
  return existsSync(handOver) && (await import(handOver.href)).isHandedOver;
}

/** In a process of its own, since the set-up may bring another version of the bundler. Without one, nothing happens. */
function bundleHandOver() {
  const args = ['src/core/handOver.ts', '--outfile=dist/core/handOver.js'];
  args.push('--bundle', '--platform=node', '--format=esm', '--packages=external');
  const cwd = fileURLToPath(new URL('..', import.meta.url));
  spawnSync(join('node_modules', '.bin', 'esbuild'), args, {
    cwd,
    stdio: 'ignore',
    shell: process.platform === 'win32',
  });
}

async function tellOfUnseenWindows() {
  const { hasDisplay } = await import('../dist/core/machine.js');
  if (hasDisplay()) return;
  const [, port = process.env.REMOTE_DEBUGGING_PORT] =
    /--remote-debugging-port[= ](\d+)/.exec(process.argv.join(' ')) ?? [];
  const where = port
    ? `http://127.0.0.1:${port}/json lists them, and chrome://inspect in a browser opens them`
    : 'with --remote-debugging-port=9222 they can be looked at';
  console.log(`There is no display here: the windows open unseen; ${where}.`);
}

async function tellOfUnreadableFolder() {
  const { findBrowser, canRead } = await import('../dist/core/machine.js');
  const browser = findBrowser();
  const folder = fileURLToPath(new URL('..', import.meta.url));
  if (!browser || canRead(browser, folder)) return;
  console.log(`The browser ${browser} is a snap, which may not read ${folder}: the windows will stay empty.
Move that folder into your home, not below a hidden one, or install Google Chrome from its own package.`);
}
