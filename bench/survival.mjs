// Do six terminals live through what ends browsers and Node programs by name, and through output that the terminal
// library fails on? All of it runs in a process space of its own: node bench/survival.mjs
import { readdirSync, readFileSync } from 'node:fs';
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

ensureDisplay();
const ids = ['shell', 'a', 'b', 'c', 'd', 'e'];
const { port, home, stop } = await startApplication(ids, {
  agentType: 'claude',
  isFirstShell: true,
  prepare: installStandIn,
  apart: true,
});
let failures = 0;
try {
  while (terminals().filter((program) => program.startsWith('claude')).length < ids.length - 1)
    await sleep(200);
  const before = terminals().join();
  for (const command of COMMANDS) {
    await type(command);
    // The browser takes a moment to end, and to come back.
    await sleep(6_000);
    const holds = terminals().join() === before && (await answers());
    if (!holds) failures += 1;
    console.log(`${holds ? 'survived' : 'FAILED  '}  ${command}`);
    if (!holds) console.log(before, '→', terminals().join());
  }
} finally {
  await stop();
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
  const page = await Promise.race([firstPage(port), sleep(30_000)]);
  if (!page) throw new Error('There is no window any more');
  return page;
}
