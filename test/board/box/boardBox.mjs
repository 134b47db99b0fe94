import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const SSH_OPTIONS = ['-o', 'StrictHostKeyChecking=accept-new', '-o', 'BatchMode=yes', '-o', 'LogLevel=error'];
const script = (name) => fileURLToPath(new URL(name, import.meta.url));

/**
 * A board in a box: a real sshd with BusyBox that runs real ARM programs, at the board's own address. It needs a desk:
 * a test file named `*.box.test.ts` has one, a script calls `ensureDesk()`. A desk has room for one board at a time.
 */
export class BoardBox {
  address = '169.254.45.100';
  /** Its files, as the desk sees them. */
  root = mkdtempSync('/run/desk/board-');
  #machine;
  #disks = [];
  #oneLogin = false;
  #login;

  /**
   * A new board that is switched on.
   * @param {object} [options]
   * @param {Record<string, string>} [options.disks] Folders that are small disks, such as `{ '/boot': '2m' }`.
   * @param {boolean} [options.oneLogin] All calls share one login, which makes them much quicker.
   */
  static async start({ disks = {}, oneLogin = false } = {}) {
    const box = new BoardBox();
    execFileSync('sh', [script('image.sh')], { cwd: box.root });
    for (const [folder, size] of Object.entries(disks)) {
      mkdirSync(box.path(folder), { recursive: true });
      execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size}`, 'none', box.path(folder)]);
      box.#disks.push(box.path(folder));
    }
    box.#oneLogin = oneLogin;
    await box.powerOn();
    return box;
  }

  /** @param {string} path on the board */
  path(path) {
    return join(this.root, path);
  }

  /** @param {string} path */
  has(path) {
    return existsSync(this.path(path));
  }

  /** @param {string} path */
  read(path) {
    return readFileSync(this.path(path), 'utf8');
  }

  /** @param {string} path @param {string | Uint8Array} content */
  write(path, content, mode = 0o644) {
    mkdirSync(dirname(this.path(path)), { recursive: true });
    writeFileSync(this.path(path), content, { mode });
  }

  /** Runs a command text in the board's shell, and answers its trimmed output. @param {string} command */
  run(command) {
    return execFileSync('ssh', [...SSH_OPTIONS, `root@${this.address}`, command], {
      encoding: 'utf8',
    }).trim();
  }

  cableOut() {
    this.#login?.kill();
    execFileSync('ip', ['link', 'set', 'cable', 'down']);
  }

  /** A poll that has missed the board meanwhile is remembered by the next ones for 10 s. */
  cableIn() {
    execFileSync('ip', ['link', 'set', 'cable', 'up']);
    this.#logIn();
  }

  /** Ends the board's side of every login, as a link does that breaks. */
  dropConnections() {
    const children = (pid) =>
      spawnSync('ps', ['-o', 'pid=,comm=', '--ppid', String(pid)], { encoding: 'utf8' }).stdout.matchAll(
        /(\d+) sshd/g,
      );
    const sessions = (pid) => [...children(pid)].flatMap(([, child]) => [child, ...sessions(child)]);
    const [, ...logins] = sessions(this.#machine.pid);
    if (logins.length > 0) spawnSync('sh', ['-c', `kill -KILL ${logins.join(' ')}`]);
    this.#logIn();
  }

  /** Leaves only so many bytes on one of the small disks, and answers what frees it again. @param {string} disk */
  fillDisk(disk, free = 0) {
    const filler = this.path(join(disk, '.filler'));
    spawnSync('sh', ['-c', 'cat /dev/zero > "$0"; truncate -s "-$1" "$0"', filler, String(free)]);
    return () => rmSync(filler);
  }

  async powerOn() {
    const machine = spawn('unshare', ['-nmupf', '--kill-child', 'sh', script('board.sh')], {
      cwd: this.root,
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    this.#machine = machine;
    await new Promise((resolve, reject) => {
      let log = '';
      machine.stderr.on('data', (part) => {
        log = `${log}${part}`.slice(-2000);
        if (log.includes('listening')) resolve(undefined);
      });
      machine.once('close', () => reject(new Error(`The board did not start: ${log}`)));
    });
    this.#logIn();
  }

  #logIn() {
    if (!this.#oneLogin) return;
    this.#login?.kill('SIGKILL');
    rmSync('/run/desk/login', { force: true });
    this.#login = spawn('ssh', [...SSH_OPTIONS, '-MN', `root@${this.address}`], { stdio: 'ignore' });
  }

  async powerOff() {
    const machine = this.#machine;
    this.#machine = undefined;
    if (!machine) return;
    if (this.#login?.kill()) await once(this.#login, 'exit');
    // Left to itself, the kernel takes seconds to remove the cable of a board that has gone.
    spawnSync('ip', ['link', 'delete', 'cable']);
    const ended = once(machine, 'close');
    machine.kill('SIGKILL');
    await ended;
    while (spawnSync('ip', ['link', 'show', 'cable']).status === 0) await sleep(20);
    for (const name of readdirSync(this.path('/run'))) {
      if (/\.(mainpid|asked)$/.test(name)) rmSync(this.path(`/run/${name}`));
    }
  }

  /** The files stay, the processes are gone, and the boot id is new. */
  async reboot() {
    await this.powerOff();
    await this.powerOn();
  }

  async dispose() {
    await this.powerOff();
    for (const disk of this.#disks.splice(0).reverse()) execFileSync('umount', ['-l', disk]);
    rmSync(this.root, { recursive: true, force: true });
  }
}

/**
 * Compiles C into a program for the board. In the box, gdb can only look into one that was made for this machine.
 * @param {string} source @param {string} output @param {{ forThisMachine?: boolean, flags?: string[] }} [options]
 */
export function compileForBoard(source, output, { forThisMachine = false, flags = [] } = {}) {
  mkdirSync(dirname(output), { recursive: true });
  const [compiler, ...linking] = forThisMachine ? ['cc'] : ['aarch64-linux-gnu-gcc', '-static'];
  execFileSync(compiler, [...linking, ...flags, '-x', 'c', '-', '-o', output], { input: source });
}
