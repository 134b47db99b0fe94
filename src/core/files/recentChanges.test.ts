/*
 * Runs KeyValueFile on real files in a temporary folder, to see when a change goes to the small
 * file, when the large one is written instead, and what a fresh reader makes of the two. Each test
 * starts from changedFile, which leaves `active` 1 in the large file and 2 in the small one.
 * Results are often read through a new KeyValueFile, since one already open answers from memory.
 */
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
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
  // Otherwise the clock that one test stops would stay stopped for the next.
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/** What a terminal has printed; it may begin with any character. */
const history = (name: string) => `\0${name}\x1b[0m\r\n`.padEnd(120_000, `${name} `);
/**
 * Six texts of 120,000 characters make 720,000, above the 500,000 below which no small file is
 * used.
 */
const names = ['a', 'b', 'c', 'd', 'e', 'f'];
/**
 * The short title begins like a numbered text, so it comes back intact only if its mark is doubled
 * and stripped again.
 */
const sessionsOf = (texts: string[]) => texts.map((text, id) => ({ id, text, title: '\0x' }));
const inLarge = () => JSON.parse(readFileSync(path, 'utf8'));

/** A file with long texts, and a change of what is short in it. */
async function changedFile(events = {}) {
  const file = new KeyValueFile(path, events);
  file.set('sessions', sessionsOf(names.map(history)));
  file.set('active', 1);
  await file.written();
  // A replaced file gets another change time, so an equal one shows that the second write left the
  // large file alone.
  const { ctimeMs } = statSync(path);
  file.set('active', 2);
  await file.written();
  expect(statSync(path).ctimeMs).toBe(ctimeMs);
  return file;
}

test('a change writes only the long texts that have changed, and nothing is lost', async () => {
  const file = await changedFile();
  expect(statSync(recent).size).toBeLessThan(1000);
  // Only `new` is missing from the large file: its 120,000 characters are less than half of
  // 720,000, so the small file will do. `a` is found by its text, not by its place.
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
  // Eleven minutes pass the ten-minute limit. The clock then stands still, so the next large write
  // has another cause.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 11 * 60_000);
  file.set('active', 4);
  await file.written();
  expect(isWhole()).toBe(true);
  // Four new texts make 480,000 characters, more than half of the 720,000 in the large file.
  file.set('sessions', sessionsOf(['u', 'v', 'w', 'x'].map(history)));
  await file.written();
  expect(isWhole()).toBe(true);
});

test('whoever else writes or removes the large file has the last word', async () => {
  const file = await changedFile();
  // The small file names the checksum of the content it was made for, which no longer matches.
  writeFileSync(path, JSON.stringify({ ...inLarge(), active: 'older version' }));
  expect(new KeyValueFile(path).get('active')).toBe('older version');
  rmSync(path);
  file.set('active', 5);
  await file.written();
  expect(inLarge().active).toBe(5);
});

test('a copy of the folder holds everything, and so does a copy that is kept of the file', async () => {
  const file = await changedFile();
  const copy = join(folder, 'copy');
  cpSync(recent, join(copy, 'work.recent.json'));
  cpSync(path, join(copy, 'work.json'));
  const whole = { active: 2, sessions: sessionsOf(names.map(history)) };
  const copied = new KeyValueFile(join(copy, 'work.json'));
  expect([copied.get('active'), copied.get('sessions')]).toEqual([2, whole.sessions]);
  expect(JSON.parse(readFileSync(file.copyAside('discarded'), 'utf8'))).toEqual(whole);
});

test('beside a damaged large file the small one is kept, too', async () => {
  await changedFile();
  // Both are set aside, as the small file's numbers mean nothing without the large file's texts.
  writeFileSync(path, '{"sess');
  const file = new KeyValueFile(path);
  file.set('active', 3);
  await file.written();
  expect(readdirSync(folder).sort()).toEqual([
    'work.json',
    expect.stringContaining('work.json.invalid-'),
    expect.stringContaining('work.recent.json.invalid-'),
  ]);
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
