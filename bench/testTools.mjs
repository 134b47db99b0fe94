// Gates with the usual test tools, each with a test and without one that runs: only the latter ask for acceptance.
//   node bench/testTools.mjs [part of a tool's name]
import { execSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { esbuildPageScripts } from '../scripts/pageScripts.mjs';

/**
 * Writes a small project with one folder for each tool, bundles the gate code from the sources and
 * runs the listed commands through it. Commands that run a test have to pass without doubt, and
 * those that run none have to pass and be reported as doubted. The files, the git repository and
 * the npm packages have to exist before the first tool is judged, since each judgement takes a
 * snapshot of the whole project. One wrong verdict sets the exit code, but the remaining tools are
 * still judged.
 */
const jest = `test('adds', () => expect(1).toBe(1));`;
/**
 * The mark goes directly above the function as its decorator. An empty one leaves a test that
 * runs, the skip mark one that is found but not run.
 */
const pytest = (mark) => `import pytest\n${mark}\ndef test_adds(): pass\n`;
const unittest = 'import unittest\nclass A(unittest.TestCase):\n  def test_adds(self): pass\n';
const cargo = '[package]\nname = "a"\nversion = "1.0.0"\nedition = "2021"\n';
/**
 * The test is added where the file is written, so this part alone declares none.
 */
const cmake = 'cmake_minimum_required(VERSION 3.10)\nproject(a C)\nenable_testing()\n';
const phpunit =
  '<?php class ATest extends PHPUnit\\Framework\\TestCase { function testAdds() { $this->assertTrue(true); } }';
/** A folder for each, with the files, the commands that run a test and those that run none. */
const TOOLS = {
  node: [
    { 'a.test.cjs': `require('node:test')('adds', () => {})` },
    ['node --test'],
    ['node --test --test-name-pattern=multiplies'],
  ],
  vitest: [
    {
      'a.test.js': `import { expect, test } from 'vitest';\n${jest}`,
      'b.test.js': `import { test } from 'vitest';\ntest.skip('b', () => {})`,
    },
    ['vitest run', 'vitest run --reporter=verbose'],
    ['vitest run -t multiplies', 'vitest run b.test', 'vitest run none --passWithNoTests'],
  ],
  jest: [
    { 'a.test.js': jest, 'package.json': '{}' },
    ['jest'],
    ['jest -t multiplies', 'jest none --passWithNoTests'],
  ],
  mocha: [{ 'test/a.cjs': `it('adds', () => {})` }, ['mocha test/a.cjs'], ['mocha -g multiplies test/a.cjs']],
  tsc: [
    {
      'tsconfig.json': '{ "files": [], "references": [{ "path": "./app" }] }',
      'app/tsconfig.json': '{ "compilerOptions": { "composite": true, "types": [] } }',
      'app/a.ts': 'export const one = 1;',
    },
    ['tsc -b', 'tsc --noEmit -p app'],
    ['tsc --noEmit', 'npx tsc --noEmit'],
  ],
  pytest: [
    { 'test_a.py': pytest(''), 'test_b.py': pytest('@pytest.mark.skip') },
    ['pytest', 'pytest -q'],
    ['pytest test_b.py'],
  ],
  python3: [
    { 'test_a.py': unittest, 'none/a.py': '' },
    ['python3 -m unittest'],
    ['python3 -m unittest -k multiplies', 'python3 -m unittest discover none'],
  ],
  go: [
    {
      'go.mod': 'module a\n',
      'a_test.go': 'package a\nimport "testing"\nfunc TestAdds(t *testing.T) {}\n',
      'b/b.go': 'package b\n',
    },
    ['go test ./...', 'go test'],
    ['go test ./b', 'go test -run Multiplies ./...'],
  ],
  cargo: [
    { 'Cargo.toml': cargo, 'src/lib.rs': '#[test] fn adds() {}' },
    ['cargo test'],
    ['cargo test multiplies'],
  ],
  ctest: [
    {
      'CMakeLists.txt': `${cmake}add_test(NAME adds COMMAND true)\n`,
      run: 'cmake -B b . && ctest --test-dir b "$@"',
    },
    ['sh run'],
    ['sh run -R multiplies'],
  ],
  phpunit: [{ 'ATest.php': phpunit }, ['phpunit ATest.php'], ['phpunit --filter multiplies ATest.php']],
};

const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const root = join(folder, 'project');
/**
 * Throws when the command exits with an error, which judge uses to find out whether a tool is
 * there. The folder has to exist by then, as it is the working directory.
 */
const sh = (line) => execSync(line, { cwd: root, stdio: 'pipe' }).toString();
const contents = `export * from './runOrderedGates'; export * from './snapshot/readOnlyCopy';`;
/**
 * The bundle lies beside the project, not in it, so it is no part of what the gates see.
 */
const outfile = join(folder, 'gates.mjs');
const resolveDir = fileURLToPath(new URL('../src/core/gates', import.meta.url));
// Packages are bundled as well, because the file is imported from a temporary folder, where Node
// would not find those of the repository.
await build({
  ...{ stdin: { contents, resolveDir }, outfile, bundle: true, format: 'esm', platform: 'node' },
  plugins: [esbuildPageScripts],
});
const { materializeReadOnlySnapshot, runOrderedGates } = await import(outfile);
try {
  for (const [tool, [files]] of Object.entries(TOOLS)) {
    for (const [name, text] of Object.entries(files)) {
      // Some names contain a folder, such as test/a.cjs. The first call also creates the project
      // folder itself.
      mkdirSync(dirname(join(root, tool, name)), { recursive: true });
      writeFileSync(join(root, tool, name), text);
    }
  }
  // Makes .js files ES modules, which the vitest files with their imports need. The jest folder
  // has a package.json of its own that overrides this.
  writeFileSync(join(root, 'package.json'), '{ "type": "module" }');
  writeFileSync(join(root, '.gitignore'), 'node_modules');
  sh('git init && npm install -D vitest jest mocha typescript');
  // Any part of a name will do: test selects vitest, pytest and ctest. Without an argument the
  // empty text matches every tool.
  for (const tool of Object.keys(TOOLS).filter((name) => name.includes(process.argv[2] ?? '')))
    await judge(tool);
} finally {
  rmSync(folder, { recursive: true, force: true });
}

async function judge(tool) {
  try {
    // The packages just installed come last in the path, so a tool already on the machine is found
    // first.
    sh(`PATH="$PATH:$PWD/node_modules/.bin" command -v ${tool}`);
  } catch {
    return console.log(`${tool}: not on this machine`);
  }
  const [, proofs, idlers] = TOOLS[tool];
  const gates = [...proofs, ...idlers].map((label) => {
    // Splitting at spaces knows no quoting, so no argument in the table may contain a space. For
    // jest -t multiplies the program is jest and the arguments are -t and multiplies.
    const [executable, ...argv] = label.split(' ');
    return { id: label, label, executable, argv, cwdRel: tool, required: true };
  });
  const mode = 'linux_bwrap';
  const materialized = await materializeReadOnlySnapshot(root, gates, mode);
  const batch = { batchId: 'bench', gates, lockedIsolationMode: mode, materialized };
  // All commands of a tool share one snapshot, which is cleaned up even if the run fails.
  const { records, idle } = await runOrderedGates(batch).finally(materialized.cleanup);
  const doubted = [...idle.untested, ...idle.sourceless];
  for (const { gateLabel, passed, outputExcerpt } of records) {
    // The label links a record to the table, so labels have to be unique within a tool. For
    // example, jest -t multiplies is right only if it passes and is doubted, while plain jest is
    // right only if it passes and is not.
    const isRight = passed && doubted.includes(gateLabel) === idlers.includes(gateLabel);
    const verdict = doubted.includes(gateLabel) ? 'asks for acceptance' : 'proves';
    console.log(`${gateLabel}: ${passed ? verdict : 'FAILS'}${isRight ? '' : `, WRONGLY\n${outputExcerpt}`}`);
    // Setting the code instead of exiting lets the other tools run and the temporary folder be
    // removed.
    if (!isRight) process.exitCode = 1;
  }
}
