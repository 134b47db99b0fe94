// Sets up what is missing, then runs every check and test. The last line says how many passed and failed.
import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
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
const args = process.argv.slice(2);
// Read when the packages load, which only the set-up has brought.
if (!process.stdout.isTTY) process.argv.push('--no-color');
const { runTests } = await import('./runTests.mjs');
const tests = await runTests(args);

const passed = tests.passed + outcomes.filter(Boolean).length;
const failed = tests.failed + outcomes.filter((outcome) => !outcome).length;
process.exitCode = failed > 0 ? 1 : 0;
console.log(`${passed} passed, ${failed} failed`);

function runNode(args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' });
    child.on('exit', (code) => resolve(code === 0));
  });
}
