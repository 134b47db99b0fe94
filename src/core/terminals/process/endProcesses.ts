import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { runCommand } from '../../../node/process/runCommand';
import { mapLimited } from '../../../shared/mapLimited';

const GRACE_MS = 2000;
const CHECK_MS = 40;
const FILES_AT_ONCE = 16;

/**
 * Ends everything that runs in terminals, given their shells' process ids: first a hang-up, which lets programs
 * save their state, then without asking. Background jobs count too. Resolves when nothing is left.
 */
export async function endTerminalProcesses(shells: ReadonlySet<number>): Promise<void> {
  if (shells.size === 0) return;
  const deadline = Date.now() + GRACE_MS;
  const family = new Set(shells);
  const told = new Set<number>();
  for (let left = await membersOf(family); left.length > 0; left = await membersOf(family)) {
    if (Date.now() > deadline) {
      for (const pid of left) signal(pid, 'SIGKILL');
      return;
    }
    for (const pid of left.filter((pid) => !told.has(pid))) {
      told.add(pid);
      signal(pid, 'SIGHUP');
      signal(pid, 'SIGCONT');
    }
    await sleep(CHECK_MS);
  }
}

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It has ended by itself.
  }
}

interface RunningProcess {
  pid: number;
  parent: number;
  /** The process that leads the session; in a terminal that is the shell. */
  session?: number;
}

/**
 * The members of the family that run. Agents start their commands in sessions of their own, so children join too,
 * and stay when their parents have gone.
 */
async function membersOf(family: Set<number>): Promise<number[]> {
  const running = await listProcesses();
  for (let size = -1; size < family.size; ) {
    size = family.size;
    for (const { pid, parent, session = parent } of running) {
      if (family.has(parent) || family.has(session)) family.add(pid);
    }
  }
  return running.map(({ pid }) => pid).filter((pid) => family.has(pid));
}

let listing: Promise<RunningProcess[]> | undefined;

/** Many terminals may close together: one look at all processes then serves them all. */
async function listProcesses(): Promise<RunningProcess[]> {
  // The one under way may have begun before the caller's youngest process did.
  await listing;
  listing ??= (process.platform === 'linux' ? readProcesses() : askPs()).finally(() => {
    listing = undefined;
  });
  return listing;
}

async function readProcesses(): Promise<RunningProcess[]> {
  const pids = (await readdir('/proc').catch(() => [])).filter((name) => /^\d+$/.test(name));
  const read = async (pid: string) => {
    const stat = await readFile(`/proc/${pid}/stat`, 'latin1').catch(() => '');
    const [state, parent, , session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const hasEnded = !state || state === 'Z';
    return hasEnded ? [] : [{ pid: Number(pid), parent: Number(parent), session: Number(session) }];
  };
  return (await mapLimited(pids, FILES_AT_ONCE, read)).flat();
}

async function askPs(): Promise<RunningProcess[]> {
  const { stdout: table } = await runCommand(['ps', '-A', '-o', 'pid=,ppid=']);
  return table.split('\n').flatMap((line) => {
    const [pid, parent] = line.trim().split(/\s+/).map(Number);
    return pid && parent ? [{ pid, parent }] : [];
  });
}
