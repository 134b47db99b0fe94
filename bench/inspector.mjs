// The inspect tab with real tools, which it installs into a temporary folder: how soon a click in a React 18 window
// stands in the tab, whether Vite's builds come up in the preview, and how long a DevTools message of 50 MB takes.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import { ensureDisplay, startApplication } from './application.mjs';
import { freePort } from './freePort.mjs';

// Needed before openbox starts below, since a window manager exits without a display.
ensureDisplay();

const APP = `import { lazy, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import logo from './logo.svg';
import './look.css';

const Later = lazy(() => import('./Later.jsx'));

function History() {
  return (
    <div>
      <button id="undo">Undo</button>
      <button id="redo" onClick={() => null.step}>Redo</button>
    </div>
  );
}

createRoot(document.getElementById('root')).render(
  <Suspense><History /><img src={logo} /><a href="#later">Later</a><Later /></Suspense>,
);`;
/**
 * The values tie in with the trials. Buttons of 45vw are 360 px wide in a window of 800, so x =
 * 150 meets the first and x = 550 the second. The green of later.css and the width of 9 in the
 * picture are what showBuilds checks. An inline limit of 0 keeps the tiny svg a file of its own in
 * the builds without the single-file plugin.
 */
const SOURCES = {
  'index.html':
    '<!doctype html><title>Recipes</title><div id="root"></div><script type="module" src="/src/App.jsx"></script>',
  'src/App.jsx': APP,
  'src/Later.jsx': `import './later.css';\nexport default () => <p id="later">Loaded later</p>;`,
  'src/later.css': '#later { color: rgb(0, 128, 0) }',
  'src/look.css': 'button { width: 45vw; height: 50vh } p { background: url(./logo.svg) }',
  'src/logo.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
  'vite.config.mjs': `import react from '@vitejs/plugin-react';
import { viteSingleFile } from 'vite-plugin-singlefile';
export default ({ mode }) => ({ plugins: [react(), mode === 'single' && viteSingleFile()], build: { assetsInlineLimit: 0 } });`,
};

const scratch = mkdtempSync(join(tmpdir(), 'inspector-'));
/**
 * xdotool's windowactivate works only under a window manager.
 */
const manager = spawn('openbox', { stdio: 'ignore' });
try {
  const { CdpConnection, list_page_targets, findBrowser } = await loadSources();
  // A piece of shell text, not a path: it is pasted behind exec in two scripts for sh, where the
  // quotes hold paths with spaces together. Both starts share one profile folder, so the trials
  // have to run one after the other.
  const browser = `'${findBrowser()}' --no-sandbox --no-first-run --user-data-dir='${scratch}/profile'`;
  const packages = ['react@18', 'react-dom@18', 'vite', '@vitejs/plugin-react', 'vite-plugin-singlefile'];
  // Installed once here; inTab copies the result into the folder of each application.
  execFileSync('npm', ['install', '--silent', '--prefix', scratch, ...packages]);
  await inTab('ts-react-electron', (tab) => pickInLiveWindow(tab, browser));
  await inTab('ts-react-web', showBuilds);
  await receiveLargeMessage(browser, CdpConnection, list_page_targets);
  console.log(`Load of this machine: ${loadavg()[0].toFixed(1)}`);
} finally {
  manager.kill();
  // A browser that is just ending may still write into its profile, which makes a removal fail;
  // the retries bridge that.
  rmSync(scratch, { recursive: true, force: true, maxRetries: 10 });
}

function loadSources() {
  const contents = `export * from './backend/desktop/inspector/devtools/connection';
    export * from './backend/desktop/inspector/devtools/pageTargets';
    export * from './core/desktop/browser/machine';`;
  // Text from stdin has no place of its own, so resolveDir tells where its relative imports start.
  const stdin = { contents, resolveDir: fileURLToPath(new URL('../src', import.meta.url)) };
  const outfile = join(scratch, 'sources.mjs');
  buildSync({ stdin, outfile, bundle: true, platform: 'node', format: 'esm' });
  return import(outfile);
}

/**
 * Starts an application of its own for the trial, puts the sources in its folder, opens the
 * inspect tab and stops the application again however the trial ends. The trial gets the helpers
 * that are bound to this application.
 */
async function inTab(desktopStack, trial) {
  const { page, folder, stop } = await startApplication(['shell'], { desktopStack });
  const write = (files) => {
    for (const [name, text] of Object.entries(files)) {
      mkdirSync(dirname(join(folder, name)), { recursive: true });
      writeFileSync(join(folder, name), text, { mode: 0o755 });
    }
  };
  try {
    write(SOURCES);
    // With -a the links in node_modules/.bin stay links. As plain copies the programs would look
    // for their relative imports in the wrong folder.
    execFileSync('cp', ['-a', join(scratch, 'node_modules'), folder]);
    await page.locator('.status-bar-toggles').getByRole('button', { name: 'inspect' }).click();
    const dock = page.locator('[data-tour-target="right-dock"]');
    const press = (name) => dock.getByRole('button', { name, exact: true }).first().click();
    await trial({ page, dock, folder, write, press, card: dock.locator('.inspect-selection') });
  } finally {
    await stop();
  }
}

/**
 * Puts a shell script in the place of Electron: it starts Vite, waits until the port answers and
 * then becomes a browser window on that page. The dev script passes a dot as $1, so "$2" hands on
 * the first argument that is added behind it. Afterwards real clicks go into that window, and the
 * time until the card shows the right source is taken.
 */
async function pickInLiveWindow({ page, dock, write, press, card }, browser) {
  const port = await freePort();
  write({
    'package.json': '{ "scripts": { "dev": "electron ." }, "devDependencies": { "electron": "1" } }',
    'node_modules/electron/index.js': '',
    'node_modules/.bin/electron': `#!/bin/sh
vite --host 127.0.0.1 --port ${port} &
until node -e "fetch('http://127.0.0.1:${port}')" 2>/dev/null; do sleep 0.2; done
exec ${browser} --window-size=800,500 --app=http://127.0.0.1:${port} "$2"`,
  });
  await press('Launch App');
  // The title Recipes comes from index.html, so this text also tells that the page has loaded.
  await dock.getByText('Electron CDP · Recipes').waitFor({ timeout: 90_000 });
  // Resolves once the picture is decoded, so the selection does not begin on an empty view.
  await dock.getByRole('img').evaluate((picture) => picture.decode());
  await press('Select Component');
  await sleep(3000);
  const xdotool = (...args) => String(execFileSync('xdotool', args)).trim();
  // The anchors leave out windows that merely have the word in their title.
  const id = xdotool('search', '--onlyvisible', '--name', '^Recipes$');
  // The page notes the time itself: asking it over and over would slow it down.
  await dock
    .locator('.dock-sheet')
    .last()
    .evaluate((sheet) => {
      // Each change overwrites the time, so changedAt holds the latest one. Date.now serves both
      // sides because performance.now has a different origin in the page and in this script.
      const note = () => Object.assign(window, { changedAt: Date.now() });
      new MutationObserver(note).observe(sheet, { subtree: true, childList: true, characterData: true });
    });
  const times = [];
  for (let round = 0; round < 20; round++) {
    const [x, line] = round % 2 ? ['550', 12] : ['150', 11];
    xdotool('windowactivate', '--sync', id, 'mousemove', '--window', id, x, '150');
    // Clicks at random moments do not fall into step with anything that happens at a fixed
    // interval.
    await sleep(Math.random() * 900);
    const start = Date.now();
    xdotool('click', '1');
    await card.filter({ hasText: new RegExp(`<History>.*src/App.jsx:${line}$`) }).waitFor();
    times.push((await page.evaluate('changedAt')) - start);
  }
  times.sort((a, b) => a - b);
  // Of 20 sorted times index 10 is the upper of the two in the middle.
  console.log(`Component, file and line after a click: median ${times[10]} ms, at most ${times.at(-1)} ms`);
}

/**
 * Builds the same sources with relative addresses, with absolute ones and as a single page, and
 * looks at each in the preview. A click that can't be picked throws, whereas a missing style or
 * picture is only printed.
 */
async function showBuilds({ dock, folder, press, card }) {
  const frame = dock.frameLocator('iframe');
  for (const options of [
    ['--base', './'],
    ['--base', '/'],
    ['--mode', 'single'],
  ]) {
    execFileSync(join(folder, 'node_modules/.bin/vite'), ['build', ...options], {
      cwd: folder,
      stdio: 'ignore',
    });
    await press('Reload');
    // The lazy chunk renders this text, so the click also waits for that chunk to load.
    await frame.getByText('Loaded later').click();
    await card.getByText('#later').waitFor();
    // Runs inside the frame. The computed background reads url("…"), from which slice(5, -2) cuts
    // the first five and the last two characters to leave the bare address. A picture that did not
    // load has a naturalWidth of 0.
    const seen = await frame.locator('#later').evaluate(async (later) => {
      const { color, backgroundImage } = getComputedStyle(later);
      const background = await fetch(backgroundImage.slice(5, -2));
      return color === 'rgb(0, 128, 0)' && background.ok && document.images[0].naturalWidth === 9;
    });
    // Otherwise the card of this build could satisfy the wait for #later in the next round.
    await press('Clear');
    console.log(
      `vite build ${options.join(' ')}: picked; later chunk, styles and pictures ${seen ? 'are there' : 'ARE MISSING'}`,
    );
  }
}

/**
 * Times the application's own connection by wrapping two functions of its socket: receive marks
 * the first bytes of an answer, onText the moment its text is complete.
 */
async function receiveLargeMessage(browser, CdpConnection, listPages) {
  const port = await freePort();
  const program = spawn(
    'sh',
    ['-c', `exec ${browser} --headless --remote-debugging-port=${port} about:blank`],
    { stdio: 'ignore' },
  );
  try {
    let pages = [];
    // While the browser is starting the port refuses connections; that counts as no pages yet and
    // is tried again after 200 ms.
    while (pages.length === 0)
      pages = await sleep(200)
        .then(() => listPages(port))
        .catch(() => []);
    const page = await CdpConnection.open(pages[0].webSocketDebuggerUrl, () => {});
    const client = page.socket;
    const { handlers, receive } = client;
    const { onText } = handlers;
    let start = 0;
    let arrived = 0;
    // Only the first call of a round sets start, as ||= leaves a value other than 0 alone. The
    // original is called on the client, whose state it works on.
    client.receive = (count) => {
      start ||= performance.now();
      receive.call(client, count);
    };
    handlers.onText = (text) => {
      arrived = performance.now();
      onText(text);
    };
    for (let round = 0; round < 3; round++) {
      // Up to the first byte the time is the browser's, which has to write the message.
      start = 0;
      await page.call('Runtime.evaluate', { expression: "'x'.repeat(50e6)" }, 60_000);
      // Both spans begin at the first byte. With the first byte at 1000, the text at 1120 and the
      // answer at 1190, it prints 120 and 190, so the second figure contains the first.
      const [arrival, parsed] = [arrived, performance.now()].map((end) => Math.round(end - start));
      console.log(`50 MB after their first byte: arrived in ${arrival} ms, parsed in ${parsed} ms`);
    }
    page.close();
  } finally {
    program.kill();
    // The caller deletes the profile folder next, so the browser has to be gone. Due to the exec
    // in its command, the signal reaches the browser and not a shell around it.
    await once(program, 'exit');
  }
}
