// What verification gates promise, on Linux:
//   node bench/gates.mjs projects  real projects pass their own tests in the sandbox, without network
//   node bench/gates.mjs tools     the usual checks pass for right code, send wrong code back and leave no trace,
//                                  in the sandbox of today's and of older versions, and without one
//   node bench/gates.mjs copy      20,000 files against `cp -r`, a terminal's echo meanwhile, and a file of 3 GB
//   node bench/gates.mjs verify [other checkouts]
//                                  what a verification takes beside its gates, in turns with other versions
import { execSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import pty from '@lydell/node-pty';
import { build } from 'esbuild';
import { esbuildPageScripts } from '../scripts/pageScripts.mjs';

/**
 * Runs verification gates on projects made for the purpose and prints what happened. The gate code
 * is bundled from a checkout's sources; then one of four trials, named on the command line, builds
 * git projects in a temporary folder, takes a read-only snapshot of each and runs commands on it
 * or times the copying. The trials change the process environment, which the shell helper and the
 * gates read, so their order of steps matters. The folder is removed at the end, whether or not
 * the trial succeeded.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
/**
 * Output is captured and returned as a Buffer, and a command that exits with an error throws. So a
 * project that can't be set up ends the whole trial.
 */
const sh = (cwd, line, more) => execSync(line, { cwd, stdio: 'pipe', ...more });

const { materializeReadOnlySnapshot, runOrderedGates } = await load(root);
try {
  // An unknown name finds no function, and the call throws; the folder is still removed.
  await { projects, tools, copy, verify }[process.argv[2] ?? 'projects']();
  console.log(`load of the machine: ${loadavg()[0].toFixed(1)}`);
} finally {
  rmSync(folder, { recursive: true, force: true });
}

/**
 * Bundles the gate modules of one checkout behind an entry that exists only in memory. Its
 * resolveDir makes the relative exports resolve inside that checkout, so verify can hold several
 * versions in one process.
 */
async function load(checkout) {
  const names = ['runOrderedGates', 'snapshot/readOnlyCopy', 'snapshot/liveSnapshot'];
  const contents = names.map((name) => `export * from './${name}';`).join('');
  // The name carries the path, `/a/b` becoming `-a-b.mjs`. With one shared name, a later bundle
  // would overwrite an earlier one, and the import cache would hand back the first module again.
  const outfile = join(folder, `${checkout.replaceAll('/', '-')}.mjs`);
  const stdin = { contents, resolveDir: join(checkout, 'src/core/gates') };
  await build({
    ...{ stdin, outfile, bundle: true, format: 'esm', platform: 'node' },
    plugins: [esbuildPageScripts],
  });
  return import(outfile);
}

async function projects() {
  // The only project not made here: the gate works on the checkout itself.
  await check('this project', root, 'npx vitest run src/core/gates/references');

  const npm = project('npm', {
    'package.json':
      '{ "scripts": { "test": "node --test" }, "dependencies": { "one": "file:one-1.0.0.tgz" } }',
    'one/package.json': '{ "name": "one", "version": "1.0.0" }',
    'one/index.js': 'module.exports = 1',
    'a.test.js': `require('assert').equal(require('one'), 1)`,
  });
  // Packing writes the `one-1.0.0.tgz` that package.json asks for, so it has to come first. The
  // install then needs no registry.
  sh(npm, 'npm pack ./one && npm install --offline');
  await check('npm', npm, 'npm test');

  const workspace = project('workspace', {
    'package.json': '{ "workspaces": ["packages/*"] }',
    'packages/a/package.json': '{ "name": "a", "version": "1.0.0", "scripts": { "test": "node --test" } }',
    'packages/a/a.test.js': `require('assert').equal(require('b'), 1)`,
    'packages/b/package.json': '{ "name": "b", "version": "1.0.0" }',
    'packages/b/index.js': 'module.exports = 1',
  });
  // Package `a` doesn't declare `b`; its test finds it only through the link that this install
  // puts in node_modules.
  sh(workspace, 'npm install --offline');
  await check('npm workspace', workspace, 'npm test -w a');

  const python = project('python', {
    'test_a.py':
      'import pip, unittest\nclass A(unittest.TestCase):\n  def test(self): assert ".venv" in pip.__file__',
  });
  sh(python, 'python3 -m venv .venv');
  // The test asks where pip was loaded from, so a system Python in place of the environment's
  // would fail it. The second gate starts pip through its own script, whose first line names the
  // interpreter by absolute path.
  await check('Python', python, '.venv/bin/python -m unittest', '.venv/bin/pip --version');

  const crate = (name) => `[package]\nname = "${name}"\nversion = "1.0.0"\nedition = "2021"\n`;
  const one = project('one', { 'Cargo.toml': crate('one'), 'src/lib.rs': 'pub const ONE: u8 = 1;' });
  const rust = project('rust', {
    'Cargo.toml': `${crate('a')}[dependencies]\none = { git = "file://${one}" }`,
    'src/lib.rs': '#[test] fn one() { assert_eq!(one::ONE, 1) }',
  });
  // Cargo's downloads go to a folder outside the project, so the gate has to reach them there. It
  // must be set before the fetch, which fills it.
  process.env.CARGO_HOME = join(folder, 'cargo');
  // Cargo can fetch a git dependency only once it has a commit. The identity is given inline, so
  // the machine's git needs no user configured.
  sh(one, 'git add . && git -c user.name=a -c user.email=a@example.com commit -m one');
  sh(rust, 'cargo fetch');
  await check('Rust', rust, 'cargo test');

  const nvm = join(folder, 'home/.nvm/versions/node/v20');
  // The npm command is usually a link to `npm/bin/npm-cli.js`; two steps up from the real file is
  // the package folder. So `/usr/lib/node_modules/npm/bin/npm-cli.js` gives
  // `/usr/lib/node_modules/npm`.
  const npmFolder = join(realpathSync(sh(root, 'command -v npm').toString().trim()), '../..');
  for (const name of ['bin', 'lib']) mkdirSync(join(nvm, name), { recursive: true });
  // Copies with -L, so that links inside npm become real files and nothing points back to the
  // system's installation. The link `bin/npm` is relative to `bin`, as in a normal Node folder.
  sh(
    nvm,
    `cp '${process.execPath}' bin && cp -rL '${npmFolder}' lib/npm && ln -s ../lib/npm/bin/npm-cli.js bin/npm`,
  );
  // This changes HOME and PATH for the rest of the process, so the case comes last: the projects
  // above need the machine's own tools and home.
  Object.assign(process.env, { HOME: join(folder, 'home'), PATH: `${nvm}/bin:${process.env.PATH}` });
  // Added to the npm project from above, where `node --test` picks it up beside the first test. It
  // fails if the gate ran with another Node than the one under `.nvm`.
  writeFileSync(join(npm, 'b.test.js'), `require('assert').match(process.execPath, /.nvm/)`);
  await check('Node under ~/.nvm', npm, 'npm test');
}

/**
 * Writes the files, given as path to content, into a new folder under the benchmark's own and
 * makes it a repository. Nothing is committed, so the files start out untracked. Projects are
 * siblings: `../plain` or `../proxy` in a command stays inside the temporary folder.
 */
function project(name, files) {
  const path = join(folder, name);
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(join(path, file)), { recursive: true });
    writeFileSync(join(path, file), content);
  }
  sh(path, 'git init');
  return path;
}

/**
 * Takes one snapshot of the project and runs the commands on it in order, each as a required gate.
 * The caller gets the whole result, with a record per gate run, and the snapshot is cleaned up
 * whether the run resolves or rejects.
 */
async function runGates(path, mode, commands, allowNetwork = false) {
  const gates = commands.map((command) => {
    // Split at single spaces with no shell: `npm test -w a` becomes `npm` with `test`, `-w` and
    // `a`. Quotes, `&&` or variables would reach the program as plain text.
    const [executable, ...argv] = command.split(' ');
    return { id: command, executable, argv, required: true, allowNetwork };
  });
  const materialized = await materializeReadOnlySnapshot(path, gates, mode);
  const batch = { batchId: 'bench', gates, lockedIsolationMode: mode, materialized };
  // Passed without its object, so cleanup must not depend on `this`.
  return runOrderedGates(batch).finally(materialized.cleanup);
}

/**
 * Prints a line for each gate and goes on: a failed gate neither throws nor changes the exit code,
 * so the projects after it still run.
 */
async function check(name, path, ...commands) {
  const { records, sandboxBlocked } = await runGates(path, 'linux_bwrap', commands);
  for (const { gateId, passed, durationMs, outputExcerpt } of records) {
    console.log(`${name}, ${gateId}: ${passed ? `passed in ${durationMs} ms` : `FAILED\n${outputExcerpt}`}`);
  }
  if (sandboxBlocked) console.log(`${name}: BLOCKED, ${sandboxBlocked.reason}`);
}

/**
 * Takes each usual project down three roads. On each, the right code must pass and leave the
 * worktree unchanged, and then the wrong code must fail for the expected reason. The install runs
 * once, so the three roads work on the same dependencies.
 */
async function tools() {
  const oldBwrap = join(folder, 'old');
  mkdirSync(oldBwrap);
  // Looked up before PATH is changed. The script below calls it by this path; by name it would
  // find itself and never end.
  const real = sh(folder, 'command -v bwrap').toString().trim();
  // Stands in for a bwrap without overlays: it exits with 1 if `--overlay-src` is among the
  // arguments and otherwise hands them on unchanged.
  const script = `#!/bin/sh\ncase "$*" in *--overlay-src*) exit 1;; esac\nexec ${real} "$@"`;
  writeFileSync(join(oldBwrap, 'bwrap'), script, { mode: 0o755 });
  const path = process.env.PATH;
  const roads = [
    ['sandbox', 'linux_bwrap', path],
    ['older sandbox', 'linux_bwrap', `${oldBwrap}:${path}`],
    ['no sandbox', 'host_env_only', path],
  ];
  // Part of a project's name is enough: `tsc` picks both `tsc with build info` and `tsc -b`.
  const only = process.argv[3];
  for (const { name, files, install, worktree = '', installs, gates, wrong, words } of usualProjects()) {
    if (only && !name.includes(only)) continue;
    const checkout = project(name, files);
    sh(checkout, install);
    // An empty worktree leaves the checkout itself. The name hides the benchmark's own root within
    // this loop.
    const root = join(checkout, worktree);
    for (const [road, mode, searchPath] of roads) {
      process.env.PATH = searchPath;
      // Read anew on each road, because putting the right code back below gives the file a new
      // time, which would show as a change.
      const before = contentsOf(root);
      const right = await runGates(root, mode, gates, installs);
      // Compared before the wrong code is written, so that only what the gates did can show.
      const changes = difference(before, contentsOf(root));
      const [file, text] = wrong;
      writeFileSync(join(root, file), text);
      const bad = await runGates(root, mode, gates, installs);
      // The right text comes from the project's own files, so the file named in `wrong` has to be
      // one of their keys.
      writeFileSync(join(root, file), files[file]);
      const failures = right.records.filter(({ passed }) => !passed);
      // Only the last gate that left a record is searched, so that is where a project's expected
      // words must turn up.
      const output = bad.records.at(-1)?.outputExcerpt ?? '';
      // Failing is not enough: a missing tool would fail as well. The words prove that the check
      // saw the changed code.
      const isSentBack = !bad.allRequiredPassed && output.includes(words);
      console.log(
        `${name}, ${road}: right code ${right.allRequiredPassed ? 'passes' : 'FAILS'}, wrong code ${isSentBack ? 'is sent back' : 'IS NOT'}, the worktree ${changes ? 'HAS CHANGED' : 'is as it was'}`,
      );
      for (const { gateId, outputExcerpt } of failures) console.log(`  ${gateId}: ${outputExcerpt}`);
      if (!isSentBack) console.log(`  ${output}`);
      if (changes) console.log(`  ${changes}`);
    }
    // The next project's install must find the real bwrap and the usual PATH again.
    process.env.PATH = path;
  }
}

/**
 * The table that tools works through. `install` is a shell line run once in the checkout, while
 * `gates` are split at spaces and run without a shell. `wrong` holds a file and its faulty text,
 * and `words` is what the output must then contain. `installs` allows the gates network access,
 * and `worktree` names a folder to verify instead of the checkout.
 */
function usualProjects() {
  // Left open at the end, so that each project appends its own packages.
  const venv = 'python3 -m venv .venv && .venv/bin/pip -q install';
  const ignored = { '.gitignore': 'node_modules\n.venv\n' };
  const ts = 'export const one: number = 1;\n';
  // A string where a number is declared is an error that only a type check finds, which suits a
  // gate that emits and runs nothing.
  const wrongTs = ['src/a.ts', `export const one: number = 'x';\n`];
  const tsconfig = (more) =>
    JSON.stringify({
      compilerOptions: { strict: true, skipLibCheck: true, types: [], ...more },
      include: ['src'],
    });
  // A worktree can only be added for an existing commit, so the project that uses one commits
  // first.
  const commit = 'git -c user.name=a -c user.email=a@example.com commit -m one';
  // Composer loads a package's `files` entries with its autoloader, which defines the package's
  // constant. The test prints three of them in a row: 111 for right code, and 112 once `ONE` is 2,
  // the words looked for there.
  const phpPackage = (name) =>
    JSON.stringify({ name: `shop/${name}`, version: '1.0.0', autoload: { files: [`${name}.php`] } });
  // The module type makes `.js` files ES modules, so projects whose tests call `require` write
  // their package.json themselves.
  const scripts = (test) =>
    JSON.stringify({ name: 'shop', version: '1.0.0', type: 'module', scripts: { test } });
  return [
    {
      name: 'pytest and mypy',
      files: {
        ...ignored,
        'pyproject.toml':
          '[build-system]\nrequires = ["setuptools"]\nbuild-backend = "setuptools.build_meta"\n[project]\nname = "shop"\nversion = "1"\n',
        'src/shop/__init__.py': 'def one() -> int:\n    return 1\n',
        'src/shop/test_inner.py': 'import shop\ndef test_inner() -> None:\n    assert shop.one() == 1\n',
        'conftest.py': 'import shop\n',
        'tests/test_a.py': 'import shop\ndef test_one() -> None:\n    assert shop.one() == 1\n',
      },
      install: `${venv} -U setuptools wheel pytest mypy && .venv/bin/pip -q install --no-build-isolation -e .`,
      gates: ['mypy src', 'pytest --junitxml=report.xml'],
      wrong: ['src/shop/__init__.py', 'def one() -> int:\n    return 2\n'],
      words: 'assert 2 == 1',
    },
    {
      name: 'tsc with build info',
      files: {
        ...ignored,
        'package.json': scripts('true'),
        'src/a.ts': ts,
        'tsconfig.json': tsconfig({ incremental: true, outDir: 'lib' }),
      },
      install: 'npm install -D typescript@5 && npx tsc',
      gates: ['tsc --noEmit'],
      wrong: wrongTs,
      words: 'error TS2322',
    },
    {
      name: 'tsc -b',
      files: {
        ...ignored,
        'package.json': scripts('tsc -b && node --test lib'),
        'src/a.ts': ts,
        'src/a.test.ts': `import { one } from './a.js';\nif (one !== 1) throw new Error('not one');\n`,
        'tsconfig.json': tsconfig({
          composite: true,
          outDir: 'lib',
          module: 'nodenext',
          tsBuildInfoFile: 'node_modules/.tmp/a.tsbuildinfo',
        }),
      },
      install: 'npm install -D typescript@5 && npx tsc -b',
      gates: ['tsc -b', 'npm test'],
      wrong: ['src/a.ts', 'export const one: number = 2;\n'],
      words: 'not one',
    },
    {
      name: 'make check',
      files: {
        Makefile: 'check: try\n\t./try\ntry: a.c\n\t$(CC) -o $@ a.c\n',
        'a.c': '#include <stdio.h>\nint main(void) { puts("one"); return 0; }\n',
      },
      install: 'make check',
      gates: ['make check'],
      wrong: ['a.c', '#include <stdio.h>\nint main(void) { puts("not one"); return 1; }\n'],
      words: 'not one',
    },
    {
      name: 'npm test with Vitest',
      files: {
        ...ignored,
        'package.json': scripts('vitest run'),
        'vitest.config.js': 'export default {};\n',
        'a.js': 'export const one = 1;\n',
        'a.test.js': `import { expect, test } from 'vitest';\nimport { one } from './a.js';\ntest('one', () => expect(one).toBe(1));\n`,
      },
      install: 'npm install -D vitest',
      gates: ['npm test', 'vitest run'],
      wrong: ['a.js', 'export const one = 2;\n'],
      words: 'expected 2 to be 1',
    },
    {
      name: 'npm test in a worktree where Vitest has run',
      files: {
        '.gitignore': 'node_modules\n.worktrees\n',
        'package.json': scripts('vitest run'),
        'a.js': 'export const one = 1;\n',
        'a.test.js': `import { expect, test } from 'vitest';\nimport { one } from './a.js';\ntest('one', () => expect(one).toBe(1));\n`,
      },
      install: `npm install -D vitest && git add . && ${commit} && git worktree add .worktrees/feat && cd .worktrees/feat && npx vitest run && ls node_modules/.vite`,
      worktree: '.worktrees/feat',
      gates: ['npm test'],
      wrong: ['a.js', 'export const one = 2;\n'],
      words: 'expected 2 to be 1',
    },
    {
      name: 'Playwright',
      files: {
        '.gitignore': 'node_modules\ntest-results\n',
        'package.json': JSON.stringify({
          scripts: { pretest: 'playwright install chromium', test: 'playwright test' },
        }),
        'page.js': `module.exports = '<h1>1</h1>';\n`,
        'a.spec.js': `const { expect, test } = require('@playwright/test');\ntest('one', async ({ page }) => {\n  await page.setContent(require('./page'));\n  expect(await page.textContent('h1')).toBe('1');\n});\n`,
      },
      install: 'npm install -D @playwright/test && npx playwright install chromium',
      gates: ['npx playwright test', 'npm test'],
      wrong: ['page.js', `module.exports = '<h1>2</h1>';\n`],
      words: 'Received: "2"',
    },
    {
      name: 'PHP with an ignored vendor',
      files: {
        '.gitignore': 'vendor\n',
        'composer.json': JSON.stringify({
          autoload: { 'psr-4': { 'Shop\\': 'src/' } },
          repositories: [
            { type: 'path', url: 'packages/copied', options: { symlink: false } },
            { type: 'path', url: 'packages/linked' },
            { packagist: false },
          ],
          require: { 'shop/copied': '*', 'shop/linked': '*' },
        }),
        'packages/copied/composer.json': phpPackage('copied'),
        'packages/copied/copied.php': '<?php const COPIED = 1;\n',
        'packages/linked/composer.json': phpPackage('linked'),
        'packages/linked/linked.php': '<?php const LINKED = 1;\n',
        'src/One.php': '<?php namespace Shop; class One { const ONE = 1; }\n',
        'test.php': `<?php require 'vendor/autoload.php'; echo COPIED, LINKED, Shop\\One::ONE; exit(Shop\\One::ONE === COPIED ? 0 : 1);\n`,
      },
      install: 'composer install',
      gates: ['php test.php', 'php test.php'],
      wrong: ['src/One.php', '<?php namespace Shop; class One { const ONE = 2; }\n'],
      words: '112',
    },
    {
      name: 'mvn compile',
      files: {
        '.gitignore': 'target\n',
        'pom.xml':
          '<project><modelVersion>4.0.0</modelVersion><groupId>a</groupId><artifactId>a</artifactId><version>1</version><properties><maven.compiler.source>8</maven.compiler.source><maven.compiler.target>8</maven.compiler.target></properties><build><plugins><plugin><artifactId>maven-resources-plugin</artifactId><version>3.3.1</version></plugin><plugin><artifactId>maven-compiler-plugin</artifactId><version>3.13.0</version></plugin></plugins></build></project>\n',
        'src/main/java/One.java': 'class One { int one = 1; }\n',
      },
      install: 'mvn -o compile',
      gates: ['mvn compile', 'mvn compile'],
      wrong: ['src/main/java/One.java', 'class One { int one = "x"; }\n'],
      words: 'incompatible types',
    },
    {
      name: 'next build',
      files: {
        '.gitignore': 'node_modules\n.next\n',
        'package.json': JSON.stringify({
          scripts: { build: 'next build' },
          dependencies: { next: '^16', react: '^19', 'react-dom': '^19' },
        }),
        'app/layout.js':
          'export default ({ children }) => (\n  <html lang="en">\n    <body>{children}</body>\n  </html>\n);\n',
        'app/page.js': `import { one } from '../one';\nexport default () => <p>{one}</p>;\n`,
        'one.js': 'export const one = 1;\n',
      },
      install: 'npm install && npm run build',
      gates: ['npm run build', 'npm run build'],
      wrong: ['one.js', 'export const two = 2;\n'],
      words: 'one',
    },
    {
      name: 'pnpm test',
      files: {
        ...ignored,
        'package.json': JSON.stringify({
          name: 'shop',
          private: true,
          scripts: { test: 'node a.test.js' },
          dependencies: { inner: 'workspace:*', picocolors: '1.1.1' },
        }),
        'pnpm-workspace.yaml': 'packages: [inner]\n',
        'inner/package.json': '{ "name": "inner", "version": "1.0.0", "main": "a.js" }',
        'inner/a.js': 'module.exports = 1;\n',
        'a.test.js': `require('picocolors'); if (require('inner') !== 1) throw new Error('not one');\n`,
      },
      install: 'pnpm install',
      gates: ['pnpm test'],
      wrong: ['inner/a.js', 'module.exports = 2;\n'],
      words: 'not one',
    },
    {
      name: 'installing with npm',
      files: {
        ...ignored,
        'package.json': JSON.stringify({
          workspaces: ['inner'],
          scripts: { test: 'node a.test.js' },
          dependencies: { picocolors: '1.1.1', semver: '7.7.2' },
        }),
        'inner/package.json': '{ "name": "inner", "version": "1.0.0", "main": "a.js", "bin": "cli.js" }',
        'inner/a.js': 'module.exports = 1;\n',
        'inner/cli.js': '',
        'a.test.js': `require('picocolors'); if (require('inner') !== 1) throw new Error('not one');\n`,
      },
      install: 'npm install',
      installs: true,
      gates: ['npm ci', 'npm install picocolors@1.1.0', 'npm uninstall semver', 'npm test'],
      wrong: ['inner/a.js', 'module.exports = 2;\n'],
      words: 'not one',
    },
    {
      name: 'installing with pnpm',
      files: {
        ...ignored,
        'package.json': JSON.stringify({
          scripts: { test: 'node a.test.js' },
          dependencies: { inner: 'workspace:*', picocolors: '1.1.1', '@types/semver': '7.7.0' },
        }),
        'pnpm-workspace.yaml': `packages: [inner]\nstoreDir: ${folder}/store\n`,
        'inner/package.json': '{ "name": "inner", "version": "1.0.0", "main": "a.js" }',
        'inner/a.js': 'module.exports = 1;\n',
        'a.test.js': `require('picocolors'); if (require('inner') !== 1) throw new Error('not one');\n`,
      },
      install: 'pnpm install',
      installs: true,
      gates: ['pnpm install', 'pnpm install --force', 'pnpm add picocolors@1.1.0 -w', 'pnpm test'],
      wrong: ['inner/a.js', 'module.exports = 2;\n'],
      words: 'not one',
    },
    {
      name: 'installing with pip',
      files: {
        ...ignored,
        'pyproject.toml':
          '[build-system]\nrequires = ["setuptools"]\nbuild-backend = "setuptools.build_meta"\n[project]\nname = "shop"\nversion = "1"\n[tool.setuptools]\npy-modules = ["shop"]\n',
        'shop.py': 'one = 1\n',
        Makefile:
          'test:\n\tpip install --no-build-isolation -e .\n\tpip install --force-reinstall --no-index -f wheels iniconfig\n\tpip uninstall -y wheel; . .venv/bin/activate; pytest\n',
        'test_a.py': 'import shop\ndef test_one():\n    assert shop.one == 1\n',
      },
      install: `${venv} -U setuptools wheel pytest && .venv/bin/pip -q install --no-build-isolation -e . && .venv/bin/pip download -d wheels iniconfig`,
      installs: true,
      gates: ['make test'],
      wrong: ['shop.py', 'one = 2\n'],
      words: 'assert 2 == 1',
    },
    {
      name: 'go test with a module',
      files: {
        'go.mod': 'module shop\n\ngo 1.19\n\nrequire example.com/one v1.0.0\n',
        'a.go': 'package shop\n\nimport "example.com/one"\n\nconst One = one.One\n',
        'a_test.go':
          'package shop\n\nimport "testing"\n\nfunc TestOne(t *testing.T) {\n\tif One != 1 {\n\t\tt.Fatal("not one")\n\t}\n}\n',
        'one@v1.0.0/go.mod': 'module example.com/one\n',
        'one@v1.0.0/one.go': 'package one\n\nconst One = 1\n',
      },
      // The module can be downloaded only now.
      install: `P=../proxy/example.com/one/@v && mkdir -p $P && cp one@v1.0.0/go.mod $P/v1.0.0.mod && echo '{ "Version": "v1.0.0" }' > $P/v1.0.0.info && python3 -c "import sys, zipfile; z = zipfile.ZipFile(sys.argv[1], 'w'); [z.write(file, 'example.com/' + file) for file in sys.argv[2:]]" $P/v1.0.0.zip one@v1.0.0/* && rm -r one@v1.0.0 && GOPROXY=file://$PWD/../proxy GOSUMDB=off go mod tidy`,
      gates: ['go test ./...'],
      wrong: ['a.go', 'package shop\n\nimport "example.com/one"\n\nconst One = one.One + 1\n'],
      words: 'not one',
    },
    {
      name: 'cargo test',
      files: {
        '.gitignore': 'target\n',
        'Cargo.toml': '[package]\nname = "shop"\nversion = "1.0.0"\nedition = "2021"\n',
        'src/lib.rs': 'pub fn one() -> u8 { 1 }\n#[test] fn is_one() { assert_eq!(one(), 1) }\n',
      },
      install: 'cargo test',
      gates: ['cargo test'],
      wrong: ['src/lib.rs', 'pub fn one() -> u8 { 2 }\n#[test] fn is_one() { assert_eq!(one(), 1) }\n'],
      words: 'left: 2',
    },
  ];
}

/** Each file with its mode, time and content: whatever has changed, been added or gone shows. */
function contentsOf(path) {
  // Two passes that skip `.git`: one prints path, type, mode, size, time and link target, the
  // other a checksum for each regular file. Folders are listed too, so even a file that was
  // created and removed again shows, through its folder's time.
  const [all, files] = [`find . -path ./.git -prune -o`, `-type f -exec md5sum {} +`];
  // find promises no order, so the lines are sorted. The doubled backslash leaves `\n` for find to
  // turn into a line break.
  const line = `{ ${all} -printf '%p %y %m %s %T@ %l\\n'; ${all} ${files}; } | sort`;
  // The listing of a node_modules folder can outgrow execSync's default limit, which would make
  // the call throw.
  return sh(path, line, { maxBuffer: 2 ** 27 }).toString();
}

/**
 * Compares line by line, whatever the position. A file with new content gives its old lines marked
 * with `- ` and its new ones unmarked. Lines that are gone come first, and ten at most are kept.
 * Equal texts give an empty string, which the caller takes as no change.
 */
function difference(before, after) {
  const [then, now] = [before, after].map((text) => new Set(text.split('\n')));
  const gone = [...then].filter((line) => !now.has(line)).map((line) => `- ${line}`);
  return [...gone, ...[...now].filter((line) => !then.has(line))].slice(0, 10).join('\n  ');
}

async function copy() {
  const large = project('large', { 'disk.img': '' });
  // Sets the size without writing data, so the file is 3 GB long but takes hardly any disk space.
  sh(large, 'truncate -s 3G disk.img');
  // The peak read below covers the whole life of the process, so this case has to run before the
  // 20,000 files are built in memory.
  const before = process.memoryUsage.rss();
  await timeCopy('one file of 3 GB', large);
  // maxRSS is in kilobytes and rss in bytes. With 100,000,000 bytes before and a peak of 150,000,
  // the line says 153.6 - 100, rounded to 54 MB.
  console.log(
    `  memory: ${Math.round((process.resourceUsage().maxRSS * 1024 - before) / 1e6)} MB more at most`,
  );

  const bytes = randomBytes(13_500);
  // The entries share one buffer, so the list stays small in memory although 270 MB go to disk, 50
  // files to each of 400 folders.
  const files = Array.from({ length: 20_000 }, (_, number) => [`src/${number % 400}/${number}`, bytes]);
  const many = project('many', Object.fromEntries(files));
  const began = performance.now();
  sh(many, 'cp -r src ../plain');
  console.log(`cp -r: ${Math.round(performance.now() - began)} ms`);
  // Started only after `cp -r`, because execSync blocks the event loop and the wait would count as
  // a slow echo.
  const stopTyping = keepTyping();
  await timeCopy('20,000 files', many);
  await timeGates(many);
  const echoes = stopTyping().sort((a, b) => a - b);
  console.log(
    `  echo: median ${echoes[echoes.length >> 1].toFixed(1)} ms, worst ${echoes.at(-1).toFixed(0)} ms`,
  );
}

async function verify() {
  // The checkout this script belongs to comes first, then those named after `verify`.
  const versions = await Promise.all(
    [root, ...process.argv.slice(3)].map(async (at) => [at, await load(at)]),
  );
  const bytes = randomBytes(8000);
  // Spreads the files over 1,000 folders: number 1005 under `src` becomes `src/5/1005`.
  const filesIn = (place, count) =>
    Object.fromEntries(Array.from({ length: count }, (_, at) => [`${place}/${at % 1000}/${at}`, bytes]));
  const ignored = { '.gitignore': 'node_modules\n', 'package.json': '{}' };
  const cases = [
    ['20,000 package files', project('packages', { ...ignored, ...filesIn('node_modules', 20_000) })],
    ['100,000 files', project('worktree', filesIn('src', 100_000))],
  ];
  // A file is read again that has just been written.
  await wait(3000);
  for (const [name, path] of cases) {
    for (let round = 1; round <= 3; round++) {
      // The versions take turns within each round, so that a change in the machine's load touches
      // them alike instead of one alone.
      for (const [checkout, version] of versions) {
        const { copied, looked, held } = await timeVerification(version, path);
        console.log(
          `${name}, ${relative(dirname(root), checkout)}: copied in ${copied} ms, looked at twice more and removed in ${looked} ms, the loop held for ${held} ms at most`,
        );
      }
      const began = performance.now();
      sh(path, 'cp -r . ../plain');
      console.log(`${name}, cp -r: ${Math.round(performance.now() - began)} ms`);
      // The next `cp -r` must create its files again; with the folder still there, it would
      // overwrite them, which is other work.
      sh(folder, 'rm -r plain');
    }
  }
}

/**
 * Does what surrounds the gates without running any: a copy, two more looks at the worktree, and
 * the removal. The looks and the removal share one figure.
 */
async function timeVerification({ materializeReadOnlySnapshot, computeWorktreeSnapshot }, path) {
  const delays = monitorEventLoopDelay({ resolution: 5 });
  delays.enable();
  const began = performance.now();
  const { snapshot, cleanup } = await materializeReadOnlySnapshot(path, [], 'linux_bwrap');
  const copied = performance.now();
  // Taken from the first snapshot, so that the later fingerprints are asked for with the same view
  // of the dependencies.
  const options = { includeFrozenDependencyDigest: snapshot.dependenciesFrozen };
  // The two labels are never read; they only say when a verification looks again.
  for (const _ of ['after the gates', 'at the end']) {
    const { fingerprint } = await computeWorktreeSnapshot(path, options);
    // Nothing writes to the worktree meanwhile, so a different fingerprint means the times would
    // not be those of a passing verification.
    if (fingerprint !== snapshot.fingerprint) throw new Error('The worktree seems to have changed');
  }
  await cleanup();
  delays.disable();
  const [first, second] = [copied - began, performance.now() - copied].map(Math.round);
  // The histogram counts in nanoseconds; dividing by a million gives milliseconds.
  return { copied: first, looked: second, held: Math.round(delays.max / 1e6) };
}

/** Two that do nothing: what is left is what it takes to keep their writing apart. */
async function timeGates(path) {
  for (const mode of ['linux_bwrap', 'host_env_only']) {
    const { records } = await runGates(path, mode, ['true', 'true']);
    // The gap lies between the stamps of two records, so a run that stops after one gate would
    // print NaN.
    const times = records.map(({ ranAt }) => Date.parse(ranAt));
    console.log(`  from one gate to the next under ${mode}: ${times[1] - times[0]} ms`);
  }
}

/**
 * The snapshot is made for no gates, so the first figure is the copying and the second the removal
 * alone.
 */
async function timeCopy(name, path) {
  const began = performance.now();
  const { cleanup } = await materializeReadOnlySnapshot(path, [], 'linux_bwrap');
  const ready = performance.now();
  await cleanup();
  console.log(
    `${name}: ready in ${Math.round(ready - began)} ms, removed in ${Math.round(performance.now() - ready)} ms`,
  );
}

/** A terminal on the event loop that copies, as in the core. An echo is timed from when its key was due. */
function keepTyping() {
  const terminal = pty.spawn('cat', [], {});
  const echoes = [];
  let due = performance.now();
  let timer;
  terminal.onData(() => {
    echoes.push(performance.now() - due);
    due = performance.now() + 20;
    timer = setTimeout(() => terminal.write('x'), 20);
  });
  terminal.write('x');
  // The timer goes first, so that no key is written to a terminal that has been killed.
  return () => {
    clearTimeout(timer);
    terminal.kill();
    return echoes;
  };
}
