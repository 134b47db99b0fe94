// A workbench with terminals of one project, in a folder of its own, for measurements.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { build } from '../scripts/build.mjs';

/** Runs the script again on a screen of its own where there is none. */
export function ensureDisplay() {
  if (process.env.DISPLAY) return;
  const args = ['-a', '--server-args=-screen 0 1600x1000x24', process.execPath, ...process.argv.slice(1)];
  process.exit(spawnSync('xvfb-run', args, { stdio: 'inherit' }).status ?? 1);
}

/**
 * One terminal for each of these ids; the first four are shown, and the first has the keyboard. They are shells,
 * unless an agent is named, whose program `prepare` puts into the folder that it is given; the first can stay one.
 * With `desktopStack` the project is a desktop program of that stack, and with `apart` the application sees no other
 * processes than its own.
 */
export async function startApplication(
  ids,
  { agentType = 'shell', isFirstShell = false, prepare, desktopStack, env, apart = false } = {},
) {
  await build();
  const home = mkdtempSync(join(tmpdir(), 'workbench-'));
  const folder = join(home, 'project');
  const typeOf = (id) => (isFirstShell && id === ids[0] ? 'shell' : agentType);
  writeWorkspace(home, folder, ids, typeOf, desktopStack);
  const tools = join(home, 'data', 'tools', 'bin');
  mkdirSync(tools, { recursive: true });
  prepare?.(tools);
  const port = 20_000 + (process.pid % 20_000);
  const main = fileURLToPath(new URL('../dist/core/main.js', import.meta.url));
  const command = [process.execPath, main, `--remote-debugging-port=${port}`];
  // The first process there takes no signals of its own kind, so that is a shell.
  if (apart) command.unshift(...OWN_PROCESSES, 'sh', '-c', '"$@"; exit', 'sh');
  const core = spawn(command[0], command.slice(1), {
    stdio: 'ignore',
    env: { ...process.env, ...env, HOME: home, KEST_TEST_USER_DATA: join(home, 'data') },
  });
  const exited = once(core, 'exit');
  const screenOf = (page) => {
    const screen = page.locator(`.terminal-sheet [data-session-id="${ids[0]}"] .xterm-rows`);
    return typeOf(ids[0]) === 'shell' ? screen.getByText('$') : screen;
  };
  let page = await firstPage(port);
  // An inspector that comes while the window loads its page may wait for that for ever; the next one does not.
  await screenOf(page)
    .waitFor({ timeout: 10_000 })
    .catch(async () => {
      await page.context().browser().close();
      page = await firstPage(port);
      await screenOf(page).waitFor();
    });
  const stop = async () => {
    core.kill(apart ? 'SIGKILL' : 'SIGTERM');
    await exited;
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  };
  return { core, page, port, home, folder, stop };
}

const OWN_PROCESSES = ['unshare', '--pid', '--fork', '--mount-proc', '--kill-child'];

/** A stand-in under the name of Claude Code. */
export function installStandIn(tools) {
  const agent = fileURLToPath(new URL('../test/standins/agent/agent.mjs', import.meta.url));
  const script = `#!/bin/sh\nexec '${process.execPath}' --title=claude '${agent}' claude "$@"\n`;
  writeFileSync(join(tools, 'claude'), script, { mode: 0o755 });
}

function writeWorkspace(home, path, ids, typeOf, lang) {
  for (const folder of [path, join(home, 'data', 'backend')]) mkdirSync(folder, { recursive: true });
  writeFileSync(join(home, '.bashrc'), "PS1='$ '\n");
  const workspace = {
    version: 1,
    layoutMode: 'grid-4',
    activeSessionId: ids[0],
    visiblePaneIds: ids.slice(0, 4),
    sessions: ids.map((id) => ({
      ...{ id, title: id, agentType: typeOf(id), cwd: path, projectFolder: path, projectId: 'project' },
      autoStartAgent: typeOf(id) !== 'shell',
      createdAt: 0,
    })),
  };
  const persona = lang ? 'kest-desktop' : 'kest-arm';
  const workspaces = { lastActivePersona: persona, workspaceByPersona: { [persona]: workspace } };
  writeFileSync(join(home, 'data', 'coding-area-workspace.json'), JSON.stringify(workspaces));
  const project = {
    id: 'project',
    name: 'project',
    path,
    lang,
    project_type: lang ? 'desktop-app' : 'arm-embedded-app',
  };
  writeFileSync(join(home, 'data', 'backend', 'studio-state.json'), JSON.stringify({ projects: [project] }));
}

export async function firstPage(port) {
  for (;;) {
    const inspector = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined);
    const pages = inspector?.contexts().flatMap((context) => context.pages()) ?? [];
    const page = pages.find((candidate) => candidate.url().includes('persona='));
    if (page) return page;
    await inspector?.close();
    await sleep(200);
  }
}
