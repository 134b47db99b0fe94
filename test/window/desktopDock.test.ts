/*
 * Takes a small server through start, restart, crash, failed checks and quit by the dock's own
 * controls, and compares what the dock says with the real processes, the served pages and the
 * agents' input. The setup writes two projects with the same files and gives both agent sessions
 * to the first. The tests form one story and cannot be reordered: the second crashes the server
 * that the first left running, and the later ones expect the command that the first typed.
 */
import type { ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { readTyped } from '../standins/inputLog';

// A web server's life in the desktop dock of the real application, beside two stand-in agents.

const SERVER = `
const greeting = process.argv[2] ?? 'Hello';
const server = require('node:http').createServer(function answer(request, response) {
  if (request.url === '/crash') throw new Error('No recipe for ' + greeting);
  response.setHeader('Content-Type', 'text/html');
  response.end('<h1>' + greeting + '</h1>');
});
server.listen(0, '127.0.0.1', () => console.log('Local: http://127.0.0.1:' + server.address().port + '/'));
`;
/**
 * The exit codes decide the outcome: `test` and `typecheck` fail, `build` passes.
 */
const SCRIPTS = {
  dev: 'node server.js',
  test: 'echo 1 of 3 failed; exit 1',
  build: 'echo built',
  // Newer versions of npm repeat the command beside its output.
  typecheck: `node -p "'error TS' + 2304"; exit 2`,
};

const logs = mkdtempSync(join(tmpdir(), 'pelm-typed-'));
let application: Application;
let core: ChildProcess;
let page: Page;
/** Where each agent works: one in the project's folder, one as in a worktree. */
let folders: Record<string, string>;

beforeAll(async () => {
  application = new Application({ AGENT_INPUT_LOG: join(logs, 'typed'), KEST_SKIP_ONBOARDING: '1' });
  const { home, userData } = application;
  installAgentTools(join(userData, 'tools', 'bin'));
  const kind = {
    project_type: 'desktop-app',
    target_profile: 'desktop.host-os.native',
    lang: 'ts-react-web',
  };
  // Both projects get the same files, so a difference between them in the dock comes from what was
  // done there.
  const projects = ['recipes', 'plants'].map((id) => ({ id, name: id, path: join(home, id), ...kind }));
  for (const { path } of projects) {
    write(join(path, 'server.js'), SERVER);
    write(join(path, 'package.json'), { scripts: SCRIPTS });
    // A setting for pnpm, about which npm complains.
    write(join(path, '.npmrc'), 'shamefully-hoist=true');
    write(join(path, 'ipc-deploy.json'), { targets: [{ id: 'web', ...kind }] });
  }
  write(join(userData, 'backend/studio-state.json'), { projects });
  // Both sessions belong to `recipes`, but codex sits two folders deeper. A relative path that is
  // right for claude would miss its file from there.
  folders = { claude: join(home, 'recipes'), codex: join(home, 'recipes/.worktrees/undo') };
  const sessions = Object.entries(folders).map(([id, cwd]) => {
    mkdirSync(cwd, { recursive: true });
    return { id, title: id, agentType: id, autoStartAgent: true, cwd, projectId: 'recipes' };
  });
  const workspace = { version: 1, layoutMode: 'split-2', visiblePaneIds: Object.keys(folders), sessions };
  write(join(userData, 'coding-area-workspace.json'), {
    lastActivePersona: 'kest-desktop',
    workspaceByPersona: { 'kest-desktop': { ...workspace, activeSessionId: 'claude' } },
  });
  core = await application.launch();
  page = await application.page('kest-desktop');
  await page.setViewportSize({ width: 1520, height: 940 });
  // Typing and sending to codex need its terminal, which is drawn after the page itself.
  await page.locator('[data-session-id="codex"] .xterm').waitFor();
});
afterAll(async () => {
  await application?.dispose();
  rmSync(logs, { recursive: true, force: true });
});

function write(file: string, content: string | object): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
}

const dock = (zone = 'bottom') => page.locator(`[data-tour-target="${zone}-dock"]`);
const press = (name: string, zone?: string) => dock(zone).getByRole('button', { name, exact: true }).click();
const tab = (name: string, zone?: string) => dock(zone).getByRole('tab', { name });
/**
 * Reads what is there now instead of waiting. Without an address it gives an empty string, on
 * which `fetch` fails and a surrounding poll tries again.
 */
const address = async (zone?: string) =>
  (await dock(zone).getByText('Local URL').locator('code').allInnerTexts())[0] ?? '';
/**
 * Looks up the address on every call, since the server listens on port 0 and so gets a port from
 * the system at each start.
 */
const served = (zone?: string) => async () => (await fetch(await address(zone))).text();
/**
 * Matching the start of the command leaves out a parent, such as a shell, that merely carries it
 * as an argument.
 */
const servers = () => application.commands().filter((command) => command.startsWith('node server.js'));
const typedInto = (agent: string) => readTyped(join(logs, 'typed'), agent);

test('a server starts, tells its address, and restarts with an edited command', async () => {
  await page.getByRole('button', { name: 'Deploy / Run' }).click();
  await expect.poll(served()).toBe('<h1>Hello</h1>');
  await tab('run RUNNING').waitFor();
  await page.getByText(/^proc:\d+$/).waitFor();

  await dock().getByRole('textbox').click();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('node server.js Sourdough');
  await press('Restart');
  await expect.poll(served()).toBe('<h1>Sourdough</h1>');
  // A restart has to end the old process. Two entries would mean that the first server still runs
  // behind the new one.
  expect(servers()).toHaveLength(1);

  await page.getByRole('button', { name: 'inspect', exact: true }).click();
  await dock('right').frameLocator('iframe').getByRole('heading', { name: 'Sourdough' }).waitFor();
  await press('Collapse Right Dock', 'right');
});

test('its crash leads each agent to a file that holds it, wherever the agent works', async () => {
  // The handler throws, which ends the server before it answers. The request therefore fails, and
  // that failure is expected. The address ends in a slash, so this asks for `/crash`.
  await fetch(`${await address()}crash`).catch(() => {});
  await tab('run ERROR').waitFor();
  for (const [agent, folder] of Object.entries(folders)) {
    await page.locator(`[data-session-id="${agent}"] .xterm`).click();
    await press('Send Failure to Agent');
    await dock().getByText(`Sent runtime diagnostic prompt to ${agent}.`).waitFor();
    // No carriage return may come before the last character, so the prompt is submitted once and
    // not in parts.
    await expect.poll(() => typedInto(agent)).toMatch(/^Local host run or check for `recipes` [^\r]+\r$/);
    // Without a match both names are empty. `resolve` then gives the folder itself, and reading
    // that fails the test.
    const [, context = '', log = ''] = /Read `(.+?)` and `(.+?)`/.exec(typedInto(agent)) ?? [];
    // Resolving against the agent's own folder opens the file as that agent would.
    for (const file of [context, log])
      expect(readFileSync(resolve(folder, file), 'utf8')).toContain('No recipe for Sourdough');
  }

  await tab('run').focus();
  await page.keyboard.press('ArrowRight');
  await tab('logs ERROR').waitFor();
  // The frame carries the name of the function that the server script passes to `createServer`.
  await dock().getByRole('listitem').filter({ hasText: 'at Server.answer' }).waitFor();
  await press('Clear Runtime Logs');
  await dock().getByText('No crash or failure recorded.').waitFor();
  await press('Run Crash / Runtime Diagnose');
  // The script builds this text from two pieces, so finding it proves that the output is shown and
  // not just the command.
  await dock().locator('pre', { hasText: 'error TS2304' }).waitFor();
});

test('a failed check shows its output, and nothing of it stands under another project', async () => {
  await tab('run').click();
  await press('Run Tests');
  await dock().locator('pre', { hasText: '1 of 3 failed' }).waitFor();
  await dock().getByText('FAIL', { exact: true }).waitFor();

  const open = (project: string) => page.locator('.sidebar').getByText(project, { exact: true }).click();
  await open('plants');
  // The untouched default shows that the dock has changed projects, which makes the single look at
  // its text below meaningful.
  await expect.poll(() => dock().getByRole('textbox').inputValue()).toBe('npm run dev');
  expect(await dock().innerText()).not.toMatch(/FAIL|Failure|Sourdough|Sent/);
  // No session belongs to `plants`, so there is no terminal to type into and the dock has to say
  // so.
  await dock().getByRole('button', { name: 'Run in Terminal' }).first().click();
  await dock().getByText('Nothing was typed: open a terminal first.').waitFor();
  await open('recipes');
  expect(await dock().getByRole('textbox').inputValue()).toBe('node server.js Sourdough');
});

test('a moved tab repeats no old request, and the quit leaves no process', async () => {
  await press('Move active panel to Right Dock');
  // The tab is drawn anew in the other dock. It must come up idle, without repeating the check or
  // the start asked for earlier.
  await tab('run IDLE', 'right').waitFor();
  await press('Build', 'right');
  await dock('right').getByText('PASS', { exact: true }).waitFor();
  // The build has had time to finish by now, so a server started again by the move would be in
  // this list.
  expect(servers()).toEqual([]);

  await press('Start', 'right');
  // Stops without waiting for an address, so the stop may meet a server that is still starting.
  await press('Stop', 'right');
  await tab('run IDLE', 'right').waitFor();
  expect(servers()).toEqual([]);
  // Enter in the command field is the other way to start, and it is tried once the button can be
  // used again.
  await dock('right').getByRole('button', { name: 'Start', disabled: false }).waitFor();
  await dock('right').getByRole('textbox').press('Enter');
  await expect.poll(served('right')).toBe('<h1>Sourdough</h1>');
  expect(servers()).toHaveLength(1);
  // The server is still up at this point, so the quit has a child process to take down with it.
  core.kill('SIGTERM');
  await application.ended();
});
