/*
 * Runs GuideMemoryStore against a real file in a fresh temporary folder for each test. Most checks
 * go through afterRestart, which waits for the write and then reads with a second store, so they
 * prove what reached the disk and not just what is in memory. The clock stands still until a test
 * moves it, which makes the repeat window and the order of highlights exact. The later tests put
 * damaged or unreadable content at the path before the store first reads it.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emptyGuideMemory } from '../../../shared/guide/memory';
import { GuideMemoryStore } from './guideMemoryStore';

const persona = 'kest-arm';
let folder: string;
let path: string;
let memory: GuideMemoryStore;

beforeEach(() => {
  // Only Date is faked: the file writes still need the real timers and promises to finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  folder = mkdtempSync(join(tmpdir(), 'guide-memory-'));
  path = join(folder, 'guide-memory.json');
  memory = new GuideMemoryStore(folder);
});

afterEach(async () => {
  vi.useRealTimers();
  // A write still under way could otherwise meet a folder that is already gone.
  await memory.written();
  rmSync(folder, { recursive: true });
});

async function afterRestart() {
  await memory.written();
  return new GuideMemoryStore(folder).getState();
}

// The second question comes 119 s after the first and merges with it, which moves the time of that
// record. The third comes exactly 120 s after that, no longer under the limit, and starts a new
// one. The empty summary leaves "Like this." in place. Of the notes, "drinks" becomes "progress",
// and the third matches the first, so it moves to the front with its old wording.
it('counts the same question or note soon after as one', async () => {
  const ask = (question: string, answerSummary: string, after: number) => {
    vi.advanceTimersByTime(after);
    memory.recordQuestion({ persona, source: 'ask-guide', question, answerSummary });
  };
  ask('How so?', 'Like this.', 0);
  ask('how  SO?', '', 119_000);
  ask('How so?', 'Like that.', 120_000);
  memory.saveNote({ persona, text: 'Likes tea', category: 'Goal ' });
  memory.saveNote({ persona, text: 'Likes tea', category: 'drinks' });
  memory.saveNote({ persona, text: 'likes TEA', category: 'goal' });
  expect(await afterRestart()).toMatchObject({
    recentQuestions: [{ answerSummary: 'Like that.' }, { question: 'How so?', answerSummary: 'Like this.' }],
    notes: [{ category: 'goal', text: 'Likes tea' }, { category: 'progress' }],
  });
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

it('forgets the component that it pointed at longest ago', () => {
  // c0 is seen again before c60 arrives, so c1 is then the oldest of 61 and goes. The 60 left are
  // c0 and 59 others.
  for (const id of [...Array(60).keys(), 0, 60]) {
    vi.advanceTimersByTime(1);
    memory.recordComponentHighlight(persona, `c${id}`);
  }
  const { c0, c1, ...rest } = memory.getScoped(persona).highlightedComponents;
  expect([c0?.count, c1, Object.keys(rest).length]).toEqual([2, undefined, 59]);
});

// The "dock" entry of kest-arm names no persona and is cleared by its key alone. The question
// "Old" has neither and stays. A count of 0 is read as 1, and the text '3' is no count.
it("takes what makes sense of a file, and clears only one persona's share", async () => {
  const stored = {
    recentQuestions: [{ question: ' ' }, null, { question: 'Old' }, { question: 'Mine', persona }],
    notes: [{ text: 'Theirs', persona: 'kest-desktop', category: 'odd' }],
    exploredPanels: { 'kest-arm|dock': { count: 2 }, 'kest-desktop|dock': { count: 0 }, x: { count: '3' } },
  };
  writeFileSync(path, JSON.stringify(stored));
  memory.clearPersona(persona);
  const { recentQuestions, notes, exploredPanels } = await afterRestart();
  expect([recentQuestions, notes]).toMatchObject([[{ question: 'Old' }], [{ category: 'progress' }]]);
  expect(exploredPanels).toEqual({ 'kest-desktop|dock': { count: 1, lastSeenAt: 0 } });
  memory.clear();
  expect(await afterRestart()).toEqual(emptyGuideMemory());
});

it('keeps a copy of a damaged file before it writes over it', async () => {
  writeFileSync(path, '{"notes": [{"text": "Cut o');
  memory.recordPanelVisit(persona, 'dock');
  memory.recordPanelVisit(persona, 'dock');
  expect((await afterRestart()).exploredPanels).toMatchObject({ 'kest-arm|dock': { count: 2 } });
  const copies = readdirSync(folder).filter((name) => name.includes('.invalid-'));
  expect(copies.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([
    '{"notes": [{"text": "Cut o',
  ]);
});

// The store has read the damaged file before it vanishes, so there is nothing left to copy when it
// writes.
it('writes again when somebody has removed the damaged file', async () => {
  writeFileSync(path, '{');
  memory.getState();
  rmSync(path);
  memory.saveNote({ persona, text: 'New' });
  expect((await afterRestart()).notes).toMatchObject([{ text: 'New' }]);
});

it('loses neither old nor new notes to a file that could not be read for a while', async () => {
  mkdirSync(path);
  memory.saveNote({ persona, text: 'New' });
  await memory.written();
  rmSync(path, { recursive: true });
  writeFileSync(path, JSON.stringify({ notes: [{ text: 'Old', persona }] }));
  // This read succeeds and replays the waiting note onto the old one. Without it nothing would be
  // written, and the restarted store would find only "Old".
  memory.getState();
  expect((await afterRestart()).notes.map(({ text }) => text)).toEqual(['New', 'Old']);
});
