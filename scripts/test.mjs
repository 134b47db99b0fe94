// Sets up what is missing, then runs every check and test. The last line says how many passed and failed.
import { spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

await setUp({ forTests: true });

const checks = [
  ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'],
  ['node_modules/typescript/bin/tsc', '--noEmit'],
  ...readdirSync(join(root, 'scripts/checks'))
    .filter((name) => name.endsWith('.mjs'))
    .map((name) => [`scripts/checks/${name}`]),
];
const outcomes = await Promise.all(checks.map((check) => runNode(check)));
const tests = await runTests(process.argv.slice(2));

const passed = tests.passed + outcomes.filter(Boolean).length;
const failed = tests.failed + outcomes.filter((outcome) => !outcome).length;
process.exitCode = failed > 0 ? 1 : 0;
console.log(`${passed} passed, ${failed} failed`);

async function runTests(args) {
  const folder = mkdtempSync(join(tmpdir(), 'test-results-'));
  const file = join(folder, 'results.json');
  const succeeded = await runNode([
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=dot',
    '--reporter=./scripts/testRemarks.mjs',
    '--reporter=json',
    `--outputFile.json=${file}`,
    ...(process.stdout.isTTY ? [] : ['--no-color']),
    ...args,
  ]);
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(file, 'utf8'));
    // A file that could not be loaded, or an error outside any test, fails the run without a failed test.
    return { passed: numPassedTests, failed: succeeded ? 0 : Math.max(1, numFailedTests) };
  } catch {
    return { passed: 0, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function runNode(args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' });
    child.on('exit', (code) => resolve(code === 0));
  });
}
