/*
 * Runs the backend's board functions, and the Python tool a project carries, against one box whose
 * LEDs, buses and registry are plain files that the tests can set and read. The box and the
 * workbench folder are shared and the tests build on each other: the profile is provisioned first,
 * the twin then installs the agent, and later tests replace that agent, deploy programs and damage
 * the registry. Several of them leave the box changed, so their order matters. The board is
 * switched off near the end, and what follows uses only this computer.
 */
import { execFile } from 'node:child_process';
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { app_control } from '../../src/backend/board/apps/control';
import { board_actuate } from '../../src/backend/board/hardware/actuation';
import { ensure_board_agent } from '../../src/backend/board/hardware/agent';
import { board_inventory, managedApps } from '../../src/backend/board/hardware/inventory';
import { blink_identify, restore_safe_state } from '../../src/backend/board/hardware/leds';
import { provision_board_profile, pull_board_profile } from '../../src/backend/board/hardware/profile';
import { validate_board_profile } from '../../src/backend/board/hardware/profileValidation';
import { generate_run_report, runRecordFolder } from '../../src/backend/board/hardware/runReport';
import { board_twin } from '../../src/backend/board/hardware/twin';
import { verify_language_build_and_deploy } from '../../src/backend/board/toolchains/languageVerification';
import { backendState, setRepoRoot } from '../../src/backend/context';
import { projectTree } from '../../src/backend/paths/projectTree.fixture';
import { summarizeRunRecord } from '../../src/backend/projects/runRecord';
import { withLanguageMetadata } from '../../src/shared/language/authoredText';
import { BoardBox } from './box/boardBox.mjs';
import { readLeds, setLeds, workbenchRoot } from './workbenchRoot';

const AGENT = '/usr/local/bin/ipc-board-agent';

let box: BoardBox;
let root: string;
beforeAll(async () => {
  const workbench = workbenchRoot();
  root = workbench.root;
  // The backend functions run in this process, so the search path and the repository root are set
  // here for all the tests.
  process.env.PATH = workbench.PATH;
  setRepoRoot(root);
  // The profile folder lies on a small disk of its own, so that a test can fill it without taking
  // room from the rest of the box.
  box = await BoardBox.start({ disks: { '/usr/share/ipc-profile': '4m' }, oneLogin: true });
  // These are the values that restoring the safe state reads back, so the tests begin from the
  // safe state.
  setLeds(box, 0, 0, 0, 255, 255);
});
afterAll(() => box.dispose());

/** The tool as a project has it: its two files, and nothing beside them. */
function boardTool(...args: string[]): Promise<{ status: unknown; output: string }> {
  const scripts = projectTree({});
  cpSync(join(root, '.agents/skills/phyboard-am64x/scripts'), scripts, { recursive: true });
  // The copied scripts lie outside the workbench, so the variable tells them which repository to
  // work on.
  const options = { cwd: scripts, env: { ...process.env, KEST_REPO_ROOT: root } };
  return new Promise((resolve) => {
    // The promise resolves on failure too, since tests look at the status of failing commands. No
    // error gives 0, a failing command gives its exit code, and one that cannot be started gives a
    // text such as ENOENT, hence the unknown type.
    execFile('python3', ['board_tool.py', ...args], options, (error, output) =>
      resolve({ status: error?.code ?? 0, output }),
    );
  });
}

/**
 * Writes a report and summarizes the file that was written, not the answer. A failed report gives
 * an empty text, so expectations on the record then fail.
 */
async function readRunRecord(appId: string) {
  const answer = await generate_run_report(appId);
  const text = answer.ok ? readFileSync(answer.report_path, 'utf8') : '';
  return { text, ...summarizeRunRecord('', text) };
}

test('the identification gives the LED its colour back, and the safe state is read back', async () => {
  // All five values differ from the safe state, so a blink that ended by restoring that state,
  // instead of the colour it found, would be noticed. The last two must stay 0 throughout.
  setLeds(box, 1, 2, 3, 0, 0);
  expect(await blink_identify()).toMatchObject({ ok: true, output: 'RESTORED=1,2,3' });
  expect(readLeds(box)).toEqual([1, 2, 3, 0, 0]);
  expect(await restore_safe_state()).toEqual({ ok: true, leds: '0 0 0 255 255', error: null });
});

test('the profile is provisioned once, and an upload that does not fit leaves the old file', async () => {
  // Nothing has been provisioned yet, so this has to stand before the first provisioning.
  expect(await pull_board_profile()).toMatchObject({ ok: false, installed: false });
  expect(await provision_board_profile()).toMatchObject({
    ok: true,
    profile: { profile_id: 'phytec.phyboard-am64x-alpha.linux' },
    onboard_files_present: {
      '/usr/share/ipc-profile/board-top.png': true,
      '/sys/bus/i2c/devices/2-0050/eeprom': false,
    },
  });
  expect(await validate_board_profile('', true)).toMatchObject({
    ok: true,
    target_verification: { '/sys/class/leds/rgb-red': true, '/usr/share/ipc-profile/headers/x27.svg': true },
  });

  const picture = '/usr/share/ipc-profile/headers/x27.svg';
  // A file put in place by a rename has another inode number. The same number afterwards shows
  // that the profile was not replaced, which equal contents alone could not show.
  const [drawing, { ino }] = [box.read(picture), statSync(box.path('/etc/ipc-profile.json'))];
  // The spaces change the drawing, so it has to be sent again, and make it more than 50,000 bytes
  // long, too much for the filled disk.
  appendFileSync(join(root, '.agents/skills/phyboard-am64x/resources/headers/x27.svg'), ' '.repeat(50_000));
  const free = box.fillDisk('/usr/share/ipc-profile', 20_000);
  expect(withLanguageMetadata(await provision_board_profile())).toMatchObject({
    error: `Failed to upload ${picture}`,
  });
  // The room is given back before the comparison, so that later tests can write to this disk
  // again.
  free();
  expect(box.read(picture)).toBe(drawing);
  expect(statSync(box.path('/etc/ipc-profile.json')).ino).toBe(ino);
});

test('the first look at the twin installs the agent, whose port only reads', async () => {
  // The twin is read from such files: one processor in state running makes the count 1, and the
  // mere presence of the empty eeprom file makes has_eeprom true.
  box.write('/sys/class/remoteproc/remoteproc0/name', '5000000.m4fss\n');
  box.write('/sys/class/remoteproc/remoteproc0/state', 'running\n');
  box.write('/sys/bus/i2c/devices/2-0050/eeprom', '');
  expect(await board_twin()).toMatchObject({
    ok: true,
    connected: true,
    system: { hostname: 'board' },
    profile: JSON.parse(box.read('/etc/ipc-profile.json')),
    live: {
      leds: { length: 5 },
      interfaces: [{ name: 'eth2', up: true }],
      i2c_devices: [{ id: '2-0050', has_eeprom: true }],
      remoteproc_running_count: 1,
      x27_svg: expect.stringContaining('<svg'),
    },
  });
  const port = `http://${box.address}:8773`;
  // The daemon may need a moment before it answers on its port, so the first good answer is polled
  // for. Only then does the refusal of POST with 405 say something about the method.
  await expect.poll(() => fetch(`${port}/twin`).then((answer) => answer.json())).toMatchObject({ ok: true });
  expect((await fetch(`${port}/twin`, { method: 'POST' })).status).toBe(405);
});

test('an agent of another version is replaced, even when its daemon will not end', async () => {
  // The process id stands for the daemon: while it stays the same, the second look has neither
  // uploaded nor restarted anything.
  const daemon = box.run('pidof ipc-board-agent');
  expect(await ensure_board_agent()).toMatchObject({ ok: true, uploaded: false, daemon_running: true });
  expect(box.run('pidof ipc-board-agent')).toBe(daemon);

  // A stopped process does not act on an ordinary request to end; only SIGKILL takes effect. The
  // file is removed before it is written anew, because Linux refuses to write into a program that
  // is running.
  box.run(`kill -STOP ${daemon}; rm ${AGENT}; echo old > ${AGENT}`);
  expect(await ensure_board_agent()).toMatchObject({ ok: true, uploaded: true, daemon_running: true });
  // The command can print several ids, so the old one is looked for in the whole list.
  expect(box.run('pidof ipc-board-agent').split(' ')).not.toContain(daemon);

  // Three separate processes find the wrong agent at the same moment, and each must end with a
  // running daemon although the others are replacing it too.
  box.run(`rm ${AGENT}; echo old > ${AGENT}`);
  const several = await Promise.all([1, 2, 3].map(() => boardTool('ensure-board-agent')));
  expect(several.map(({ output }) => JSON.parse(output))).toMatchObject(
    several.map(() => ({ ok: true, daemon_running: true })),
  );
});

test('LEDs and buttons are driven, and no name leads out of the LEDs', async () => {
  // A brightness above the range is cut to the highest value, so 300 becomes 255, and only the
  // first of the five LEDs changes.
  expect(await board_actuate({ led: 'rgb-red', brightness: 300 })).toMatchObject({
    ok: true,
    brightness: 255,
  });
  expect(readLeds(box)).toEqual([255, 0, 0, 255, 255]);
  // From /sys/class/leds, three steps up lead to the root, so the name below would reach
  // /tmp/brightness. The file is put there so that a write through that path would be seen.
  box.write('/tmp/brightness', 'mine');
  expect(await board_actuate({ led: '../../../tmp', brightness: 1 })).toMatchObject({ ok: false });
  expect(box.read('/tmp/brightness')).toBe('mine');

  // The button is named in small letters and reported in capitals. One simulated press makes two
  // events, numbered 1 and 2, which holds only while this daemon has seen no press before.
  await board_actuate({ action: 'simulate_button', button: 's8' });
  const events = ['pressed', 'released'].map((state, index) => ({ seq: index + 1, button: 'S8', state }));
  expect(await board_twin()).toMatchObject({ live: { buttons: { recent_events: events } } });
  await board_actuate({ action: 'set_led', safe_state: true });
  expect(readLeds(box)).toEqual([0, 0, 0, 255, 255]);
});

test("the tool deploys the sample; inventory and run record tell it from the factory's and a stranger's", async () => {
  const deploy = await boardTool('app-deploy');
  expect(JSON.parse(deploy.output)).toMatchObject({ ok: true });
  // Both files lie beside each other, but only one is named in a package list. The list has two
  // lines, hence two factory files from one package, and the file that no list names counts as a
  // stranger's.
  for (const name of ['packaged', 'stranger']) box.write(`/usr/local/bin/${name}`, '#!/bin/sh', 0o755);
  box.write('/var/lib/opkg/info/tools.list', '/usr/local/bin/packaged\t0100755\n/etc/tools.conf\n');
  const project_folders = expect.arrayContaining([join(root, 'examples/dual-ui')]);
  const service = { id: 'am64x-device-service', running: true, sync_state: 'in_sync', project_folders };
  // The box has its own tools in /opt.
  const strangers = [{ name: 'stranger', running: false }, { path: '/opt/bin/busybox' }];
  expect(await board_inventory()).toMatchObject({
    summary: { opkg_factory_file_count: 2, opkg_package_count: 1 },
    categories: { managed_apps: [service], unmanaged_external: strangers },
  });
  const record = await readRunRecord('am64x-device-service');
  expect(record).toMatchObject({ verdict: 'pass', rows: { length: 18 } });
  // sha256sum prints the digest first, so its 64 characters are cut out and looked for in the
  // record. The record must speak of the file on the board.
  expect(record.text).toContain(box.run('sha256sum < /tmp/brenvik/am64x-device-service').slice(0, 64));
  // With the green LED on, the board is not in the safe state, and the same program no longer gets
  // a pass. The LEDs are set back afterwards.
  setLeds(box, 0, 255, 0, 255, 255);
  expect(await readRunRecord('am64x-device-service')).toMatchObject({ verdict: '`unknown`' });
  setLeds(box, 0, 0, 0, 255, 255);

  // The one on the board was built by a project that has a namesake.
  const output = 'target/aarch64-unknown-linux-musl/release/am64x-device-service';
  const sample = join(root, 'examples/dual-ui', output);
  const path = projectTree({});
  // The project gets a copy of the artifact while it still equals the one on the board. Appending
  // to the sample afterwards makes the two differ, so in_sync can come only from the registered
  // project's copy.
  cpSync(sample, join(path, output));
  mkdirSync(dirname(backendState.STUDIO_STATE_FILE), { recursive: true });
  writeFileSync(backendState.STUDIO_STATE_FILE, JSON.stringify({ projects: [{ id: 'own', path }] }));
  appendFileSync(sample, 'newer');
  const own = { sync_state: 'in_sync', host_artifact_path: join(path, output) };
  expect(await board_inventory()).toMatchObject({ categories: { managed_apps: [own] } });
  // Without the registered project only the changed sample is left to compare with, so the same
  // program on the board now counts as outdated.
  rmSync(backendState.STUDIO_STATE_FILE);
  expect(await board_inventory()).toMatchObject({
    categories: { managed_apps: [{ sync_state: 'outdated' }] },
  });

  // The program is stopped before its file is removed. Its entry in the registry remains, so the
  // inventory goes on listing it, as missing.
  expect((await boardTool('app-ctl', '--action=stop', '--app', service.id)).status).toBe(0);
  rmSync(box.path('/tmp/brenvik/am64x-device-service'));
  expect(await board_inventory()).toMatchObject({
    categories: { managed_apps: [{ running: false, sync_state: 'missing' }] },
  });
});

test('a language passes when its program has driven the LEDs, and only then', async () => {
  expect(await verify_language_build_and_deploy('C')).toMatchObject({
    ok: true,
    results: [
      {
        elf_file_info: expect.stringContaining('aarch64'),
        hardware_verification: { led_active_readback: '0 255 80' },
      },
    ],
  });
  // The program still builds and writes its LEDs, but the safe state can no longer be confirmed,
  // and that alone makes the result fail. The LED is not put back, so tests that read all five
  // from the box must stand before this one.
  rmSync(box.path('/sys/class/leds/user-led1'), { recursive: true });
  expect(await verify_language_build_and_deploy('rust')).toMatchObject({
    ok: false,
    results: [
      { exit_code: 0, hardware_verification: { led_write_verified: true, safe_state_restored: false } },
    ],
  });
});

test('where no agent can be built, the answer says why, and the applications are told as before', async () => {
  // The inventory test removed this program from the board, so it is deployed again.
  await boardTool('app-deploy');
  for (const id of ['by-hand', 'ended']) {
    const target_path = `/srv/${id}`;
    // The script waits for a long sleep, so it is still running when it is adopted.
    box.write(target_path, '#!/bin/sh\nsleep 600 & wait', 0o755);
    box.run(`nohup ${target_path} >/dev/null 2>&1 </dev/null & true`);
    await app_control({ action: 'adopt', target_path });
  }
  await app_control({ action: 'stop', app_id: 'ended' });
  await app_control({ action: 'promote-systemd', app_id: 'am64x-device-service' });
  // What is told with the agent becomes the expectation without it. The size is taken out because
  // it is not compared.
  const told = managedApps(await board_inventory()).map(({ size_bytes: _, ...app }) => app);
  expect(told.map(({ running }) => running)).toEqual([true, true, false]);

  // The real cargo is put aside and a script that always fails takes its place. With the agent
  // removed as well, it has to be built, and the script's words must show up in the answer. The
  // last line of the test puts cargo back.
  const cargo = join(root, 'bin/cargo');
  renameSync(cargo, `${cargo}.kept`);
  writeFileSync(cargo, '#!/bin/sh\necho no compiler >&2; exit 1', { mode: 0o755 });
  rmSync(box.path(AGENT));
  const failed = { ok: false, connected: true, ssh_target: expect.any(String) };
  const why = { ...failed, error: 'Failed building ipc-board-agent: no compiler' };
  const inventory = async () => withLanguageMetadata(await board_inventory());
  expect(await inventory()).toMatchObject({ ...why, categories: { managed_apps: told } });
  expect(withLanguageMetadata(await board_twin())).toMatchObject(why);

  // The registry is cut off in the middle of its JSON, so no applications can be told. toEqual
  // instead of toMatchObject makes sure that the answer then has no categories.
  box.write('/var/lib/brenvik/registry.json', '{ "applications"');
  expect(await inventory()).toEqual({ ...why, _kestMessages: expect.any(Array) });
  // Now an agent is there but fails when it is run, so its own words replace those of the failed
  // build.
  box.write(AGENT, '#!/bin/sh\necho out of memory >&2; exit 3', 0o755);
  expect(await inventory()).toEqual({ ...failed, error: 'out of memory' });
  renameSync(`${cargo}.kept`, cargo);
});

test('an odd entry on the board costs at most itself', async () => {
  const applications = [
    { id: 'kept', lang: 7, systemd_unit: null, note: 'mine' },
    { id: { name: 'odd' } },
    { id: '' },
    'odd',
  ];
  // This also replaces the broken registry that the test before left behind.
  box.write('/var/lib/brenvik/registry.json', JSON.stringify({ applications }));
  const { categories } = await board_inventory();
  // Matching an array compares its length too, so the three odd entries must be gone. Of the one
  // that is kept, only the lang that is no text is dropped; the null unit is allowed.
  expect(categories).toMatchObject({ managed_apps: [{ id: 'kept', systemd_unit: null, pid: null }] });
  expect(managedApps({ categories })[0]).not.toHaveProperty('lang');

  // Each odd value costs the smallest part that holds it: the first pin loses its voltage, the pin
  // without a number goes as a whole, and so do the LEDs that are no list and the header that is a
  // 7.
  const pins = [{ pin: 1, voltage_mv: 'none' }, { label: 'no number' }];
  const peripherals = { leds: 'none', buttons: ['mine'], disabled_in_dtb: [{ peripheral: [] }] };
  box.write('/etc/ipc-profile.json', JSON.stringify({ peripherals, expansion_headers: [7, { pins }] }));
  expect((await board_twin()).profile).toEqual({
    peripherals: { buttons: ['mine'], disabled_in_dtb: [] },
    expansion_headers: [{ pins: [{ pin: 1 }] }],
  });
});

test('without a board the twin is the profile, the record claims nothing, and the tool fails', async () => {
  await box.powerOff();
  expect(await board_twin()).toMatchObject({
    ok: true,
    mode: 'offline_profile',
    live: { leds: { length: 5 } },
  });
  const record = await readRunRecord('My App!');
  expect(record).toMatchObject({
    title: 'Hardware run record: phyBOARD-AM64x my-app verification',
    verdict: '`unknown`',
  });
  // With no board nothing was measured, so words that would claim a result must not appear, in
  // capitals or small letters.
  expect(record.text).not.toMatch(/`pass`|verified|exit status 0|Zero packet|5\.10\.120/i);
  const output = join(root, 'mine.md');
  // On the command line the user may name a file outside the record folder; the last test shows
  // that a caller who sets an allowed root may not.
  expect(await boardTool('generate-run-report', '--title', 'My run', '--output', output)).toMatchObject({
    status: 0,
  });
  expect(readFileSync(output, 'utf8')).toMatch(/^# Hardware run record: My run\n/);
  // An unknown command ends in the report of the steps, the first of which fails without a board.
  expect(await boardTool('no-such-command')).toMatchObject({
    status: 1,
    output: expect.stringContaining('[FAIL] Step 1: Hardware Connection & Identity\n       Error      : '),
  });
});

test('a record that is asked for from outside stays in its folder', async () => {
  const write = (output_path: string) =>
    generate_run_report({ output_path, allowed_output_root: runRecordFolder() });
  expect(await write('sub/r.md')).toMatchObject({ report_path: join(root, 'docs/runs/sub/r.md') });
  // The link leads from the record folder back to the repository, so out/r.md has no dots in it
  // and would still be written outside.
  symlinkSync(root, join(runRecordFolder(), 'out'));
  // The other paths climb out, are absolute, have another ending or are blank. The path is passed
  // as the message, so a failure names the one that got through.
  for (const path of ['../r.md', '/tmp/r.md', 'r.txt', ' ', 'out/r.md']) {
    expect(await write(path), path).toMatchObject({ ok: false });
  }
});
