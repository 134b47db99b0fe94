import {
  appendFileSync,
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { replaceFileSync } from '../../../node/replaceFile';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import { AUTOPILOT_REPORT_LIMIT } from '../../../shared/autopilot/limits';

const TRIM_AT = 2 * AUTOPILOT_REPORT_LIMIT;

/** The Autopilot's report: one entry a line in a file, read once and then kept in memory. */
export class AutopilotLog {
  /** Oldest first. */
  private entries: AutopilotEntry[] | undefined;

  constructor(private readonly path: string) {}

  getPath(): string {
    return this.path;
  }

  load(): readonly AutopilotEntry[] {
    this.entries ??= readEntries(this.path);
    return this.entries;
  }

  append(entry: AutopilotEntry): void {
    const entries = [...this.load(), entry];
    const isTrimmed = entries.length > TRIM_AT;
    this.entries = isTrimmed ? entries.slice(-AUTOPILOT_REPORT_LIMIT) : entries;
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      if (isTrimmed) replaceFileSync(this.path, this.entries.map(lineOf).join(''), { mode: 0o600 });
      else appendLine(this.path, lineOf(entry));
    } catch (error) {
      console.warn('[Autopilot] Could not write report:', error);
    }
  }

  /** Newest first. */
  recent(limit = AUTOPILOT_REPORT_LIMIT): AutopilotEntry[] {
    return limit > 0 ? this.load().slice(-limit).reverse() : [];
  }

  clear(): void {
    this.entries = [];
    try {
      rmSync(this.path, { force: true });
    } catch {
      // The next entry is appended to the old ones, which are shown again after a restart.
    }
  }
}

const lineOf = (entry: AutopilotEntry) => `${JSON.stringify(entry)}\n`;

function readEntries(path: string): AutopilotEntry[] {
  try {
    return readFileSync(path, 'utf8').split('\n').flatMap(parseLine);
  } catch {
    return [];
  }
}

function parseLine(line: string): AutopilotEntry[] {
  try {
    const entry: AutopilotEntry | null = JSON.parse(line);
    return typeof entry?.id === 'string' ? [entry] : [];
  } catch {
    return [];
  }
}

/** A crash may have left a part of a line, which must not spoil the next one. */
function appendLine(path: string, line: string): void {
  const file = openSync(path, 'a+', 0o600);
  try {
    const { size } = fstatSync(file);
    const last = Buffer.alloc(1);
    if (size > 0) readSync(file, last, 0, 1, size - 1);
    const isWhole = size === 0 || last.toString() === '\n';
    appendFileSync(file, isWhole ? line : `\n${line}`);
  } finally {
    closeSync(file);
  }
}
