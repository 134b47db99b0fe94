/*
 * Checks that the report in memory and the one on disk agree, mostly by writing with one
 * `AutopilotLog` and reading with a fresh one, which must load the file.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import { AutopilotLog } from './autopilotLog';

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'report-'));
  // The folder "new" does not exist yet: the first append has to create it.
  path = join(folder, 'new', 'report.jsonl');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const entry = (id: string): AutopilotEntry => ({
  id,
  at: '',
  sessionId: 's',
  sessionTitle: 'Shop',
  agentType: 'claude',
  cwd: '/',
  kind: 'goal',
  outcome: 'reviewed',
  request: '',
  detail: '',
  reason: 'x',
  reviewer: 'rule',
});
/**
 * Each entry ends in a line break, so the split yields one empty piece too many.
 */
const lines = () => readFileSync(path, 'utf8').split('\n').length - 1;
const ids = (log: AutopilotLog, limit?: number) => log.recent(limit).map(({ id }) => id);

test('entries outlast the run, also behind a line that a crash cut short', () => {
  new AutopilotLog(path).append(entry('a'));
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // An empty line, JSON without an id and a cut line with no line break: all three are skipped,
  // and "b" must still start on a line of its own.
  writeFileSync(path, `${readFileSync(path, 'utf8')}\n{"no": "id"}\n{"id":"cut`);
  new AutopilotLog(path).append(entry('b'));
  const log = new AutopilotLog(path);
  expect(log.recent()).toEqual([entry('b'), entry('a')]);
  log.clear();
  expect([log.recent(), new AutopilotLog(path).recent()]).toEqual([[], []]);
});

test('a long report keeps its newest half', () => {
  const log = new AutopilotLog(path);
  for (let i = 1; i <= 1000; i++) log.append(entry(String(i)));
  expect([lines(), ids(log).length, ids(log, 2)]).toEqual([1000, 500, ['1000', '999']]);
  // Entry 1001 passes the mark of 1000, so the file is rewritten with the newest 500; entry 1002
  // is appended to these, which makes 501 lines.
  log.append(entry('1001'));
  log.append(entry('1002'));
  expect([lines(), ids(new AutopilotLog(path), 1)]).toEqual([501, ['1002']]);
});
