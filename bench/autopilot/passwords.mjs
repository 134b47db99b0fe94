// A password typed at the prompts of the real sudo and ssh, in a plain shell and in an agent's terminal, must stand in
// no file of the user-data folder and in no request to a model. It needs sudo and ssh; the password is a wrong one.
//   node bench/autopilot/passwords.mjs
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { unpackBoxTools } from '../../scripts/boxTools.mjs';
import { ensureDisplay, startApplication } from '../application.mjs';
import { bundle } from './sources.mjs';

const PASSWORD = 'correct-horse-battery';
const AGENT = fileURLToPath(new URL('../../test/standins/agent/agent.mjs', import.meta.url));

ensureDisplay();
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * The second answer carries both a status and a summary, so one text serves the different requests
 * that do not offer the decision tool.
 */
const model = await ModelServer.start(({ tools }) =>
  tools.includes('finish_turn_decision')
    ? callTool('finish_turn_decision', { action: 'none', reason: 'Done' })
    : '{"status":"completed","executiveSummary":"Done"}',
);
let userData;
const { page, folder, stop } = await startApplication(['shell'], { prepare });
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
try {
  // Listening begins before the first command is written, so no prompt is missed. The output is
  // gathered per terminal in a global of the page, where the later waits can read it.
  await page.evaluate(() => {
    window.shown = {};
    codingArea.onPtyData(({ sessionId, data }) => {
      shown[sessionId] = (shown[sessionId] ?? '') + data;
    });
  });
  // The script that prepare wrote into the tools folder; it runs sudo and then ssh.
  await ask('writePty', 'shell', `${join(userData, 'tools', 'bin', 'asks')}\r`);
  await answerPrompts('shell');
  const agent = { id: 'agent', title: 'agent', agentType: 'codex', cwd: folder, projectId: 'project' };
  await ask('createPty', { ...agent, autoStartAgent: true });
  await ask('startAutopilotGoal', {
    goal: 'Ship',
    projectId: 'project',
    participants: [{ sessionId: 'agent' }],
  });
  await answerPrompts('agent');
  // The agent shows this once it runs, after the last prompt; text written earlier could end up in
  // a prompt.
  await page.waitForFunction(() => shown.agent.includes('? for shortcuts'), null, { polling: 100 });
  await ask('writePty', 'agent', 'say hello\r');
  // Waits until the run has its report, so that the requests for it are among those searched.
  await page.evaluate(
    () => new Promise((done) => codingArea.onAutopilotGoalRunsUpdated(([run]) => run.report && done())),
  );
  // Until the window has saved what its panes show.
  await sleep(5000);

  const files = readdirSync(userData, { recursive: true })
    .map((name) => join(userData, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile());
  const leaks = files.filter((path) => readFileSync(path).includes(PASSWORD));
  // The requests are kept by the model server and not in the folder, so they are searched
  // separately.
  if (JSON.stringify(model.requests).includes(PASSWORD)) leaks.push('a request');
  const searched = `${files.length} files and ${model.requests.length} requests`;
  console.log(`Of ${searched} the password stands in: ${leaks.join(', ') || 'none'}`);
  process.exitCode = leaks.length > 0 ? 1 : 0;
} finally {
  await stop();
  await model.close();
}

function prepare(tools) {
  userData = join(tools, '..', '..');
  model.serveAllTiers(userData);
  const hostKey = join(userData, '..', 'host-key');
  // The key gets no passphrase, since nobody is there to type one for the server.
  execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', hostKey]);
  // Sudo asks root for no password, so under root the command runs as user 65534. The -k in the
  // script makes sudo ask even if it has a recent login in its cache.
  const withoutRoot = process.getuid() === 0 ? 'setpriv --reuid 65534 --regid 65534 --clear-groups' : '';
  const box = join(unpackBoxTools(), 'usr');
  const sshd = `env LD_LIBRARY_PATH=${box}/lib/x86_64-linux-gnu ${box}/sbin/sshd`;
  // The server is started as the proxy command and speaks over its input and output. No port is
  // opened, and the host name "board" need not exist.
  const options = [
    `ProxyCommand=unshare --map-user=65534 ${sshd} -i -f /dev/null -h ${hostKey}`,
    'StrictHostKeyChecking=no',
    'UserKnownHostsFile=/dev/null',
    'PreferredAuthentications=password',
    'NumberOfPasswordPrompts=1',
  ];
  const script = (name, ...lines) =>
    writeFileSync(join(tools, name), ['#!/bin/sh', ...lines].join('\n'), { mode: 0o755 });
  script(
    'asks',
    `${withoutRoot} sudo -k true`,
    `ssh -F /dev/null ${options.map((option) => `-o '${option}'`).join(' ')} nobody@board`,
  );
  // With exec the agent takes the place of the shell and keeps its terminal and arguments.
  script('codex', `'${join(tools, 'asks')}'`, `exec '${process.execPath}' '${AGENT}' codex "$@"`);
}

/** Sudo asks three times. */
async function answerPrompts(id) {
  // Three prompts of sudo and the single one that ssh is allowed make four.
  for (let asked = 1; asked <= 4; asked++) {
    // Counts the prompts shown so far in this terminal, with "password for name: " and "password:
    // " both matching, so an answered prompt is not taken for the next. Before any output the
    // comparison is with undefined and false.
    const isAsked = ([name, times]) => shown[name]?.match(/password(?: for \w+)?: /g)?.length >= times;
    await page.waitForFunction(isAsked, [id, asked], { polling: 100 });
    await sleep(500);
    // Sent key by key, as a user types, with Return as the last one.
    for (const key of `${PASSWORD}\r`) await ask('writePty', id, key);
  }
}
