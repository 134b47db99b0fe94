/*
 * Lets two people deploy to one board through the board tool, each in a process that sees its own
 * machine id, and checks who may replace whose program and how simultaneous deploys queue. The
 * projects are git clones of one template, told apart by their origin. The tests run in order on
 * the same box and folder: the second one uses the `pump` clone of the first, and the third
 * deploys project `one` from the second.
 */
import { execFileSync, spawn } from 'node:child_process';
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { json, text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sha256Text } from '../../src/node/digest';
import { BoardBox } from './box/boardBox.mjs';
import { sampleService, writeServiceProject } from './box/sampleProject.mjs';

// Two people at one board, whose computers have the same name, with agents that use the board tool.

const SCRIPTS = '.agents/skills/phyboard-am64x/scripts';

let box: BoardBox;
const folder = '/run/desk/people';
const at = (name: string) => join(folder, name);

beforeAll(async () => {
  box = await BoardBox.start({ oneLogin: true });
  mkdirSync(at(SCRIPTS), { recursive: true });
  cpSync(`${SCRIPTS}/board_tool.mjs`, at(`${SCRIPTS}/board_tool.mjs`));
  // The machine id is 32 characters long, so `ann` becomes those three letters and 29 zeros. It is
  // what distinguishes the two computers.
  for (const person of ['ann', 'bob']) writeFileSync(at(`${person}.id`), person.padEnd(32, '0'));
  writeServiceProject(at('template'), 1, { configs: [] });
  git('template', 'init', '-b', 'main');
  git('template', 'add', '.');
  git('template', 'commit', '-m', 'first');
});
afterAll(async () => {
  await box.dispose();
  rmSync(folder, { recursive: true });
});

function git(name: string, ...words: string[]): void {
  // The identity is given on the command line, so committing works on a machine where git has none
  // configured.
  const author = ['-c', 'user.name=a', '-c', 'user.email=a@b'];
  execFileSync('git', [...author, ...words], { cwd: at(name), stdio: 'pipe' });
}

function clone(name: string, origin: string): void {
  // Cloning needs no network because the real source is the local template; the origin is
  // rewritten afterwards and is never contacted here.
  git('.', 'clone', 'template', name);
  git(name, 'remote', 'set-url', 'origin', origin);
}

/** Starts the board tool on the computer of a person. */
function start(person: string, line: string) {
  // `unshare -m` gives the process its own mounts, so the replaced machine id is visible to it
  // alone. `sh -c` passes the id file as `$0`. With `exec` the tool takes the shell's place, so a
  // signal sent to the returned process reaches the tool itself.
  const script = `mount --bind "$0" /etc/machine-id && exec ${line}`;
  return spawn('unshare', ['-m', 'sh', '-c', script, at(`${person}.id`)], { cwd: folder });
}

const startDeploy = (person: string, name: string) =>
  start(person, `node ${SCRIPTS}/board_tool.mjs app-deploy --project ${at(name)}`);

async function deploy(person: string, name: string) {
  const answer = JSON.parse(await text(startDeploy(person, name).stdout));
  // An answer without results, such as a refusal of the whole call, is handed on as it is.
  return answer.results?.[0] ?? answer;
}

const registered = (): { id: string; host_sha256: string }[] =>
  JSON.parse(box.read('/var/lib/brenvik/registry.json')).applications;

/** Who works on the board or waits for it. */
const queue = () => box.run('find /tmp -name ".kest-*"');

test('a program is replaced by its own project only, or by who was given it', async () => {
  // The first two origins are the SSH and the HTTPS form of the same repository and have to count
  // as one project; `valve` is another one.
  clone('pump', 'git@example.com:team/pump.git');
  clone('colleague', 'https://example.com/team/pump');
  clone('valve', 'https://example.com/team/valve');
  expect(await deploy('ann', 'pump')).toMatchObject({ ok: true });
  expect(await deploy('bob', 'colleague')).toMatchObject({ ok: true });
  const before = registered();
  for (const person of ['ann', 'bob']) {
    const { ok, error } = await deploy(person, 'valve');
    expect([ok, error]).toEqual([false, expect.stringContaining(at('colleague'))]);
  }
  expect(registered()).toEqual(before);

  const { error } = await deploy('bob', 'valve');
  // The refusal contains the command that hands the program over, so everything from `node ` on is
  // run as written. Reading the output to its end waits for the command before the next deploy.
  await text(start('bob', error.slice(error.indexOf('node '))).stdout);
  expect(await deploy('bob', 'valve')).toMatchObject({ ok: true });
  expect(await deploy('ann', 'pump')).toMatchObject({ ok: false });
});

test('deploys at the same moment come one after the other', async () => {
  const names = ['one', 'two', 'three'];
  // A worktree is another folder of the same repository, so `pump` and `task` may both deploy the
  // application `shared`.
  git('pump', 'worktree', 'add', at('task'));
  for (const [index, name] of names.entries()) {
    // The index gives each service a port of its own: `one` gets 9000, `two` 9001 and `three`
    // 9002.
    const changes = { id: name, target_bin_path: `/tmp/brenvik/${name}`, args: [`${9000 + index}`, name] };
    writeServiceProject(at(name), 1, { ...changes, configs: [], health_check: {} });
  }
  const shared = { id: 'shared', target_bin_path: '/tmp/brenvik/shared', args: ['9009', 'x'] };
  writeServiceProject(at('pump'), 1, { ...shared, configs: [], health_check: {} });
  writeServiceProject(at('task'), 2, { ...shared, configs: [], health_check: {} });
  const all = await Promise.all([...names, 'pump', 'task'].map((name) => deploy('ann', name)));
  expect(all).toMatchObject(all.map(() => ({ ok: true, run_state: 'running' })));
  expect(registered().map(({ id }) => id)).toEqual(expect.arrayContaining([...names, 'shared']));
  // Either version of `shared` may have come last. The running service tells which one did, and
  // the registry must hold the digest of that same program.
  const answer = await fetch(`http://${box.address}:9009`).then((response) => response.text());
  const runs = sha256Text(readFileSync(sampleService(answer.startsWith('v1') ? 1 : 2)));
  expect(registered()).toContainEqual(expect.objectContaining({ id: 'shared', host_sha256: runs }));
  expect(queue()).toBe('');
});

test('who waits for long is told for whom, and nobody waits for a computer that sleeps', async () => {
  const slow = { id: 'slow', target_bin_path: '/tmp/brenvik/slow', args: [], configs: [], health_check: {} };
  writeServiceProject(at('slow'), 1, slow);
  // On SIGTERM the script sleeps for 12 seconds before it exits, so replacing it keeps the board
  // occupied long enough for another deploy to wait.
  writeFileSync(at('slow/program'), `#!/bin/sh\ntrap 'sleep 12; exit' TERM\nwhile :; do sleep 0.1; done\n`);
  expect(await deploy('ann', 'slow')).toMatchObject({ ok: true });

  const sleeper = startDeploy('ann', 'slow');
  // The first deploy must have its mark on the board before the second starts, or the second would
  // find nobody to wait for.
  await expect.poll(queue).not.toBe('');
  const waiting = startDeploy('ann', 'one');
  // The first words on stderr show that the second deploy is waiting. Only then is the first one
  // frozen: it still exists but does nothing more, as on a computer that sleeps.
  waiting.stderr.once('data', () => sleeper.kill('SIGSTOP'));
  const [answer, told] = await Promise.all([json(waiting.stdout), text(waiting.stderr)]);
  // A stopped process does not handle other signals until it is continued, but SIGKILL ends it all
  // the same.
  sleeper.kill('SIGKILL');
  expect(answer).toMatchObject({ ok: true });
  expect(told).toContain('Waiting for the board: deploy of slow from ');
});
