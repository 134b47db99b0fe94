/*
 * Checks the connection to the board at its lowest level: finding it, running commands over ssh,
 * replacing files and giving operations their turns. Each test disturbs one thing, such as the
 * cable, the keys, the ssh settings or the room on a disk, and looks at what the caller is told
 * and what is left on the board. The box is shared, so a test puts back what the next ones need.
 * The last one leaves the cable out and has to stay last.
 */
import { execSync } from 'node:child_process';
import { lstatSync, readdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBoard, onBoard, withBoard } from '../../src/backend/board/link/boardOperation';
import { runOnBoard } from '../../src/backend/board/link/boardShell';
import { discover_ethernet_and_ssh } from '../../src/backend/board/link/discovery';
import {
  boardDigests,
  checkedWrite,
  installOnBoard,
  uploadStaged,
} from '../../src/backend/board/link/upload';
import { sha256Text } from '../../src/node/digest';
import { BoardBox, compileForBoard } from './box/boardBox.mjs';

let box: BoardBox;
beforeAll(async () => {
  // The small disk at /boot can be filled without touching the rest of the box.
  box = await BoardBox.start({ disks: { '/boot': '1m' } });
});
afterAll(() => box.dispose());

/**
 * The kernel prints two Tcp lines, the names and then the values, and the last one read wins. Its
 * seventh field counts the connections that were accepted since the start.
 */
const callsTaken = () => Number(box.run("awk '/^Tcp/ { n = $7 } END { print n }' /proc/net/snmp"));

test('the board is found and runs ARM programs; a poll needs no new login, and a reboot keeps the files', async () => {
  const found = await discover_ethernet_and_ssh();
  expect(found).toMatchObject({
    connected: true,
    ssh_target: box.address,
    hostname: 'board',
    eth2_state: 'up',
    silicon_gp_sr1_verified: true,
    clock_synced_from_host: false,
  });
  // The file now says down, yet the poll below must repeat the earlier answer with up: it uses
  // what is known and does not read the board again.
  box.write('/sys/class/net/eth2/operstate', 'down');
  // This computer may notice the new cable only after the first look.
  const ofHost = { carrier_status: expect.any(String), host_interface: expect.any(String) };
  expect(await discover_ethernet_and_ssh(false, true)).toEqual({ ...found, ...ofHost });
  // The login is the only call, beside that of the question itself.
  const calls = callsTaken();
  expect(await findBoard()).toMatchObject({ connected: true });
  expect(callsTaken() - calls).toBe(2);

  compileForBoard('#include <stdio.h>\nint main() { puts("hello"); }', box.path('/root/hello'));
  // The kernel draws a new id at each start, so a changed id proves that the box really restarted
  // and that the program outlived it.
  const bootId = () => box.run('cat /proc/sys/kernel/random/boot_id');
  const before = bootId();
  await box.reboot();
  expect(bootId()).not.toBe(before);
  expect(box.run('/root/hello')).toBe('hello');
});

test('a board that a poll has missed is there for who asks for it', async () => {
  // The miss of the poll must not be remembered: once the cable is back, the next caller who asks
  // gets a new look.
  box.cableOut();
  expect(await discover_ethernet_and_ssh(false, true)).toMatchObject({ connected: false });
  box.cableIn();
  expect(await findBoard()).toMatchObject({ connected: true });
});

test('a board that answers and lets nobody in is told from one that is not there', async () => {
  const keys = box.read('/etc/keys');
  // With no key accepted, the ssh server still answers but refuses the login, which is what
  // refused tells apart from a missing board.
  box.write('/etc/keys', '');
  expect(await discover_ethernet_and_ssh()).toMatchObject({
    connected: false,
    refused: true,
    error: expect.stringContaining('Permission denied'),
  });
  box.write('/etc/keys', keys);
});

test('a board with a new key is reached once the command that is told has been run', async () => {
  // The user's own public key is well formed but is not the board's, so ssh takes it for a changed
  // host key and refuses to connect.
  const own = readFileSync('/run/desk/.ssh/id_ed25519.pub', 'utf8');
  writeFileSync('/run/desk/.ssh/known_hosts', `${box.address} ${own}`);
  const error = String((await discover_ethernet_and_ssh()).error);
  expect(error).toContain('Host key verification failed.');
  // The pattern takes the command up to the end of its line. If the error names none, false is run
  // instead, which fails and ends the test.
  execSync(/ssh-keygen .*/.exec(error)?.[0] ?? 'false', { stdio: 'ignore' });
  expect(await discover_ethernet_and_ssh()).toMatchObject({ connected: true });
});

test("what ssh remarks, and the user's own forwardings, do not stand among the words of the board", async () => {
  const server = createServer();
  // Port 0 lets the system choose a free port. While the server holds it, ssh cannot forward from
  // it, and with these settings that would end the connection unless the forwardings are switched
  // off.
  await new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(undefined)));
  const address = server.address();
  const port = typeof address === 'object' && address?.port;
  const settings = readFileSync('/run/desk/.ssh/config', 'utf8');
  const forwardings = `LocalForward ${port} localhost:80\nExitOnForwardFailure yes\nForwardX11 yes`;
  // With an empty list of known hosts, ssh remarks that it has added the board. That remark must
  // not stand beside the why in stderr.
  writeFileSync('/run/desk/.ssh/config', `${settings}UserKnownHostsFile /dev/null\n${forwardings}\n`);
  const answer = await runOnBoard(box.address, 'echo why >&2; exit 3', { timeout: 30 });
  // The settings are put back before the expectation, so that a failure here does not spoil the
  // later tests.
  writeFileSync('/run/desk/.ssh/config', settings);
  server.close();
  expect(answer).toEqual({ rc: 3, stdout: '', stderr: 'why' });
});

test('a replaced file keeps its mode, and a link to it stays a link', async () => {
  // The apostrophe and the space in the name have to survive the shell on the board.
  box.write("/etc/it's real", 'old', 0o600);
  symlinkSync("it's real", box.path('/etc/link'));
  expect(await installOnBoard(box.address, 'new', '/etc/link')).toMatchObject({ rc: 0 });
  expect(lstatSync(box.path('/etc/link')).isSymbolicLink()).toBe(true);
  expect(statSync(box.path("/etc/it's real")).mode & 0o777).toBe(0o600);
  // A path that does not exist is left out of the map and does not make the call fail.
  expect(await boardDigests(box.address, ['/missing', "/etc/it's real"])).toEqual(
    new Map([["/etc/it's real", sha256Text('new')]]),
  );
});

test('neither a cut upload nor a full disk harms the old file or leaves anything behind', async () => {
  box.write('/boot/image', 'old');
  // Two of three bytes arrive while the digest is that of the whole text, as if the connection had
  // ended in the middle.
  const cut = { timeout: 30, input: Buffer.from('ne') };
  expect(await runOnBoard(box.address, checkedWrite('/boot/image', sha256Text('new')), cut)).toMatchObject({
    rc: 1,
    stderr: 'SHA-256 mismatch: /boot/image',
  });
  const free = box.fillDisk('/boot', 8192);
  expect(await installOnBoard(box.address, Buffer.alloc(20_000), '/boot/image')).toMatchObject({ rc: 1 });
  // When no digest can be made, the field carries the board's own error text instead.
  expect(await uploadStaged(box.address, Buffer.alloc(20_000), '/boot/.next')).toMatchObject({
    ok: false,
    boardSha256: expect.stringContaining('No space left'),
  });
  free();
  // The old image must be the only entry, so neither failed upload has left a partial file.
  expect(readdirSync(box.path('/boot'))).toEqual(['image']);
  expect(box.read('/boot/image')).toBe('old');
  // The same upload passes once there is room, so it was the full disk that stopped it.
  expect(await uploadStaged(box.address, Buffer.alloc(20_000), '/boot/.next')).toMatchObject({ ok: true });
});

test('operations take turns, and one inside another shares its turn and its discovery', async () => {
  const events: string[] = [];
  const operation = (name: string) =>
    onBoard(async (outer) => {
      events.push(`${name} begins`);
      // If the inner operation waited for a turn of its own, it would wait for the outer one,
      // which waits for it. Getting the very same object shows that no second discovery was made.
      await onBoard(async (inner) => {
        expect(inner).toBe(outer);
        // The command takes a moment on the board, in which the other operation could slip in if
        // turns were not kept.
        await runOnBoard(inner.ssh_target, 'true', { timeout: 30 });
      });
      events.push(`${name} ends`);
    });
  await withBoard(() => Promise.all([operation('a'), operation('b')]));
  expect(events).toEqual(['a begins', 'a ends', 'b begins', 'b ends']);
});

test('without the cable an operation is refused and does not run, and one that runs does not wait for its limit', async () => {
  const started = runOnBoard(box.address, 'touch /root/started; sleep 100', { timeout: 60 });
  // The cable is pulled only when the file shows that the command is running; otherwise the login
  // might fail instead.
  await expect.poll(() => box.has('/root/started')).toBe(true);
  box.cableOut();
  expect(await findBoard()).toMatchObject({ connected: false, ssh_target: null });
  // The callback would fail with its own words, so the error about the connection proves that it
  // was not called.
  const answer = await onBoard(() => Promise.reject(new Error('It ran.')));
  expect(String(answer.error)).toContain('Could not reach board over SSH.');
  // ssh gives 255 for its own errors, here the lost connection, and not for the end of the sleep.
  expect(await started).toMatchObject({ rc: 255 });
});
