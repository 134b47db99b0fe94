import { readFileSync } from 'node:fs';
import { isPidAlive } from '../../../node/process/processes';
import { listFolder } from '../../paths/listFolder';

/** The process group of a pump, its program and all that this has started. It may outlive the first two. */
export class PumpGroup {
  /** Nothing once the group has been seen empty: its id may then become another's. */
  private id: number | undefined;
  private lastMember = '';

  constructor(
    pumpPid: number | undefined,
    private readonly isPumpRunning: () => boolean,
  ) {
    this.id = process.platform === 'win32' ? undefined : pumpPid;
  }

  isAlive(): boolean {
    if (this.id !== undefined && !this.isPumpRunning() && !this.hasMember(this.id)) this.id = undefined;
    return this.id !== undefined;
  }

  /** Answers whether there was anybody to get it. */
  signal(signal: NodeJS.Signals): boolean {
    return this.isAlive() && this.id !== undefined && send(-this.id, signal);
  }

  private hasMember(id: number): boolean {
    // A process with the id of the pump that has ended is a stranger, and so is its group.
    if (isPidAlive(id) || !send(-id, 0)) return false;
    if (process.platform !== 'linux' || runsInGroup(this.lastMember, id)) return true;
    // Orphans that have ended count as members until they are collected, which in a container may be never.
    this.lastMember = listFolder('/proc').find(({ name }) => runsInGroup(name, id))?.name ?? '';
    return this.lastMember !== '';
  }
}

function runsInGroup(pid: string, group: number): boolean {
  if (!/^\d+$/.test(pid)) return false;
  try {
    const facts = readFileSync(`/proc/${pid}/stat`, 'utf8');
    const [state, , groupId] = facts.slice(facts.lastIndexOf(')') + 2).split(' ');
    return state !== 'Z' && Number(groupId) === group;
  } catch {
    return false;
  }
}

export function send(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, signal);
  } catch {
    return false;
  }
}
