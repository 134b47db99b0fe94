/*
 * Checks how gate commands are traced to the files they depend on. Splitting and path rules are
 * tried on plain strings, the lookups run against one repository on disk, and verification files
 * are classified and compared by path and digest alone. `beforeAll` writes the repository once and
 * later tests add to it, so a new fixture must not land on a path that another test's expectation
 * depends on.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestRepository } from '../../git/testRepository';
import { extractGatePrograms, extractGateScriptRelPaths, extractMakeTargetPaths } from './gateScripts';
import { isSafeRelativeSubpath } from './paths';
import { commandsOf, splitShellWords } from './shellWords';
import { looksAtNoSource } from './typeChecks';
import { diffVerificationLogicHashes, findNewSettings, isVerificationLogicPath } from './verificationLogic';

// An unclosed quote runs to the end of the text, keeping both spaces in `b  c`, and `''` still
// counts as a word.
test.each([
  [`a 'b c' ''`, ['a', 'b c', '']],
  [String.raw`a\ b "c\"d\e" 'f\'`, ['a b', String.raw`c"d\e`, 'f\\']],
  [`a && "b  c`, ['a', '&&', 'b  c']],
  ['  ', []],
])('the words of %s', (text, words) => expect(splitShellWords(text)).toEqual(words));

// Unlike the plain splitting above, this drops the empty word and keeps the backslash in `c\d`.
// `A=1` is cut off before the program, `B=2` alone is no command, and a single `&` does not
// separate.
test('a script falls into its commands', () => {
  expect(commandsOf(String.raw`A=1 a "x;\"y" '' && b c\d || e | f & g; B=2`)).toEqual([
    ['a', 'x;"y'],
    ['b', 'c\\d'],
    ['e'],
    ['f', '&', 'g'],
  ]);
  expect(() => splitShellWords('a\0')).toThrow('Unsafe NUL');
});

test('only paths that stay inside are safe', () => {
  const safe = ['a/../b', './x', 'x/.'];
  // `..\x` is refused because a backslash counts as a slash, whereas `a/../b` passes since it
  // folds to `b`.
  const unsafe = ['../x', '/etc/passwd', 'a/../../x', '..\\x', '', 'a\0', 3];
  expect([...safe, ...unsafe].filter(isSafeRelativeSubpath)).toEqual(safe);
});

let project: TestRepository;
beforeAll(async () => {
  project = new TestRepository();
  // `test` calls itself, so the search has to cope with a cycle. For npm, `pre.sh` is reached only
  // through `pretest`, which no command names.
  const scripts = { pretest: 'sh pre.sh', test: 'CI=1 node tools/check && npm test', build: 'sh b.sh' };
  project.write('package.json', JSON.stringify({ scripts, workspaces: ['typed', '*'] }));
  project.write('pnpm-workspace.yaml', "packages:\n  - 'web' # the shop");
  const lint = { lint: 'lint --config=rules', build: 'true' };
  project.write('web/package.json', JSON.stringify({ name: '@shop/web', scripts: lint }));
  // `all` calls itself fifty times, so a search that followed each call anew would multiply at
  // every level. The `# why` line must not end the recipe.
  project.write(
    'Makefile',
    `.PHONY: all\nall:\n\t@sh pre.sh\n# why\n${'\tmake all\n'.repeat(50)}b:\n\t-sh b.sh`,
  );
  // Holds an assignment that looks like a rule, needs continued on a second line, a rule for two
  // names, and a phony target.
  project.write(
    'web/Makefile',
    'FILES := x:y\ncheck: lint \\\n  unit src.c\n\ttrue\nlint unit: ; true\ndocs:\n.PHONY: unit',
  );
  const types = { types: 'tsc --noEmit', all: 'npm run types && cd app && tsc --noEmit' };
  project.write('typed/package.json', JSON.stringify({ scripts: types }));
  // This configuration names no file of its own; only the one in `app` includes sources.
  project.write('typed/tsconfig.json', '{ "files": [], "references": [{ "path": "./app" }] }');
  project.write('typed/app/tsconfig.json', '{ "include": ["src"] }');
  for (const name of ['pre.sh', 'b.sh', 'tools/check.js', 'web/rules', '../outside']) project.write(name, '');
  // The link lies inside the worktree but its target does not, so its name alone must not make it
  // a gate file.
  symlinkSync('../outside', join(project.root, 'link'));
});
afterAll(() => project.remove());

// `web` is reached by prefix, name and path. `--workspaces` gives nothing, as no single member is
// meant, and `npm build` gives nothing because npm needs `run`. `bash tools/check` does not find
// `check.js`: the extension is not completed for a shell.
test.each([
  ['npm run test', 'package.json pre.sh tools/check.js'],
  ['npm --prefix web run lint', 'web/package.json web/rules'],
  ['npm run lint -w @shop/web', 'web/package.json web/rules'],
  ['yarn workspace @shop/web lint', 'web/package.json web/rules'],
  ['pnpm --filter=./web build', 'web/package.json'],
  ['pnpm -w build', 'b.sh package.json'],
  ['npm run build --workspaces', ''],
  ['npm --prefix ../other run build -- tools/check', 'b.sh package.json tools/check.js'],
  ['yarn build', 'b.sh package.json'],
  ['npm build', ''],
  ['bash tools/check link ../outside', ''],
  ['make', 'Makefile pre.sh'],
  ['make -j2 V=1 b', 'Makefile b.sh'],
])('%s refers to: %s', (command, files) => {
  const [executable = '', ...argv] = splitShellWords(command);
  expect([...extractGateScriptRelPaths(project.root, [{ executable, argv }])].sort().join(' ')).toBe(files);
});

// The folder changes in many ways: to a folder that exists, to one that does not, within a
// subshell, or through a variable that cannot be known from the text. Each row must still lead to
// the same script.
test.each([
  'cd tools && node check',
  'cd -- tools; node check',
  'cd build && cmake .. && node ../tools/check',
  'cd build && cc ../cart.c && ../tools/check.js',
  '(cd tools && node check)',
  '(cd docs && node site) && node tools/check',
  'cd $(CURDIR) && node tools/check',
  'cd %INIT_CWD% && node tools/check',
  'cd $(git rev-parse --show-toplevel); node tools/check',
  `cd \${x:-.} && cmake .. && cd .. && node tools/check`,
  'cd docs && cd - > /dev/null && node tools/check',
  'cd /app && node tools/check',
  'cd && node tools/check',
  'cd "$(dirname "$0")/tools" && node check',
  'cd $$PWD/tools && \\\n\tnode check',
  'cd packages/$NAME/tools && node tools/check',
])('a recipe "%s" refers to the script that it runs', (recipe) => {
  project.write('part/Makefile', `all:\n\t${recipe}\n`);
  // `part/cart.c` exists, so its absence from the result shows that a compiler's input is not
  // listed as a script.
  for (const path of ['part/tools/check.js', 'part/cart.c']) project.write(path, '');
  const gate = { executable: 'make', argv: [], cwdRel: 'part' };
  const files = [...extractGateScriptRelPaths(project.root, [gate])];
  expect(files).toEqual(['part/Makefile', 'part/tools/check.js']);
});

// `make` gives nothing because `all` is phony. In `web`, `check` leads to `lint` and `unit`;
// `unit` is phony and `src.c` has no rule, so two names remain. A target that was asked for counts
// even without a makefile.
test.each([
  ['make', ''],
  ['make b', 'b'],
  ['make -C web', 'web/check web/lint'],
  ['make -C tools build', 'tools/build'],
])('a new file makes "%s" do nothing when it is called: %s', (command, files) => {
  const [executable = '', ...argv] = splitShellWords(command);
  expect([...extractMakeTargetPaths(project.root, [{ executable, argv }])].sort().join(' ')).toBe(files);
});

// `-b` builds the referenced projects, and a named source file is looked at directly, so neither
// is idle. `all` fails because its second check, in `app`, has sources; `eslint .` contains no
// type check at all.
test.each([
  ['npx tsc --noEmit', true],
  ['vue-tsc --noEmit -p .', true],
  ['npm run types', true],
  ['tsc --noEmit -p tsconfig.app.json', false],
  ['tsc -b', false],
  ['tsc --noEmit tools/check.ts', false],
  ['npm run all', false],
  ['eslint .', false],
])('where tsconfig.json only refers to others, "%s" looks at no file: %s', (command, isIdle) => {
  const [executable = '', ...argv] = splitShellWords(command);
  expect(looksAtNoSource(project.root, { executable, argv, cwdRel: 'typed' })).toBe(isIdle);
});

test('tests, their settings and manifests are verification logic', () => {
  const logic = [
    'src/a.test.ts',
    'tests/u/a.py',
    'a_test.go',
    'main_test.ts',
    'cart_spec.rb',
    'src/test_cart.c',
    'cart_test.cc',
    'Shop.Tests/CartTests.cs',
    'scripts/check_a',
    'tsconfig.b.json',
    'x/Cargo.toml',
    'GNUmakefile',
    '.mocharc.yml',
    'vite.config.ts',
    'x/.cargo/config.toml',
    '.pytest.toml',
    'vitest.workspace.ts',
    'deno.jsonc',
    '.config/nextest.toml',
    '.mvn/maven.config',
    'run',
  ];
  // The added paths are near misses: `test` within a longer word, `.test.` in a folder's name, or
  // `config.toml` outside `.cargo`.
  const paths = [
    ...logic,
    'src/app.ts',
    'latest/a.js',
    'latest.js',
    'Latest.java',
    'src/testimonials.ts',
    'src/spec.ts',
    'a.test.d/b',
    'config.toml',
    '',
  ];
  // `run` matches no pattern and counts only because it is passed as a gate script.
  expect(paths.filter((path) => isVerificationLogicPath(path, new Set(['run'])))).toEqual(logic);
});

test('what a shell script calls is found, but large files, mostly data, are not searched', () => {
  project.write('tools/ci', '#!/bin/sh\nuv run pytest');
  // About 400 KB, with `uvx` on its first line: its absence from the result shows that the file
  // was not searched.
  project.write('data.sh', `uvx\n${'1,2\n'.repeat(100_000)}`);
  const argv = ['tools/ci', 'data.sh'];
  const programs = extractGatePrograms(project.root, [{ executable: 'python3', argv }]);
  expect([...programs].filter((name) => /^(?:python3|uvx?)$/.test(name))).toEqual(['python3', 'uv']);
});

test('an edited or deleted test is a change, a new one is not', () => {
  expect(diffVerificationLogicHashes({ a: '1' }, { a: '1', b: '2' }).changed).toBe(false);
  // Every plain object inherits `constructor`, so it is reported as deleted only if own keys alone
  // are compared.
  expect(diffVerificationLogicHashes({ a: '1', constructor: '1' }, { a: '2', b: '2' })).toMatchObject({
    changed: true,
    summary: 'M a\nD constructor\nA b (new test/check)',
  });
});

// Reach is the folder around the setting: `web/.cargo/config` covers `web/` and so the locked
// `web/package.json`, while `tests/new/conftest.py` covers no locked file. At the root it covers
// everything.
test('new settings matter where they reach what is locked', () => {
  const locked = { 'tests/a.py': '1', 'web/package.json': '1' };
  const reaching = [
    'conftest.py',
    'tests/conftest.py',
    'web/.npmrc',
    '.cargo/config.toml',
    'web/.cargo/config',
    'web/.config/nextest.toml',
  ];
  const harmless = [
    'tests/b.py',
    'tests/new/conftest.py',
    'api/package.json',
    'api/.cargo/config',
    'api/.config/nextest.toml',
    'yarn.lock',
  ];
  const materialized = Object.fromEntries([...reaching, ...harmless].map((path) => [path, '2']));
  expect(findNewSettings(locked, { ...locked, ...materialized })).toEqual(reaching);
});
