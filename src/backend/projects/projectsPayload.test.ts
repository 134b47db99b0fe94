/*
 * Checks what a window is told about projects, documents and the board, mostly through the real
 * payload. `write` puts files into the folder `app` of a fresh world, and `answer` stores records
 * and returns the projects as the payload then describes them. Later tests call the parts below it
 * directly: the board watch, the compatibility verdict, the guess at a stack and the summary of a
 * run record.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { sha256Text } from '../../node/digest';
import { diskAnswers } from '../../node/diskAnswers';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { StudioProject } from '../../shared/projects/records';
import { connectedBoard } from '../board/link/connectedBoard.fixture';
import { backendState } from '../context';
import { _detect_project_lang } from '../projectModel/stacks/stackGuess';
import { _offline_board_summary, BoardWatch, summarizeBoard } from './boardSummary';
import { _evaluate_board_compatibility } from './compatibility';
import { createProjectsWorld, type ProjectsWorld } from './projectServices.fixture';
import { changeStudioState } from './projectStore';
import { summarizeRunRecord } from './runRecord';

// Wraps the real function, so disks are really asked until a test overrides a single call. Vitest
// hoists this above the imports, which is why the original is loaded inside the factory.
vi.mock('../../node/diskAnswers', async (load) => ({
  diskAnswers: vi.fn((await load<{ diskAnswers: typeof diskAnswers }>()).diskAnswers),
}));

let world: ProjectsWorld;
beforeEach(() => {
  world = createProjectsWorld();
});
afterEach(() => world.remove());

/**
 * Adds to the folder or overwrites in it and never clears it, so a second call in one test keeps
 * the earlier files.
 */
const write = (files: Record<string, string>) => {
  for (const [name, text] of Object.entries(files)) {
    const path = join(world.folder, 'app', name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
  return join(world.folder, 'app');
};
const answer = async (...projects: Partial<StudioProject>[]) => {
  // Replaces the whole list of projects. Ids follow the position, `p0`, `p1` and so on, so the
  // same record keeps its id from one call to the next; the fields given come last and win.
  await changeStudioState((state) => {
    state.projects = projects.map((project, n) => ({ id: `p${n}`, name: '', path: '', ...project }));
  });
  return (await world.services.payload.get_enriched_projects_payload()).projects;
};

test('a project tells what its folder says now', async () => {
  const path = write({
    'go.mod': '',
    'AGENTS.md': '',
    '.agents/doc-manifest.json': '{"documents": []}',
    '.agents/skills/phyboard-am64x/SKILL.md': '',
    'ipc-deploy.json':
      '{"targets": [{"cwd": ".", "host_artifact": "../../x"}, {"host_artifact": "out/app"}]}',
    'out/app': 'one',
  });
  // The artifact is `out/app`, from the second target; the first one's `../../x` leads out of the
  // project folder. The three bytes of `one` give the size.
  const sha256_short = sha256Text('one').slice(0, 14);
  expect(await answer({ path, lang: '' })).toMatchObject([
    {
      exists: true,
      lang: 'go',
      agents_md_ready: true,
      skill_ready: true,
      doc_manifest: { documents: [] },
      artifact: { ready: true, binary_name: 'app', size_bytes: 3, sha256_short },
      protected: false,
    },
  ]);
  // The new size, 7, shows that the file is looked at again. A manifest cut off in the middle
  // becomes `null` instead of failing the whole answer, and `skip_skill` makes the skill count as
  // not ready although its file is still there.
  write({ 'out/app': 'two two', '.agents/doc-manifest.json': '{"docu' });
  expect(await answer({ path, skip_skill: true })).toMatchObject([
    { artifact: { size_bytes: 7 }, doc_manifest: null, skill_ready: false },
  ]);
});

test('a window that knows the state waits for news, such as a file that is gone', async () => {
  const path = write({ 'AGENTS.md': '' });
  await answer({ path });
  const { payload } = world.services;
  // An empty state matches no payload, so this call answers at once and gives the state to wait
  // from.
  const { state } = await payload.nextPayload('', () => true);
  const news = payload.nextPayload(state, () => true);
  // The race does not end the waiting call. The same promise is awaited again below, after the
  // file is gone.
  expect(await Promise.race([news, wait(300, 'waits')])).toBe('waits');
  rmSync(join(path, 'AGENTS.md'));
  expect(await news).toMatchObject({ projects: [{ agents_md_ready: false }] });
  // The state passed is the current one, yet the call answers, because its second argument now
  // returns false.
  expect(await payload.nextPayload((await news).state, () => false)).toMatchObject({ ok: true });
});

test('a project whose folder is gone stays on the list', async () => {
  // With no folder to look at, the language falls back to `rust` and the targets to an empty list.
  // The builtin record is protected even though its folder does not exist.
  expect(await answer({ path: join(world.folder, 'gone') }, { path: '', builtin: true })).toMatchObject([
    { exists: false, lang: 'rust', artifact: { ready: false }, targets: [], protected: false },
    { exists: false, protected: true },
  ]);
});

test('a project keeps its programs while its disk is away, until its folder is known to be gone', async () => {
  const path = write({ 'ipc-deploy.json': '{"targets": [{"id": "api"}, {"id": "page"}]}' });
  // Each call stores the record anew with nothing but its path, so program ids that outlast the
  // folder must be remembered outside the store.
  const programs = async () => {
    const [project] = await answer({ path });
    return [project?.exists, ...(project?.targets ?? []).map(({ id }) => id)];
  };
  expect(await programs()).toEqual([true, 'api', 'page']);
  // Holds for one call only: the disk seems away while the folder is in fact still there.
  vi.mocked(diskAnswers).mockResolvedValueOnce(false);
  expect(await programs()).toEqual([false, 'api', 'page']);
  rmSync(path, { recursive: true });
  // Like a lost connection, a link to itself can only be looked at with an error.
  symlinkSync('app', path);
  // Looking at the link fails with too many levels of links, not with a missing entry, so the
  // folder is not yet known to be gone.
  expect(await programs()).toEqual([false, 'api', 'page']);
  // Now the path is plainly missing, and the remembered programs are dropped.
  rmSync(path);
  expect(await programs()).toEqual([false]);
});

test('the folders of the application itself are protected', async () => {
  // The record is not marked as builtin, so the protection comes from its path alone.
  const [project] = await answer({ path: backendState.ROOT });
  expect(project).toMatchObject({ protected: true });
});

test('a document counts as installed once the library has it', async () => {
  const put = (folder: string, name: string, text: string) => {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, name), text);
  };
  const documents = async () =>
    (await world.services.payload.get_enriched_projects_payload()).catalog.documentation_library;
  put(join(backendState.ROOT, 'docs/library/board'), 'manual.md', '---\ndoc_id: manual\n---\nRead me.');
  expect(await documents()).toMatchObject([{ doc_id: 'manual', installed: false }]);
  // The manifest carries the document's id as its file name. An empty object is enough to count as
  // installed.
  put(join(backendState.DATA_DIR, 'doc-library/manifests'), 'manual.json', '{}');
  expect(await documents()).toMatchObject([{ doc_id: 'manual', installed: true }]);
});

test('what the last probe found is answered at once, and renewed behind it', async () => {
  let probes = 0;
  // `discover` counts its calls and finds a board each time, so the count tells how often the
  // watch really probed.
  const board = new BoardWatch({
    discover: async () => {
      probes += 1;
      return connectedBoard('a');
    },
    probeUsb: () => world.services.board.probeUsb(),
  });
  // `state` answers synchronously, before any probe can have finished, so the board counts as not
  // connected.
  expect(board.state().connection.connected).toBe(false);
  await expect.poll(() => board.state().connection.connected).toBe(true);
  // Polling asked for the state again, but no further probe was started for it.
  expect(probes).toBe(1);
});

describe('compatibility with the connected board', () => {
  const { usb } = _offline_board_summary([]);
  // A board with `leds` and `can`, while the profile in `catalogs` asks for `leds` and `spi`:
  // judged by the profile, a project lacks `spi`.
  const board = summarizeBoard({ connection: connectedBoard('a'), usb }, ['leds', 'can']);
  const catalogs = { profilePeripherals: () => ['leds', 'spi'] };
  // The rows also fix the order of the checks. The third fits neither display nor profile and
  // reports the display; the fourth lacks `spi` too but reports the profile. `can0` is met by the
  // board's `can`, and an empty list of peripherals asks for nothing, where a missing one falls
  // back to the profile.
  test.each<[Partial<StudioProject>, boolean, string]>([
    [
      { project_type: 'desktop-app', requires_display: true },
      true,
      'compatible: ✓ Desktop OS Ready (macOS / Win11)',
    ],
    [{ requires_display: true }, false, 'offline: ○ Offline · Local Build Ready'],
    [{ requires_display: true, target_profile: 'x' }, true, 'mismatch: ▲ Display Mismatch (Headless)'],
    [{ target_profile: 'x' }, true, 'mismatch: ▲ Profile Mismatch (x)'],
    [{}, true, 'mismatch: ▲ Missing Peripherals (spi)'],
    [
      { peripherals: ['can0', 'leds'], target_profile: REFERENCE_BOARD_PROFILE },
      true,
      'compatible: ✓ Compatible',
    ],
    [{ peripherals: [] }, true, 'compatible: ✓ Compatible'],
  ])('%j, board connected %s: %s', (project, connected, result) => {
    const record = { id: 'a', name: 'a', path: '', ...project };
    // Overriding `connected` lets a row take the board offline while the rest of its summary stays
    // the same.
    const { status, badge_text } = _evaluate_board_compatibility(record, { ...board, connected }, catalogs);
    expect(`${status}: ${badge_text}`).toBe(result);
  });

  test('a script may say of its board only that it is there', () => {
    const judge = (project: Partial<StudioProject>) =>
      _evaluate_board_compatibility(
        { id: 'a', name: 'a', path: '', ...project },
        { connected: true },
        catalogs,
      );
    // What the profile asks for is not held against a board that does not list its peripherals;
    // what the project itself names is, as the next line shows.
    expect(judge({})).toMatchObject({ status: 'compatible' });
    expect(judge({ peripherals: ['can'] })).toMatchObject({ status: 'mismatch' });
  });
});

// Where several stacks fit, the order decides: `Kbuild` goes before a device tree, `package.json`
// before `Cargo.toml`, and C++ before C. The word `electron` anywhere in `package.json` is enough,
// even in a description that denies it.
test.each<[Record<string, string>, string]>([
  [{ Kbuild: '', 'a.dts': '' }, 'kernel-module'],
  [{ 'dts/a.dts': '' }, 'dts-overlay'],
  [{ 'Cargo.toml': '', 'src-tauri/tauri.conf.json': '' }, 'rust-tauri'],
  [{ 'package.json': '{"description": "no electron"}' }, 'ts-react-electron'],
  [{ 'package.json': '', 'src/server.mjs': '' }, 'ts-node-api'],
  [{ 'package.json': '', 'Cargo.toml': '' }, 'ts-react-web'],
  [{ 'src/main.c': '', 'main.cpp': '' }, 'cpp'],
  [{ 'lib/a.dtsi': '' }, 'dts-overlay'],
  [{ 'README.md': '' }, 'go'],
])('the files %j look like %s', async (files, stack) => {
  // The second argument is the answer when no file gives a hint, as with the lone `README.md`.
  expect(await _detect_project_lang(write(files), 'go')).toBe(stack);
});

// A result that begins with a form of pass is reduced to `pass`, without marks, capitals or
// further words. Other results stay as written, backticks included, so `fail, 2 of 3 passed` does
// not turn into a pass.
test.each([
  ['`pass`', 'pass'],
  ['**Passed** on board 2', 'pass'],
  ['fail, 2 of 3 passed', 'fail, 2 of 3 passed'],
  ['`fail`', '`fail`'],
])('a run record whose result says %j has the verdict %j', (result, verdict) => {
  // The text mixes both kinds of line ends on purpose of the check: the title must come out
  // without a carriage return, and the summary is just the first line of the paragraph. The date
  // is cut out of a cell that also holds a time.
  const record = summarizeRunRecord(
    'r.md',
    `# Hardware run record: LED\r\n\r\nBlinks.\nMore.\n\n| Field | Value |\n| --- | --- |\n| Date, time, timezone | \`2026-11-02 – noon\` |\n| Result: pass, fail, unknown | ${result} |\n`,
  );
  expect(record).toMatchObject({
    title: 'Hardware run record: LED',
    summary: 'Blinks.',
    verdict,
    date: '2026-11-02',
    rows: [{ field: 'Date, time, timezone' }, { value: result }],
  });
});
