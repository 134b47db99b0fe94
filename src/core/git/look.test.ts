/*
 * Checks that a look at a repository does not start programs that its settings name. Each case in
 * the table plants a program that leaves a file `ran` beside the work tree, then runs one git
 * command twice: first as a look, then plainly. The plain run must create the file, which proves
 * that the preparation works. The last test covers what is reported when filters leave the changes
 * unknown.
 */
import { chmodSync, existsSync, rmSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { readLocalProjectGitStatus } from './local/localGit';
import { lookWithGit } from './look';
import { runGit } from './runGit';
import { TestRepository } from './testRepository';
import { readActivity } from './worktreeActivity';

let repository: TestRepository;
beforeEach(async () => {
  repository = await TestRepository.create();
});
afterEach(() => repository.remove());

describe('a look runs nothing that the repository names', () => {
  const STATUS = ['status', '--porcelain'];
  // The final `cat` passes the input on, so the program also works as a filter.
  const program = () => `echo ran >> '${join(repository.folder, 'ran')}'; cat`;
  const filterIn = async (root: string) => {
    await runGit(root, ['config', 'filter.x.clean', program()]);
    await runGit(root, ['config', 'core.attributesFile', join(repository.folder, 'attributes')]);
    repository.write('../attributes', '* filter=x');
  };
  const signWith = async (...setting: [string, string]) => {
    // A signed commit is made without a key: the signature goes in before the first blank line,
    // where a commit's headers end, and its second line starts with a space because it continues
    // the first.
    const commit = await repository.git('cat-file', 'commit', 'HEAD');
    const signature = 'gpgsig -----BEGIN PGP SIGNATURE-----\n -----END PGP SIGNATURE-----';
    repository.write('../commit', commit.replace('\n\n', `\n${signature}\n\n`));
    const signed = await repository.git('hash-object', '-t', 'commit', '-w', '../commit');
    await repository.git('reset', '--soft', signed);
    repository.write('../gpg', `#!/bin/sh\n${program()}`);
    chmodSync(join(repository.folder, 'gpg'), 0o755);
    await repository.git('config', 'gpg.program', join(repository.folder, 'gpg'));
    await repository.git('config', ...setting);
  };

  const WAYS: { way: string; args: string[]; prepare(): Promise<unknown> }[] = [
    {
      way: 'a filter',
      args: STATUS,
      async prepare() {
        await filterIn(repository.root);
        repository.write('readme', 'other');
      },
    },
    {
      way: 'a filter of a submodule',
      args: STATUS,
      async prepare() {
        // Git refuses to clone a submodule from a local path unless the file protocol is allowed.
        await repository.git('-c', 'protocol.file.allow=always', 'submodule', 'add', './', 'part');
        await repository.commit('part');
        await filterIn(join(repository.root, 'part'));
        repository.write('part/readme', 'other');
      },
    },
    {
      way: 'a hook, once a file has been touched',
      args: ['diff', '--stat'],
      async prepare() {
        repository.write('.git/hooks/post-index-change', `#!/bin/sh\n${program()}`);
        chmodSync(join(repository.root, '.git/hooks/post-index-change'), 0o755);
        // The old time no longer matches the index although the content does, so a plain `diff`
        // refreshes the index, and writing it runs the hook.
        utimesSync(join(repository.root, 'readme'), 1, 1);
      },
    },
    {
      way: 'a tool for the differences of a submodule',
      args: ['log', '-1', '--patch'],
      async prepare() {
        await repository.git('-c', 'protocol.file.allow=always', 'submodule', 'add', './', 'part');
        const part = join(repository.root, 'part');
        const author = ['-c', 'user.name=Test', '-c', 'user.email=test@example.com'];
        repository.write('part/readme', 'other');
        await repository.commit('part');
        await runGit(part, [...author, 'commit', '-am', 'other']);
        await repository.commit('other');
        // This makes `log --patch` show the submodule's own differences, which git works out
        // inside it, with its settings.
        await repository.git('config', 'diff.submodule', 'diff');
        await runGit(part, ['config', 'diff.x.command', program()]);
        repository.write('part/.gitattributes', '* diff=x');
      },
    },
    {
      way: 'a program for signatures',
      args: ['log', '-1'],
      prepare: () => signWith('log.showSignature', 'true'),
    },
    {
      way: 'the same for a format',
      args: ['show', '--no-patch'],
      // `%G?` asks for the state of the signature, so the check runs without `log.showSignature`.
      prepare: () => signWith('format.pretty', '%G?'),
    },
    {
      way: 'the program of a remote that has the missing files',
      args: STATUS,
      async prepare() {
        const tree = await repository.git('rev-parse', 'HEAD^{tree}');
        // Loose objects lie in folders named after the first two digits of their hash, so this
        // takes away the tree of HEAD; git then asks the promisor remote for it.
        rmSync(join(repository.root, '.git/objects', tree.slice(0, 2)), { recursive: true });
        const settings = {
          'core.repositoryformatversion': '1',
          'extensions.partialClone': 'origin',
          'remote.origin.promisor': 'true',
          'remote.origin.url': repository.folder,
          'remote.origin.uploadpack': program(),
        };
        for (const [name, value] of Object.entries(settings)) await repository.git('config', name, value);
      },
    },
  ];

  test.each(WAYS)('$way', async ({ args, prepare }) => {
    await prepare();
    const ran = join(repository.folder, 'ran');
    await lookWithGit(repository.root, args);
    expect(existsSync(ran)).toBe(false);
    await runGit(repository.root, args);
    expect(existsSync(ran)).toBe(true);
  });
});

test.each(['filter.x.clean', 'lfs.extension.x.clean'])(
  'what %s of the repository would have to judge is not known',
  async (filter) => {
    // The setting lands in the repository's own config, so the look refuses `status`; the branch
    // needs no file contents and stays known.
    await repository.git('config', filter, 'cat');
    expect(await readActivity(repository.root)).toMatchObject({ uncommittedCount: null });
    expect(await readLocalProjectGitStatus(repository.root)).toMatchObject({
      branch: 'main',
      changes: undefined,
    });
  },
);
