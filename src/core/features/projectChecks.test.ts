/*
 * Tests the check report against a real git repository that is made anew each time. `file` is a
 * valid report for the commit at HEAD during setup; the tests write it as it is, spoil one member,
 * or move the repository on, and then look at the resulting state.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestRepository } from '../git/testRepository';
import { readProjectChecks } from './projectChecks';

const check = { criterion: 'It starts', passed: true, detail: 'seen' };
let repo: TestRepository;
let file: object;

beforeEach(async () => {
  repo = await TestRepository.create();
  // Without this exclusion the report would itself count as an untracked file, and the state could
  // not be 'current'.
  repo.write('.git/info/exclude', '.*-checks.json\n');
  file = {
    version: 1,
    revision: await repo.git('rev-parse', 'HEAD'),
    checkedAt: '2026-01-02T03:04:05Z',
    checks: [check],
  };
});
afterEach(() => repo.remove());

const state = async () => (await readProjectChecks(repo.root)).state;

test('a report is current until the code changes', async () => {
  expect(await state()).toBe('none');
  repo.write('.varnet-checks.json', JSON.stringify(file));
  expect(await readProjectChecks(repo.root)).toMatchObject({
    state: 'current',
    checks: [check],
    source: { branch: 'main' },
  });
  repo.write('new', '');
  expect(await state()).toBe('historical');
  // The commit leaves the folder without changes again, but HEAD is no longer the revision in the
  // report.
  await repo.commit('second');
  expect(await state()).toBe('historical');
});

test('one fault makes the whole file invalid', async () => {
  // Each entry replaces or adds one member of a valid report. The repeated check breaks the rule
  // of distinct criteria, 101 checks are one over the limit, and the padding alone fills the
  // 65,536 bytes allowed, so the whole exceeds them.
  const faults = [
    { version: '1' },
    { revision: 'A'.repeat(40) },
    { checkedAt: 'soon' },
    { checks: [check, check] },
    { checks: [check, null] },
    { checks: [{ ...check, passed: 'true' }] },
    { checks: [{ ...check, detail: ' ' }] },
    { checks: Array.from({ length: 101 }, (_, index) => ({ ...check, criterion: `${index}` })) },
    { padding: 'x'.repeat(65_536) },
  ];
  for (const fault of faults) {
    repo.write('.kest-checks.json', JSON.stringify({ ...file, ...fault }));
    // The second argument names the faulty member when the expectation fails.
    expect(await readProjectChecks(repo.root), Object.keys(fault)[0]).toMatchObject({
      state: 'invalid',
      checks: [],
    });
  }
});

test('a link is not followed, and the earlier name does not stand in for it', async () => {
  repo.write('.varnet-checks.json', JSON.stringify(file));
  // The link's target would be accepted under its own name, so 'invalid' shows that neither way
  // leads to it.
  symlinkSync('.varnet-checks.json', join(repo.root, '.kest-checks.json'));
  expect(await state()).toBe('invalid');
});

test('a project in a subfolder is read in that subfolder of the chosen worktree', async () => {
  repo.write('tool/main.c', '');
  await repo.commit('the tool');
  repo.write('other', '');
  await repo.commit('something else');
  // The new worktree stands at 'something else' while the report names the first commit, hence
  // 'historical'. The last commit is still 'the tool', since the later one did not touch the
  // subfolder.
  await repo.git('worktree', 'add', '--detach', '../side');
  repo.write('../side/tool/.kest-checks.json', JSON.stringify(file));
  const [project, side] = [join(repo.root, 'tool'), join(repo.folder, 'side/tool')];
  expect(await readProjectChecks(project, side)).toMatchObject({
    state: 'historical',
    worktrees: [{ path: project }, { path: side, branch: undefined }],
    lastCommit: { subject: 'the tool' },
  });
  expect(await readProjectChecks(project, repo.folder)).toMatchObject({ state: 'invalid' });
});
