import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

const GRACE_MS = 2000;
const CHECK_MS = 40;

/**
 * Ends everything that runs in terminals, given their shells' process ids: first a hang-up, which lets programs
 * save their state, then without asking. Background jobs count too. Resolves when nothing is left.
 */
export async function endTerminalProcesses(shells: ReadonlySet<number>): Promise<void> {
  // On Windows the pseudo-terminal itself ends all programs of its console.
  if (shells.size === 0 || process.platform === 'win32') return;
  const deadline = Date.now() + GRACE_MS;
  const told = new Set<number>();
  for (let left = await processesOf(shells); left.length > 0; left = await processesOf(shells)) {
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

const processesOf = process.platform === 'linux' ? processesOfSessions : descendants;

/** A terminal's shell leads a session, to which all that is started in the terminal belongs. */
async function processesOfSessions(leaders: ReadonlySet<number>): Promise<number[]> {
  const pids = (await readdir('/proc').catch(() => [])).filter((name) => /^\d+$/.test(name));
  const members = await Promise.all(
    pids.map(async (pid) => {
      const stat = await readFile(`/proc/${pid}/stat`, 'latin1').catch(() => '');
      const [state, , , session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      return state !== 'Z' && leaders.has(Number(session)) ? [Number(pid)] : [];
    }),
  );
  return members.flat();
}

async function descendants(ancestors: ReadonlySet<number>): Promise<number[]> {
  const listing = await new Promise<string>((resolve) => {
    execFile('ps', ['-A', '-o', 'pid=,ppid='], (_error, stdout) => resolve(stdout));
  });
  const rows = listing.split('\n').map((line) => line.trim().split(/\s+/).map(Number));
  const found = new Set<number>();
  for (let size = -1; size < found.size; ) {
    size = found.size;
    for (const [pid = 0, parent = 0] of rows) {
      if (ancestors.has(pid) || ancestors.has(parent) || found.has(parent)) found.add(pid);
    }
  }
  return [...found];
}
