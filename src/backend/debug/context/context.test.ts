/*
 * Follows a debug record through its life in real folders: how a failure is written, when it goes
 * stale or expires, what windows may add, and that links and odd target ids are turned away. Each
 * test builds its own project, drives it through the exported write, read and clean functions, and
 * then looks at the answers, the stored JSON or the files that are left. The steps within a test
 * build on each other, so their order matters.
 */
import { existsSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addFiles, projectTree } from '../../paths/projectTree.fixture';
import { clean_debug_runtime } from './cleanContext';
import { read_or_collect_debug_context } from './readContext';
import { write_debug_context } from './writeContext';

const RUNTIME = '.agents/runtime';
const PICTURE = `data:image/png;base64,${Buffer.from('picture').toString('base64')}`;
const stored = (folder: string, place = RUNTIME) =>
  JSON.parse(readFileSync(join(folder, place, 'debug-context.json'), 'utf8'));

test('a failure is recorded for agents: cleaned, cut, with the state of the sources', async () => {
  const folder = projectTree({ 'go.mod': '' }, 'My App');
  // Exit code 0 goes with a signal on purpose: the zero must be kept, and the signal alone must
  // make the record count as crashed.
  const failure = { source: 'host_task', exit_code: 0, signal: 'SIGSEGV', command: 'API_KEY=1 go run .' };
  const written = await write_debug_context(folder, {
    ...failure,
    error: `${'x'.repeat(5000)}end`,
    stack_frames: Array.from({ length: 40 }, (_, n) => n),
    ui_selection: { label: 'password=x', source_line: 3 },
    screenshot_b64: PICTURE,
  });
  expect(written).toMatchObject({ ok: true, rel_path: `${RUNTIME}/debug-context.json` });
  const context = stored(folder);
  expect(context).toMatchObject({
    project_id: 'my-app',
    lang: 'go',
    git_head: 'untracked',
    exit_code: 0,
    crashed: true,
    command: 'API_KEY=[REDACTED] go run .',
    ui_selection: { label: 'password=[REDACTED]', source_line: 3 },
    screenshot_path: `${RUNTIME}/preview-screen.png`,
  });
  // The error has 5003 characters and the limit is 4096, so 4093 times x and the word at the end
  // stay behind the notice.
  expect(context.error).toMatch(/^\[\.\.\.truncated to last 4096 chars\.\.\.\]\nx+end$/);
  expect(context.stack_frames).toHaveLength(30);
  expect(readFileSync(join(folder, context.screenshot_path), 'utf8')).toBe('picture');

  // The second write brings neither selection nor picture. Only the selection survives, because it
  // is asked for; the path of the old picture does not.
  await write_debug_context(folder, { keep_ui_selection: true });
  expect(stored(folder)).toMatchObject({ ui_selection: { source_line: 3 }, screenshot_path: null });
});

test('a record is stale once the sources change, and gone after a day with all that belongs to it', async () => {
  const folder = projectTree({ 'main.c': '', 'dist/out.js': '' });
  await write_debug_context(folder, { error: 'bad' });
  const look = () => read_or_collect_debug_context(folder, { persist_if_supplemented: false });
  // Five seconds ahead is well beyond the 0.05 seconds of difference that the reader lets pass.
  const later = Date.now() / 1000 + 5;
  // A newer file in dist is no edit of the sources, so the record must stay fresh.
  utimesSync(join(folder, 'dist/out.js'), later, later);
  expect(await look()).toMatchObject({ has_captured_error: true, context: { stale_since_edit: false } });
  utimesSync(join(folder, 'main.c'), later, later);
  expect(await look()).toMatchObject({ context: { stale_since_edit: true } });

  const file = join(folder, RUNTIME, 'debug-context.json');
  // One second more than the 86,400 that a record lives.
  const yesterday = { ...stored(folder), captured_at_epoch: Date.now() / 1000 - 86_401 };
  writeFileSync(file, JSON.stringify(yesterday));
  // The log goes with the expired record, as nobody asks to keep it. Only then is the folder empty
  // and can be removed.
  writeFileSync(join(folder, RUNTIME, 'app-run.log'), 'old');
  expect(await look()).toMatchObject({ expired_pruned: true, has_captured_error: false, context: null });
  expect(existsSync(join(folder, RUNTIME))).toBe(false);
});

test('windows add what they see; looking alone writes nothing', async () => {
  const folder = projectTree({ 'main.c': '', 'ipc-deploy.json': '{"targets": [{"id": "a", "lang": "go"}]}' });
  const target = { target_id: 'a' };
  const seen = { ...target, terminal_tail: 'boom', ui_error: 'Boom' };
  expect(await read_or_collect_debug_context(folder, target)).toMatchObject({ context: null });
  // There is something to add now, but without leave to store it no record is started, and no
  // folder either.
  expect(
    await read_or_collect_debug_context(folder, { ...seen, persist_if_supplemented: false }),
  ).toMatchObject({ context: null });
  expect(existsSync(join(folder, '.agents'))).toBe(false);

  await read_or_collect_debug_context(folder, seen);
  // The next read passes nothing but the target, so the end of this log has to reach the record
  // from the file itself.
  addFiles(folder, { [`${RUNTIME}/targets/a/app-run.log`]: 'log' });
  await read_or_collect_debug_context(folder, target);
  expect(stored(folder, `${RUNTIME}/targets/a`)).toMatchObject({ ui_error: 'Boom' });
  // A selection that comes without an error clears the older "Boom", while the terminal's text
  // stays.
  await read_or_collect_debug_context(folder, { ...target, ui_selection: { role: 'button' } });
  expect(stored(folder, `${RUNTIME}/targets/a`)).toMatchObject({
    source: 'quick_action_collect',
    lang: 'go',
    terminal_tail: 'boom',
    app_log_tail: 'log',
    ui_selection: { role: 'button' },
    ui_error: '',
  });

  // This file is not among the names that cleaning removes, so it stays and keeps the folder in
  // place.
  addFiles(folder, { [`${RUNTIME}/targets/a/build.log`]: '' });
  expect(await clean_debug_runtime(folder, target)).toMatchObject({
    removed_files: ['debug-context.json', 'app-run.log'].map((name) => `${RUNTIME}/targets/a/${name}`),
  });
  expect(existsSync(join(folder, RUNTIME, 'targets/a/build.log'))).toBe(true);
});

test('links lead nowhere', async () => {
  // The extra file makes the runtime folder exist, so that links can be put into it.
  const folder = projectTree({ 'other/debug-context.json': 'precious', [`${RUNTIME}/x`]: '' });
  // The link's target lies within the project, and writing through it is refused all the same.
  symlinkSync(join(folder, 'other/debug-context.json'), join(folder, RUNTIME, 'debug-context.json'));
  expect(await write_debug_context(folder, {})).toMatchObject({ ok: false });
  symlinkSync(join(folder, 'other'), join(folder, RUNTIME, 'targets'));
  await expect(write_debug_context(folder, { target_id: 'a' })).rejects.toThrow(
    'symlinked runtime directory',
  );
  expect(await clean_debug_runtime(folder, { target_id: 'a' })).toMatchObject({ ok: false });
  await expect(clean_debug_runtime(folder, { target_id: '../x' })).rejects.toThrow('Unsafe target id');
  expect(readFileSync(join(folder, 'other/debug-context.json'), 'utf8')).toBe('precious');
});
