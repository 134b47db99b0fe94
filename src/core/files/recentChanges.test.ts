import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KeyValueFile } from './keyValueFile';

let folder: string;
let path: string;
let recent: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'recent-'));
  path = join(folder, 'work.json');
  recent = join(folder, 'work.recent.json');
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/** What a terminal has printed; it may begin with any character. */
const history = (name: string) => `\0${name}\x1b[0m\r\n`.padEnd(120_000, `${name} `);
const names = ['a', 'b', 'c', 'd', 'e', 'f'];
const sessionsOf = (texts: string[]) => texts.map((text, id) => ({ id, text, title: '\0x' }));
const inLarge = () => JSON.parse(readFileSync(path, 'utf8'));

/** A file with long texts, and a change of what is short in it. */
async function changedFile(events = {}) {
  const file = new KeyValueFile(path, events);
  file.set('sessions', sessionsOf(names.map(history)));
  file.set('active', 1);
  await file.written();
  const before = statSync(path);
  file.set('active', 2);
  await file.written();
  expect(statSync(path)).toEqual({ ...before, atime: expect.anything(), atimeMs: expect.anything() });
  return file;
}

test('a change writes only the long texts that have changed, and nothing is lost', async () => {
  const file = await changedFile();
  expect(statSync(recent).size).toBeLessThan(1000);
  const texts = ['new', ...names.slice(1), 'a'].map(history);
  file.set('sessions', sessionsOf(texts));
  await file.written();
  expect(statSync(recent).size).toBeLessThan(150_000);
  expect(statSync(recent).mode & 0o777).toBe(0o600);

  const next = new KeyValueFile(path);
  expect([next.get('active'), next.get('sessions')]).toEqual([2, sessionsOf(texts)]);
  next.set('active', 3);
  await next.written();
  expect(new KeyValueFile(path).get('active')).toBe(3);
  expect(inLarge()).toEqual({ active: 1, sessions: sessionsOf(names.map(history)) });
});

test('the large file gets everything at the end, after some minutes, and when most of it is new', async () => {
  const file = await changedFile();
  const isWhole = () => !existsSync(recent) && inLarge().active === file.get('active');
  await file.writtenWhole();
  expect(isWhole()).toBe(true);
  file.set('active', 3);
  await file.written();
  expect(isWhole()).toBe(false);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 });
  file.set('active', 4);
  await file.written();
  expect(isWhole()).toBe(true);
  file.set('sessions', sessionsOf(['u', 'v', 'w', 'x'].map(history)));
  await file.written();
  expect(isWhole()).toBe(true);
});

test('whoever else writes or removes the large file has the last word', async () => {
  const file = await changedFile();
  writeFileSync(path, JSON.stringify({ ...inLarge(), active: 'older version' }));
  expect(new KeyValueFile(path).get('active')).toBe('older version');
  rmSync(path);
  file.set('active', 5);
  await file.written();
  expect(inLarge().active).toBe(5);
});

test('a damaged small file is told and kept, and costs only what was recent', async () => {
  await changedFile();
  writeFileSync(recent, '{"of":');
  const setAside = vi.fn();
  expect(new KeyValueFile(path, { setAside }).get('active')).toBe(1);
  expect(setAside).toHaveBeenCalledOnce();
  expect(readdirSync(folder).sort()).toEqual([
    'work.json',
    expect.stringContaining('work.recent.json.invalid-'),
  ]);
});
