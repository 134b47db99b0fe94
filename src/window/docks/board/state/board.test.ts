/*
 * Drives the functions behind the board's tabs against a window whose backend answers from a table
 * of routes, and reads the outcome from the store's cells. A table entry is either the answer
 * itself or a function that gives it at each request, which lets a test delay an answer or change
 * it between two requests. The cases follow failures into the error cell, late answers past a
 * change of project, and the merging of polled targets with what the board's inventory has told.
 */
import { expect, test, vi } from 'vitest';
import { activeProjectIdAtom, activeTargetIdsAtom, projectsAtom } from '../../../state/projects/projects';
import { questionAtom } from '../../../state/question';
import { project, testWindow } from '../../../state/testWindow';
import { controlApplication, writeRunReport } from './applications';
import { boardOf } from './board';
import {
  appDeployReceiptsAtom,
  deployErrorAtom,
  deployingProjectAtom,
  deployLangAtom,
  diagReportAtom,
  statusMessageAtoms,
  targetLogsAtom,
  targetRowsAtom,
} from './cells';
import { deployAndVerify } from './deploying';
import { diagnose } from './diagnosis';
import { chooseLanguage, runLanguageTest } from './languageTest';

/**
 * Neither has a runtime, so until a poll answers the rows get theirs from the project type: this
 * one counts as a board target and is run directly, while the desktop one below is built first.
 */
const ON_BOARD = { id: 'sensor', project_type: 'arm-embedded-app' };
const ON_HOST = { id: 'panel', project_type: 'desktop-app' };
/**
 * The mere presence of "runtime" matters, even empty: it tells a failure with a record from a
 * request refused before any work.
 */
const FAILED = { ok: false, error: 'no such name', runtime: {} };

/** Project "a" with these targets is shown; "b" has none. */
function open(targets: object[], backend: Record<string, unknown> = {}) {
  const { window, called } = testWindow({ backend });
  const { store } = window;
  // The targets stand in the list of projects, so rows exist before any status has been fetched.
  store.set(projectsAtom, [Object.assign(project('a', { lang: 'c' }), { targets }), project('b')]);
  const showOther = () => store.set(activeProjectIdAtom, 'b');
  return { board: boardOf(window), store, called, showOther };
}

/** An answer that comes when the test says so. */
function late<T>(answer: T) {
  // A promise runs its executor at once, so this placeholder is already replaced when the object
  // below is made.
  let give = () => {};
  const given = new Promise<T>((resolve) => {
    give = () => resolve(answer);
  });
  return { ask: () => given, give };
}

// In the third case the answer has no error of its own, so the text comes from the failed result,
// and the path has no target folder. The last case lacks a runtime and therefore names no file.
test.each([
  ['the run of a target', [ON_BOARD], { '/api/targets/run': FAILED }, '.agents/runtime/targets/sensor'],
  ['the build of a target', [ON_HOST], { '/api/targets/build': FAILED }, '.agents/runtime/targets/panel'],
  [
    'a project without targets',
    [],
    { '/api/apps/deploy': { ok: false, results: [FAILED] } },
    '.agents/runtime',
  ],
  ['a refused request', [ON_BOARD], { '/api/targets/run': { ok: false, error: 'no such name' } }, undefined],
])('a failure names the file that holds it: %s', async (_, targets, backend, folder) => {
  const { board, store } = open(targets, backend);
  await deployAndVerify(board);
  // For the refused request the expected value is undefined, and toEqual treats an undefined
  // property like a missing one.
  expect(store.get(deployErrorAtom)).toEqual({
    text: 'no such name',
    debugContext: folder && `${folder}/debug-context.json`,
  });
});

test.each([
  [true, 'Deployment verification failed (auto-rolled back to .prev): No answer'],
  [false, 'Board deployment failed: No answer'],
])(
  'a program that fails its check says why, and whether the old one is back: %s',
  async (rolled_back, text) => {
    // The receipt has a verdict but no error. With rolled_back true the text opens with the
    // sentence about the rollback; with false it opens with the answer's own error. "No answer"
    // follows the colon in both.
    const receipt = { id: 'sensor', ok: false, oracle_detail: 'No answer', rolled_back };
    const { board, store } = open([ON_BOARD], {
      '/api/targets/run': {
        ok: false,
        error: 'Board deployment failed',
        deploy_result: { deployed_applications: [receipt] },
      },
    });
    await deployAndVerify(board);
    expect(store.get(deployErrorAtom)?.text).toBe(text);
  },
);

test('a failed language test has no file to name', async () => {
  const { board, store } = open([], { '/api/setup/test-lang': { ok: false, results: [{ ok: false }] } });
  await runLanguageTest(board);
  expect(store.get(deployErrorAtom)).toEqual({ text: 'Check verification output below' });
});

// Each piece of work takes hold of project "a" before its first wait. After the switch it must
// still ask for "a", but may no longer write into cells that now stand for "b".
test('work that ends after a change of project stays with its own, and shows only in the status line', async () => {
  const build = late({ ok: true });
  const status = late({ ok: true, targets: [{ ...ON_HOST, runtime: {} }] });
  const logs = late({ ok: true, build_log: 'of a', run_log: 'of a' });
  const crash = late({ ok: true, crashed: true });
  const { board, store, called, showOther } = open([ON_HOST], {
    '/api/targets/build': build.ask,
    '/api/targets/run': { ...FAILED, deploy_result: { deployed_applications: [{ id: 'panel' }] } },
    '/api/targets/status': status.ask,
    '/api/targets/logs': logs.ask,
    '/api/apps/diagnose': crash.ask,
  });
  // The deploy goes first: before its first wait it makes "panel" the active target.
  const work = [deployAndVerify(board), diagnose(board), board.targets.now(), board.logs.now()];
  showOther();
  // The build is answered last, and the run is asked for only after that, so the run request goes
  // out while "b" is shown.
  for (const answer of [crash, status, logs, build]) answer.give();
  await Promise.all(work);

  expect(called('POST /api/targets/run')).toEqual([
    [{ project_id: 'a', project_dir: '/work/a', target_id: 'panel' }],
  ]);
  // "b" has no targets, so one late row of "a" would show up here. The run did bring a receipt for
  // "panel", which must be dropped as well.
  expect([store.get(targetRowsAtom), store.get(appDeployReceiptsAtom)]).toEqual([[], []]);
  expect([store.get(targetLogsAtom), store.get(deployErrorAtom), store.get(diagReportAtom)]).toEqual([
    null,
    null,
    null,
  ]);
  // The entry for "a" was made before the switch. The run that came after it must not add one for
  // "b".
  expect(store.get(activeTargetIdsAtom)).toEqual({ a: 'panel' });
  expect(store.get(deployingProjectAtom)).toBeNull();
  expect(store.get(statusMessageAtoms.bottom)).toBe('✗ Deploy failed: no such name');
});

test.each([
  ['the active target, which is there', 'sensor'],
  ["the sample's service, when it is not", 'am64x-device-service'],
])('a run report of the board is about %s', async (_, id) => {
  const inventory = { ok: true, categories: { managed_apps: [{ id }] } };
  // The active target is "sensor" in both cases; only the single application that the inventory
  // lists differs.
  const { board, called } = open([ON_BOARD], { '/api/board/inventory': inventory });
  await board.inventory.now();
  await writeRunReport(board);
  expect(called('POST /api/apps/run-report')).toEqual([[{ app_id: id }]]);
});

// The project's language is C, so neither "all" nor "c" is a change, and no question may appear.
test('the choice of a language changes the project only when the user agrees', () => {
  const { board, store } = open([]);
  const change = vi.fn(async () => undefined);
  for (const lang of ['all', 'c']) chooseLanguage(board, lang, change);
  expect(store.get(questionAtom)).toBeNull();

  chooseLanguage(board, 'go', change);
  // The deploy tab takes the new language at once, while the project itself waits for the answer
  // to the question.
  expect([store.get(deployLangAtom), change.mock.calls]).toEqual(['go', []]);
  expect(store.get(questionAtom)?.text).toContain('a change from C to Go');
  store.get(questionAtom)?.onAgree();
  expect(change.mock.calls).toEqual([['go']]);
});

// The real time of the inventory request lies between the two dates. A start in 2000 is older than
// the inventory, whose empty list then means stopped; a start in 2999 is newer, so the polled
// state stands.
test.each([
  ['newer', '2000-01-01', 'stopped'],
  ['older', '2999-01-01', 'running'],
])(
  'an inventory without a running target corrects it only when it is the newer: %s',
  async (_, started_at, shown) => {
    // Handed out one per request. The first is fine but lists nothing, which counts as an empty
    // board; the second fails without a list and must leave the last known one in place.
    const inventories = [{ ok: true }, { ok: false, error: 'The link is gone' }];
    const { board, store } = open([ON_BOARD], {
      '/api/targets/status': {
        ok: true,
        targets: [{ ...ON_BOARD, runtime: { run_state: 'running', started_at } }],
      },
      '/api/apps/control': { ok: true },
      '/api/board/inventory': () => inventories.shift(),
    });
    await board.targets.now();
    await controlApplication(board, 'clean');
    expect(store.get(targetRowsAtom)[0]?.runtime.run_state).toBe(shown);
    await board.inventory.now();
    expect(store.get(targetRowsAtom)[0]?.runtime.run_state).toBe(shown);
  },
);

// The backend calls the target stopped, yet the board runs a program of the same name. It is taken
// for this target when its hash equals the built "a1" or its folders include "/work/a"; the name
// alone is not enough. The last case shows that a list counts even in an answer that is not ok.
test.each([
  ['the newest build', { live_sha256: 'a1' }, 'running'],
  ['an older version', { live_sha256: 'b2', project_folders: ['/work/a'] }, 'running'],
  ["another project's namesake", { live_sha256: 'b2', project_folders: ['/work/b'] }, 'stopped'],
  ['a namesake from another computer', { live_sha256: 'b2' }, 'stopped'],
  ['the newest build, on a board without its agent', { live_sha256: 'a1' }, 'running', 'No cargo'],
])(
  'a target of which only the board still knows is shown as it runs there: %s',
  async (_, app, shown, error = '') => {
    let stopped_at: string | null = null;
    // A function, so that each poll reads the current stopped_at.
    const runtime = () => ({ run_state: 'stopped', started_at: null, stopped_at, artifact_sha256: 'a1' });
    const managed_apps = [{ id: 'sensor', running: true, pid: 7, ...app }];
    const { board, store } = open([ON_BOARD], {
      '/api/targets/status': () => ({ ok: true, targets: [{ ...ON_BOARD, runtime: runtime() }] }),
      '/api/board/inventory': { ok: !error, error, categories: { managed_apps } },
    });
    await board.targets.now();
    // No inventory has been asked for yet, so the polled state is shown unchanged.
    expect(store.get(targetRowsAtom)[0]?.runtime.run_state).toBe('stopped');
    await board.inventory.now();
    expect(store.get(targetRowsAtom)[0]?.runtime.run_state).toBe(shown);
    // A stop later than the inventory outweighs it, so the row follows the backend again.
    stopped_at = '2999-01-01';
    await board.targets.now();
    expect(store.get(targetRowsAtom)[0]?.runtime.run_state).toBe('stopped');
  },
);
