/*
 * Reads from Linux's /proc how much processor time a process and its descendants have used. Each
 * process becomes a row, the rows are narrowed to the family of the given ancestor, and the answer
 * maps name and number to seconds. It is a running total, so a caller who wants a span subtracts
 * two of them.
 */
import { readdirSync, readFileSync } from 'node:fs';

const TICKS_PER_SECOND = 100;

/** Seconds that this process, and each one that comes from it, has worked so far. */
export function processorTimes(ancestor) {
  const rows = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => readRow(pid));
  const family = new Set([ancestor]);
  // One pass in rising order finds grandchildren too, provided that a parent has a lower number
  // than its child.
  for (const { pid, parent } of rows.toSorted((a, b) => a.pid - b.pid))
    if (family.has(parent)) family.add(pid);
  return new Map(
    rows.filter(({ pid }) => family.has(pid)).map(({ pid, name, time }) => [`${name} ${pid}`, time]),
  );
}

function readRow(pid) {
  try {
    // The greedy match runs to the last bracket, as a program's name may hold spaces and brackets
    // itself. What follows starts at the state, so field 1 is the parent and 11 and 12 are user
    // and system time.
    const [, program, rest] = /\((.*)\) (.*)/s.exec(readFileSync(`/proc/${pid}/stat`, 'utf8')) ?? [];
    const [, type] =
      /--(?:utility-sub-)?type=([\w-]+)/.exec(readFileSync(`/proc/${pid}/cmdline`, 'utf8')) ?? [];
    const name = type ? `${program} ${type}` : program;
    const fields = rest.split(' ');
    const time = (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND;
    return [{ pid: Number(pid), parent: Number(fields[1]), name, time }];
  } catch {
    // A process can end between the listing and the read; it is left out.
    return [];
  }
}
