// Do six terminals live through what ends browsers and Node programs by name, through output that the terminal library
// fails on, and through the keys and scripts of a previewed page? All of it runs in a process space of its own:
// node bench/survival.mjs
import { execFileSync, spawn } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, firstPage, installStandIn, startApplication } from './application.mjs';

const COMMANDS = [
  String.raw`clear; printf '\033[999;999H\033[1J'`,
  String.raw`printf '\033[?1049h\033[999;999H\033[?1J\033[?1049l'`,
  'killall chromium',
  'pkill chrom',
  'pkill chrom; sleep 1; pkill chrom; sleep 1; pkill chrom',
  'for i in 1 2 3 4 5 6 7 8; do pkill chrom; sleep 0.3; done',
  'killall node',
  'pkill -f node',
];
const PAGE = `<!doctype html><input onkeydown="event.stopPropagation()"><button onclick="top.close()">Close</button>`;
const SERVER = `import { createServer } from 'node:http';
const server = createServer((_, answer) => answer.setHeader('Content-Type', 'text/html').end('${PAGE}'));
server.listen(0, '127.0.0.1', () => console.log('http://127.0.0.1:' + server.address().port));`;
const KEYS = ['ctrl+w', 'ctrl+shift+w', 'ctrl+F4', 'F5', 'ctrl+r'];

ensureDisplay();
const manager = spawn('openbox', { stdio: 'ignore' });
const ids = ['shell', 'a', 'b', 'c', 'd', 'e'];
const { port, home, folder, stop } = await startApplication(ids, {
  agentType: 'claude',
  isFirstShell: true,
  prepare: installStandIn,
  apart: true,
  desktopStack: 'ts-react-web',
});
let failures = 0;
try {
  const agents = () => terminals().filter((program) => program.startsWith('claude'));
  while (agents().length < ids.length - 1) await sleep(200);
  // A program that starts is there twice for a moment.
  await sleep(3_000);
  const before = terminals().join();
  const trials = COMMANDS.map((command) => [command, () => type(command)]);
  trials.push([`${KEYS.join(', ')} and top.close() in a previewed page`, usePreview]);
  for (const [name, act] of trials) {
    await act();
    // The browser takes a moment to end, and to come back.
    await sleep(6_000);
    const holds = terminals().join() === before && (await answers());
    if (!holds) failures += 1;
    console.log(`${holds ? 'survived' : 'FAILED  '}  ${name}`);
    if (!holds) console.log(before, '→', terminals().join());
  }
} finally {
  await stop();
  manager.kill();
}
process.exit(failures ? 1 : 0);

/** The programs in the terminals: a shell and the agents. */
function terminals() {
  return readdirSync('/proc')
    .filter((pid) => Number(pid) > 0 && read(pid, 'environ').includes(home))
    .map((pid) => `${read(pid, 'comm').trim()} ${pid}`)
    .filter((program) => /^(claude|bash) /.test(program));
}

function read(pid, file) {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return '';
  }
}

async function type(text) {
  const page = await shownPage();
  await page.locator('.terminal-sheet [data-session-id="shell"] .xterm-screen').click();
  await page.keyboard.type(`${text}\n`);
  await page.context().browser().close();
}

async function usePreview() {
  writeFileSync(join(folder, 'package.json'), '{ "scripts": { "dev": "node server.mjs" } }');
  writeFileSync(join(folder, 'server.mjs'), SERVER);
  const page = await shownPage();
  await page.locator('.status-bar-toggles').getByRole('button', { name: 'inspect' }).click();
  const dock = page.locator('[data-tour-target="right-dock"]');
  await dock.getByRole('button', { name: 'Start Dev Server' }).first().click();
  const frame = dock.frameLocator('iframe');
  await frame.getByRole('button').click();
  await frame.getByRole('textbox').click();
  // Only real keys reach the browser itself.
  execFileSync('xdotool', ['key', '--delay', '100', ...KEYS, 'x']);
  await sleep(1_000);
  if ((await frame.getByRole('textbox').inputValue()) !== 'x') throw new Error('The keys went elsewhere');
  await page.context().browser().close();
}

/** The window shows what the shell prints. */
async function answers() {
  const word = `goes on ${Date.now()}`;
  await type(`clear; echo "${word}"`);
  const page = await shownPage();
  const shown = page.locator('.terminal-sheet [data-session-id="shell"] .xterm-rows').getByText(word);
  const isShown = await shown
    .first()
    .waitFor({ timeout: 10_000 })
    .then(
      () => true,
      () => false,
    );
  await page.context().browser().close();
  return isShown;
}

async function shownPage() {
  // An inspector that comes while the window loads its page may wait for that for ever; the next one does not.
  for (let tries = 0; tries < 3; tries++) {
    const page = await Promise.race([firstPage(port), sleep(30_000)]);
    if (!page) throw new Error('There is no window any more');
    const screen = page.locator('.terminal-sheet [data-session-id="shell"] .xterm-screen');
    const canClick = screen.click({ trial: true, timeout: 10_000 }).then(() => true);
    if (await canClick.catch(() => false)) return page;
    await page.context().browser().close();
  }
  throw new Error('The window shows no terminal');
}
