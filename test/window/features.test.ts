/*
 * Drives the real application through its window against a git repository made for the run, with
 * agent tools and a small gh script found first on the PATH. The tests share one repository, one
 * application and one page, and they run in order: the worktree of feat/login that the first test
 * makes is merged and offered for clean-up in the fourth. Results are read from three sides: the
 * text of the dialog, the files and branches on disk, and the command lines that the application
 * reports. A test that opens the dialog has to leave it closed for the next one.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestRepository } from '../../src/core/git/testRepository';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';

// The life of a feature in the real application: from its issue to the clean-up after the merge.

const GH = `#!/bin/sh
echo "$2" >> "$HOME/gh-calls"
case "$2" in
  create) cat > /dev/null; echo https://github.example/team/app/issues/7 ;;
  view) echo '{"number": 42, "title": "Add a watchdog", "body": "It barks.", "url": "https://github.example/team/app/issues/42"}' ;;
esac
`;

let repo: TestRepository;
let application: Application;
let page: Page;

beforeAll(async () => {
  repo = await TestRepository.create();
  const tools = join(repo.folder, 'tools');
  installAgentTools(tools);
  // The script appends its second argument to gh-calls in the home folder, so a test can count the
  // calls. It answers create with the address of issue 7 and view with issue 42; mode 0o755 makes
  // it executable.
  writeFileSync(join(tools, 'gh'), GH, { mode: 0o755 });
  application = new Application({ PATH: `${tools}:${process.env.PATH}`, KEST_SKIP_ONBOARDING: '1' });
  // A shell that reads its start-up files may set PATH anew, so both files put the tools folder in
  // front again for commands that run in a terminal.
  for (const file of ['.bash_profile', '.bashrc'])
    writeFileSync(join(application.home, file), `PATH=${tools}:$PATH\n`);
  const project = { id: 'app', name: 'app', path: repo.root, project_type: 'arm-embedded-app' };
  // The second project is an ordinary folder without a repository, which the last test needs.
  const plain = { ...project, id: 'plain', name: 'plain', path: join(repo.folder, 'plain') };
  mkdirSync(plain.path);
  mkdirSync(join(application.userData, 'backend'), { recursive: true });
  // The state has to be on disk before the launch, since the projects are expected in the window
  // right after it.
  writeFileSync(
    join(application.userData, 'backend/studio-state.json'),
    JSON.stringify({ projects: [project, plain] }),
  );
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
  // An option in a closed select does not count as visible, so the wait is for its presence in the
  // document.
  await page.locator('option[data-project-id="app"]').first().waitFor({ state: 'attached' });
});
afterAll(async () => {
  // The optional calls let the clean-up run when the set-up failed half-way and one of the two was
  // never made.
  await application?.dispose();
  repo?.remove();
});

const dialog = () => page.getByRole('dialog');
/**
 * A string matches any button whose name contains it, in either case, so several may fit; the last
 * in the document is pressed.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
const newFeature = async () => {
  await press('New feature');
  await dialog().getByLabel('Coding agent').selectOption('claude');
};
const row = (name: RegExp) => dialog().getByRole('checkbox', { name });
const worktree = (name: string) => join(repo.root, '.worktrees', name);
/**
 * Returns a polling expectation, not a string. Until a command line holds both agent.mjs and the
 * word, find gives undefined, the matcher fails and the poll tries again.
 */
const promptOfAgent = (word: string) =>
  expect.poll(
    () => application.commands().find((line) => line.includes('agent.mjs') && line.includes(word)),
    PATIENCE,
  );

test('no issue is made for a start that cannot be, and no second one after a start that failed', async () => {
  await newFeature();
  // The apostrophe and $(wait) would be changed or run by a shell if the title were not quoted.
  // The title is typed this once: closing and reopening the dialog has to keep it, as the prompt
  // at the end shows.
  await page.getByLabel('Feature / issue title').fill("Log in, don't $(wait)");
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  await newFeature();
  await page.getByLabel('Create a GitHub issue').selectOption('create');
  await page.getByLabel('New branch name').fill('feat/login');
  await page.getByLabel('Base ref').fill('no-such-ref');
  await press('Create issue & start feature');
  await dialog().getByText('does not know the base ref “no-such-ref”').waitFor();
  // The unknown base ref has to be noticed before gh is called, so the log of calls does not exist
  // yet.
  expect(existsSync(join(application.home, 'gh-calls'))).toBe(false);

  // A required smudge filter that runs false makes git fail while it writes the files of the new
  // worktree. That is later than the check of the base ref, so this time the issue has already
  // been made.
  repo.write('.git/info/attributes', '* filter=signed-out');
  await repo.git('config', 'filter.signed-out.smudge', 'false');
  await repo.git('config', 'filter.signed-out.required', 'true');
  await page.getByLabel('Base ref').fill('');
  await press('Create issue & start feature');
  await dialog().getByText('signed-out').waitFor();
  expect(await dialog().innerText()).toContain('Issue created. Retries will reuse it. #7');

  repo.write('.git/info/attributes', '');
  // With the attributes emptied the checkout succeeds. The button no longer offers to create an
  // issue, because number 7 is kept from the failed attempt.
  await press('Start feature');
  await promptOfAgent('issues/7').toContain(
    "Log in, don't $(wait) Use the linked issue as the requirements.",
  );
  // One line in the log proves that the second attempt reused the issue.
  expect(readFileSync(join(application.home, 'gh-calls'), 'utf8')).toBe('create\n');
  expect(await repo.git('-C', worktree('feat-login'), 'branch', '--show-current')).toBe('feat/login');
});

test('an existing issue names the branch and the terminal, and tells the agent what to do', async () => {
  await newFeature();
  await page.getByLabel('Start from').selectOption('issue');
  await page.getByLabel('Issue number or URL').fill('#42');
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  // Neither the start mode nor the number is entered again, so both must have outlived the Escape.
  await newFeature();
  await page.getByLabel('Issue number or URL').press('Enter');
  // The first Enter looks the issue up. The second may come only when the submit button is
  // enabled, or it would submit nothing.
  await dialog().locator('[type="submit"]:enabled').waitFor();
  await page.keyboard.press('Enter');
  await promptOfAgent('issues/42').toContain('Add a watchdog It barks.');
  await page.getByText('#42 Add a watchdog').first().waitFor();
  expect(existsSync(worktree('feat-42-add-a-watchdog'))).toBe(true);
});

test('whoever leaves a start that takes long gets the worktree, no agent, and the text back', async () => {
  const [hook, done] = [join(repo.root, '.git/hooks/post-checkout'), join(repo.folder, 'done')];
  // Git runs post-checkout at the end of worktree add, so the creation hangs until the file done
  // exists.
  writeFileSync(hook, `#!/bin/sh\nuntil [ -e '${done}' ]; do sleep 0.1; done\n`, { mode: 0o755 });
  await newFeature();
  await page.getByLabel('Feature / issue title').fill('Slow hooks');
  await page.getByLabel('Create a GitHub issue').selectOption('skip');
  await page.getByLabel('New branch name').fill('feat/slow');
  // The page's clock is taken over before the start, so the timers set by it can be run forward 61
  // seconds without waiting that long.
  await page.clock.install();
  await press('Start feature');
  await page.keyboard.press('Escape');
  // The first Escape has no effect while Cancel is disabled; the one after 61 seconds closes the
  // dialog.
  expect(await dialog().getByRole('button', { name: 'Cancel' }).isDisabled()).toBe(true);
  await page.clock.runFor(61_000);
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  writeFileSync(done, '');
  await page.clock.resume();
  // One is made after the other.
  const again = JSON.stringify({ projectPath: repo.root, branchName: 'feat/slow' });
  // This second request for the same branch waits for the first and then fails, as the branch
  // exists by then. Its answer therefore also tells that the slow worktree is finished, and the
  // checks below need no polling.
  expect(await page.evaluate(`codingArea.createWorktree(${again})`)).toMatchObject({ ok: false });
  rmSync(hook);
  expect(existsSync(worktree('feat-slow'))).toBe(true);
  expect(application.commands().join()).not.toContain('Slow hooks');
  await newFeature();
  expect(await page.getByLabel('Feature / issue title').inputValue()).toBe('Slow hooks');
  await page.keyboard.press('Escape');
});

test('the clean-up takes what is merged, and leaves what is in use or has moved on', async () => {
  // Commits one new file in the named worktree and returns the hash, which the caller can merge.
  // Separate file names keep the merges free of conflicts.
  const commitIn = async (name: string, file = name) => {
    writeFileSync(join(worktree(name), file), file);
    await repo.git('-C', worktree(name), 'add', file);
    await repo.git('-C', worktree(name), 'commit', '-m', file);
    return repo.git('-C', worktree(name), 'rev-parse', 'HEAD');
  };
  // Without a branch name git makes a branch called after the folder, here done. The worktree
  // moving is detached and has no branch.
  await repo.git('worktree', 'add', worktree('done'));
  await repo.git('worktree', 'add', '--detach', worktree('moving'));
  for (const name of ['feat-login', 'done', 'moving']) await repo.git('merge', await commitIn(name));
  repo.write('.git/info/exclude', '.worktrees\n');

  await press('Clean Git');
  await page.getByRole('button', { name: 'Clean Selected (3)' }).waitFor();
  await row(/worktrees\/done .*CLEAN/).uncheck();
  // A branch cannot be deleted while a worktree has it checked out, so its row is locked as long
  // as that worktree is not to be removed too.
  expect(await row(/^done IN USE BY WORKTREE/).isDisabled()).toBe(true);
  await row(/worktrees\/done .*CLEAN/).check();
  await row(/feat-login .*Open terminal/).check();
  await dialog().getByText('It will be skipped').waitFor();
  // This commit comes after the dialog has listed moving as merged, so the clean-up has to look
  // again before it removes anything.
  await commitIn('moving', 'late');
  await press('Clean Selected (4)');

  // Of the four selected entries the worktree and the branch done go. The worktree feat-login
  // stays for its open terminal, and moving for its late commit.
  await dialog().getByText('Removed 1 worktree(s), deleted 1 branch(es)').waitFor();
  const left = ['done', 'moving', 'feat-login'].filter((name) => existsSync(worktree(name)));
  expect(left).toEqual(['moving', 'feat-login']);
  expect(await row(/feat-login .*Open terminal/).isChecked()).toBe(true);
  // The list is fresh after the run: moving now shows unpushed work and is no longer selected.
  expect(await row(/moving .*DETACHED UNPUSHED/).isChecked()).toBe(false);
  await page.keyboard.press('Enter');
  await dialog().waitFor({ state: 'detached' });
});

test('in a project without a repository the dialog says how to make one', async () => {
  await page.locator('select:has(option[data-project-id="plain"])').selectOption('plain');
  await press('New feature');
  await dialog().getByText('git init').waitFor();
  expect(await dialog().getByRole('button', { name: 'Start feature' }).isDisabled()).toBe(true);
});
