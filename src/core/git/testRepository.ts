/*
 * Gives tests a real git repository to change and throw away. `create` writes a file, sets up git
 * and commits; afterwards a test uses `write`, `git` and `commit`, and must call `remove` at the
 * end.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { runGit } from './runGit';

/** A repository with one commit, in a folder of its own. */
export class TestRepository {
  /**
   * Git prints resolved paths, so a temporary folder behind a link would not compare equal.
   */
  readonly folder = realpathSync(mkdtempSync(join(tmpdir(), 'git-test-')));
  /**
   * One level down, so that a test's `../wt` still lies in what `remove` deletes.
   */
  readonly root = join(this.folder, 'app');

  static async create(): Promise<TestRepository> {
    const repository = new TestRepository();
    // This also creates `root`, without which git could not start there.
    repository.write('readme', 'first');
    await repository.git('init', '-b', 'main');
    await repository.git('config', 'user.name', 'Test');
    await repository.git('config', 'user.email', 'test@example.com');
    await repository.commit('first');
    return repository;
  }

  async git(...args: string[]): Promise<string> {
    const run = await runGit(this.root, args);
    // A failed set-up step stops the test here.
    if (!run.ok) throw new Error(run.stderr);
    return run.stdout.trim();
  }

  write(name: string, text: string): void {
    const path = join(this.root, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }

  async commit(message: string): Promise<void> {
    await this.git('add', '-A');
    await this.git('commit', '-m', message);
  }

  remove(): void {
    rmSync(this.folder, { recursive: true, force: true });
  }
}

/** A folder so far down that no repository is found from it, whatever the temporary folder lies in. */
export function makeFolderOutside(root: string): string {
  const folder = join(root, ...Array<string>(16).fill('far'));
  mkdirSync(folder, { recursive: true });
  return folder;
}
