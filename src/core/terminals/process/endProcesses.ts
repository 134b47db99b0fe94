import { setTimeout as sleep } from 'node:timers/promises';
import { type RunningProcess, readProcesses, signalProcess } from '../../../node/process/processes';
import { runCommand } from '../../../node/process/runCommand';

const GRACE_MS = 2000;
const CHECK_MS = 40;
const MOST_KILLS = 50;

/**
 * Ends everything that runs in terminals, given their shells' process ids: first a hang-up, which lets programs
 * save their state, then without asking. Background jobs count too. Resolves when nothing is left.
 */
export async function endTerminalProcesses(shells: ReadonlySet<number>): Promise<void> {
  if (shells.size === 0) return;
  const family = new Set(shells);
  const told = new Set<number>();
  let left = await membersOf(family);
  const deadline = Date.now() + GRACE_MS;
  // What the system itself holds up cannot be ended.
  for (let kills = 0; left.length > 0 && kills < MOST_KILLS; left = await membersOf(family)) {
    if (Date.now() > deadline) {
      // Some may have started others since they were listed, which the next look finds.
      for (const pid of left) signalProcess(pid, 'SIGKILL');
      kills += 1;
    }
    for (const pid of left.filter((pid) => !told.has(pid))) {
      told.add(pid);
      signalProcess(pid, 'SIGHUP');
      signalProcess(pid, 'SIGCONT');
    }
    await sleep(CHECK_MS);
  }
}

/**
 * The members of the family that run. Agents start their commands in sessions of their own, so children join too,
 * and stay when their parents have gone.
 */
async function membersOf(family: Set<number>): Promise<number[]> {
  const running = await listProcesses();
  addMembers(family, running);
  return running.map(({ pid }) => pid).filter((pid) => family.has(pid));
}

interface ListedProcess extends RunningProcess {
  /** Where the system names no sessions: what shares a terminal is of one. */
  terminal?: string;
}

export function addMembers(family: Set<number>, running: ListedProcess[]): void {
  const terminals = new Set<string>();
  for (let size = -1; size < family.size; ) {
    size = family.size;
    for (const { pid, parent, session = parent, terminal = '' } of running) {
      if (family.has(parent) || family.has(session) || terminals.has(terminal)) family.add(pid);
      if (family.has(pid) && terminal) terminals.add(terminal);
    }
  }
}

let listing: Promise<ListedProcess[]> | undefined;

/** Many terminals may close together: one look at all processes then serves them all. */
async function listProcesses(): Promise<ListedProcess[]> {
  // The one under way may have begun before the caller's youngest process did.
  await listing;
  listing ??= (process.platform === 'linux' ? readProcesses() : askPs()).finally(() => {
    listing = undefined;
  });
  return listing;
}

async function askPs(): Promise<ListedProcess[]> {
  return readPsTable((await runCommand(['ps', '-A', '-o', 'pid=,ppid=,tty='])).stdout);
}

export function readPsTable(table: string): ListedProcess[] {
  return table.split('\n').flatMap((line) => {
    const [pid, parent, tty = ''] = line.trim().split(/\s+/);
    const terminal = /^[?-]*$/.test(tty) ? undefined : tty;
    return pid && parent ? [{ pid: Number(pid), parent: Number(parent), terminal }] : [];
  });
}
