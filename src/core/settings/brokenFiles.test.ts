/*
 * Runs SessionStore against real files in a temporary folder and damages them: torn or mistyped
 * JSON, members of a wrong type, a folder in place of a file, a process killed while saving. A
 * second store on the same folder shows what reached the disk, while the first may still answer
 * from memory. The tests check that the old text survives as a copy beside the file, and that each
 * problem is reported and later cleared.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { WorkspaceState } from '../../shared/workspace';
import { SessionStore } from './sessionStore';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'broken-'));
  // The stores log the failures that these tests provoke, which would fill the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const newStore = () => new SessionStore({ userDataDir: folder });
const inFolder = (name: string) => join(folder, name);
/**
 * Contents of the copies that were set aside for a file, so a test can check both their number and
 * their text.
 */
const kept = (name: string) =>
  readdirSync(folder)
    .filter((file) => file.startsWith(`${name}.invalid-`))
    .map((file) => readFileSync(inFolder(file), 'utf8'));

const workspaceOf = (text: string): WorkspaceState => ({
  version: 1,
  layoutMode: 'tabs',
  activeSessionId: 'a',
  visiblePaneIds: ['a'],
  soundEnabled: true,
  desktopNotifyEnabled: true,
  sessions: [{ id: 'a', title: text, agentType: 'shell', cwd: '/', createdAt: 1 }],
});

describe('the workspace file', () => {
  const file = 'coding-area-workspace.json';

  test('torn by a crash is set aside, told, and replaced by a private one', async () => {
    // The text ends inside a session, so it cannot be parsed at all and there is nothing to
    // repair.
    const torn = '{"workspaceByPersona":{"kest-arm":{"sessions":[{"id"';
    writeFileSync(inFolder(file), torn);
    const store = newStore();
    expect(store.load('kest-arm')).toBeNull();
    expect(store.notice?.body).toContain(`${file}.invalid-`);
    expect(kept(file)).toEqual([torn]);

    expect(await store.save(workspaceOf('new'), 'kest-arm')).toBe(true);
    // The mask removes the file type bits from the mode and leaves the permissions: reading and
    // writing for the owner alone.
    expect(statSync(inFolder(file)).mode & 0o777).toBe(0o600);
    expect(newStore().load('kest-arm')?.sessions[0]?.title).toBe('new');
  });

  test('with members of the wrong type gets defaults for them, and one copy is kept', async () => {
    // The number in cwd gives way to projectFolder, the missing title becomes empty text, and 'b'
    // goes because it is no record. The unknown member `later` has to stay.
    const sessions = [{ id: 'a', cwd: 7, projectFolder: '/work', agentType: 'claude', later: 1 }, 'b'];
    const text = JSON.stringify({ workspaceByPersona: { 'kest-arm': { visiblePaneIds: 'a', sessions } } });
    writeFileSync(inFolder(file), text);
    const store = newStore();
    expect(store.load('kest-arm')).toMatchObject({
      visiblePaneIds: [],
      sessions: [{ id: 'a', title: '', cwd: '/work', agentType: 'claude', later: 1 }],
    });
    expect(store.problems.all).toMatchObject([{ kind: 'workspaceRepaired' }]);
    // The repaired state must be on disk before the next store reads the file; otherwise that
    // store would repair it again and keep a second copy.
    await store.written();
    expect(newStore().problems.all).toEqual([]);
    expect(kept(file)).toEqual([text]);
  });

  test('and the files that people edit: a failure is told once, and so is its end', async () => {
    const store = newStore();
    const told: string[] = [];
    // Each change adds the kinds of all open problems as one text, so an empty text means that the
    // last problem has ended.
    store.problems.onChange = (all) => told.push(all.map(({ kind }) => kind).join());
    const edited = [store.getSettingsPath(), store.getQuickActionsPath()];
    // The second round fails or succeeds just like the first; if a problem were told again, `told`
    // would have extra entries.
    const workTwice = async () => {
      for (const title of ['one', 'two']) {
        store.getSettings();
        store.getQuickActionsSnapshot();
        await store.save(workspaceOf(title), 'kest-arm');
      }
    };
    for (const path of edited) writeFileSync(path, '{ "a" 1 }');
    // A folder under the file's name makes the write of the workspace fail.
    mkdirSync(inFolder(file));
    await workTwice();
    expect(told).toEqual(['settings', 'settings,quickActions', 'settings,quickActions,workspaceUnsaved']);
    for (const path of [...edited, inFolder(file)]) rmSync(path, { recursive: true });
    await workTwice();
    // The first three entries belong to the failures. After them one problem ends at each step, in
    // the order in which workTwice touches the files.
    expect(told.slice(3)).toEqual(['quickActions,workspaceUnsaved', 'workspaceUnsaved', '']);
  });

  test('and the files that people edit: whoever writes over a typing error is told of the copy', () => {
    const store = newStore();
    const broken = '{ "mine": 1 "terminal": {} }';
    writeFileSync(store.getSettingsPath(), broken);
    writeFileSync(store.getQuickActionsPath(), broken);
    // This reads the broken file before it is replaced, so the replacement follows a problem that
    // is already known.
    store.getQuickActionsSnapshot();
    store.updateSettingByPath(['terminal', 'font_size'], 16);
    store.resetQuickActionsJson();
    // Each problem's path leads to the broken text, so it names the copy and not the file that was
    // written anew.
    expect(store.problems.all.map(({ kind, path }) => [kind, readFileSync(path, 'utf8')])).toEqual([
      ['settingsReplaced', broken],
      ['quickActionsReplaced', broken],
    ]);
  });

  test('that cannot be read is not taken for an empty one', async () => {
    // A folder in its place: whatever the user's rights, reading it fails.
    mkdirSync(inFolder(file));
    const store = newStore();
    expect(() => store.load('kest-arm')).toThrow('EISDIR');
    expect(await store.save(workspaceOf('lost'), 'kest-arm')).toBe(false);
    expect(store.markTourSeen('quick-start').seenTours).toEqual({});
    // The answer false means that the goal was not stored, yet it holds in memory, as the next
    // line shows.
    expect(store.setSessionAutopilotGoal('a', 'Test')).toBe(false);
    expect(store.getAllSessionAutopilotGoals()).toEqual({ a: 'Test' });

    rmSync(inFolder(file), { recursive: true });
    writeFileSync(
      inFolder(file),
      JSON.stringify({ workspaceByPersona: { 'kest-arm': workspaceOf('mine') } }),
    );
    // The same store reads the file once that is possible, and the refused state 'lost' does not
    // cover what the file holds.
    expect(store.load('kest-arm')?.sessions[0]?.title).toBe('mine');
  });

  test('keeps a state whose write failed for the next write', async () => {
    const store = newStore();
    await store.save(workspaceOf('first'), 'kest-arm');
    rmSync(inFolder(file));
    mkdirSync(inFolder(file));
    expect(await store.save(workspaceOf('second'), 'kest-arm')).toBe(false);
    // The store answers with the state that is still waiting to be written, not with the older
    // one.
    expect(store.load('kest-arm')?.sessions[0]?.title).toBe('second');

    rmSync(inFolder(file), { recursive: true });
    // No new save is needed: waiting for the writes tries the failed one again.
    expect(await store.written()).toBe(true);
    expect(newStore().load('kest-arm')?.sessions[0]?.title).toBe('second');
  });

  test('holds a whole state after a kill in the middle of a save', async () => {
    const program = await savingProgram();
    // Different delays let the kill hit different moments of the endless save loop.
    for (const delay of [20, 45, 70, 95]) {
      const child = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] });
      // The delay counts from the first finished save, so a complete file exists before the kill,
      // however slowly the process starts.
      await firstSave(child);
      await new Promise((resolve) => setTimeout(resolve, delay));
      child.kill('SIGKILL');
      // Only after the exit is it certain that the child no longer writes to the folder.
      await once(child, 'exit');

      const session = newStore().load('kest-arm')?.sessions[0];
      // Title and scrollback must come from the same save: title '3' needs 100,000 threes. That
      // length is below the store's scrollback limit of 150,000, so nothing is cut off.
      expect(session?.scrollback).toBe(session?.title.repeat(100_000));
    }
    // A half-written file would have been set aside by one of the new stores.
    expect(kept(file)).toEqual([]);
  });

  /** Saves large states without a pause, and says when the first one is on disk. */
  async function savingProgram(): Promise<string> {
    const source = `
      import { SessionStore } from './sessionStore';
      const store = new SessionStore({ userDataDir: process.argv[2] });
      for (let n = 0; ; n += 1) {
        const title = String(n % 10);
        const session = { id: 'a', title, agentType: 'shell', cwd: '/', createdAt: 1, scrollback: title.repeat(100_000) };
        await store.save({ version: 1, activeSessionId: 'a', visiblePaneIds: [], sessions: [session] }, 'kest-arm');
        if (n === 0) console.log('saved');
      }`;
    // The ending makes Node run the bundle as a module, which its top-level await needs. Being in
    // the test's folder, it is removed with it.
    const outfile = inFolder('saving.mjs');
    await build({
      stdin: { contents: source, resolveDir: import.meta.dirname, loader: 'ts' },
      bundle: true,
      platform: 'node',
      format: 'esm',
      outfile,
    });
    return outfile;
  }

  async function firstSave(child: ChildProcess): Promise<void> {
    // The program prints only after its first save, so the first output is the signal.
    if (child.stdout) await once(child.stdout, 'data');
  }
});

describe('a file that a person edits', () => {
  // The comment is allowed; the error is the missing comma after "One Dark".
  const handMade = '{\n  // my colours\n  "terminal": { "theme": "One Dark" "font_size": 15 }\n}';

  test('settings with a typing error outlive the next click', () => {
    const store = newStore();
    writeFileSync(inFolder('settings.json'), handMade);
    expect(store.getSettings().terminal).toMatchObject({ theme: 'Ayu Light' });
    // Reading alone neither corrects the file nor moves it.
    expect(readFileSync(inFolder('settings.json'), 'utf8')).toBe(handMade);

    expect(store.updateSettingByPath(['workbench', 'status_bar_items'], []).ok).toBe(true);
    expect(kept('settings.json')).toEqual([handMade]);
    expect(store.updateSettingByPath(['terminal', 'font_size'], 14).ok).toBe(true);
    // The first edit left a readable file, so the second has nothing to set aside.
    expect(kept('settings.json')).toHaveLength(1);
  });

  test('quick actions with a typing error outlive a save', () => {
    writeFileSync(inFolder('quick-actions.json'), handMade);
    const store = newStore();
    const { rawText } = store.getQuickActionsSnapshot();
    // The refused text never gets as far as the write, so no copy is made either.
    expect(store.saveRawQuickActionsJson('[]').ok).toBe(false);
    expect(kept('quick-actions.json')).toEqual([]);
    expect(store.saveRawQuickActionsJson(rawText).ok).toBe(true);
    expect(kept('quick-actions.json')).toEqual([handMade]);
  });

  test.each([
    ['with a typing error', handMade],
    ['of an older version', '{ "actions": [{ "id": "mine" }] }'],
  ])('%s is not replaced when no copy of it can be kept', (_, text) => {
    // The name leaves room for a temporary file's ending, and for no copy's.
    const path = inFolder('q'.repeat(250));
    // Where a name may have 255 bytes, 250 plus the 10 of '.v1.backup' is too long, and so is 250
    // plus the 9 or more of '.invalid-' and its ending.
    writeFileSync(path, text);
    const store = new SessionStore({ userDataDir: folder, environment: { KEST_QUICK_ACTIONS_PATH: path } });
    store.getQuickActionsSnapshot();
    // The old version needs no reset here, because the snapshot above already tries to upgrade it.
    if (text === handMade) expect(store.resetQuickActionsJson()).toMatchObject({ ok: false });
    expect(readFileSync(path, 'utf8')).toBe(text);
  });
});
