/*
 * Feeds sample outputs of many test tools through OutputSigns and checks whether it concludes that
 * tests ran, that none did, or nothing at all. The samples are grouped by the expected answer, and
 * each becomes a test case of its own.
 */
import { expect, test } from 'vitest';
import { OutputSigns } from './outputSigns';

/**
 * One sign of a test that ran outweighs signs of none: in `two packages`, "No tests found" comes
 * first, yet the one passed test decides.
 */
const RAN = {
  'node --test': 'ℹ tests 2\nℹ pass 1\nℹ skipped 1',
  vitest:
    '\x1b[2m Test Files \x1b[22m \x1b[32m1 passed\x1b[39m (1)\n\x1b[2m      Tests \x1b[22m \x1b[32m2 passed\x1b[39m (2)',
  mocha: '  1 passing (3ms)\n  1 pending',
  TAP: '1..2\nok 1 - adds # SKIP\nok 2 - multiplies',
  pytest: '==== 1 passed, 3 skipped in 0.01s ====',
  unittest: 'Ran 2 tests in 0.000s\n\nOK (skipped=1)',
  cargo:
    'test result: ok. 1 passed; 0 failed; 0 ignored; 0 measured; 0 filtered out\n   Doc-tests a\n\nrunning 0 tests\n\ntest result: ok. 0 passed; 0 failed; 0 ignored',
  'go test ./...': 'ok  \ta\t0.234s\tcoverage: 0.0% of statements\n?   \ta/b\t[no test files]',
  'go test': 'PASS\nok  \ta\t0.234s\n?   \ta/b\t[no test files]',
  'go test -v': '--- PASS: TestAdds (0.00s)\n--- SKIP: TestMore (0.00s)\nPASS\nok  \ta\t0.234s',
  ctest: '1/1 Test #1: a ................   Passed    0.00 sec\n\n100% tests passed, 0 tests failed out of 1',
  phpunit: 'OK (1 test, 1 assertion)',
  maven: '[INFO] Tests run: 2, Failures: 0, Errors: 0, Skipped: 1\n[INFO] No tests to run.',
  gradle: '> Task :a:test NO-SOURCE\n> Task :b:test',
  'two packages': 'No tests found, exiting with code 0\nTests:       1 passed, 1 total',
};
/**
 * Skipped tests do not count as run, so a summary such as "1 skipped, 1 total" belongs here along
 * with the plain zeros.
 */
const RAN_NONE = {
  'node --test': 'ℹ tests 0\nℹ suites 0\nℹ pass 0\nℹ fail 0\nℹ cancelled 0\nℹ skipped 0\nℹ todo 0',
  vitest:
    '\x1b[2m Test Files \x1b[22m \x1b[33m1 skipped\x1b[39m (1)\n\x1b[2m      Tests \x1b[22m \x1b[33m2 skipped\x1b[39m (2)',
  'vitest --passWithNoTests': 'No test files found, exiting with code 0',
  jest: 'Test Suites: 1 skipped, 0 of 1 total\nTests:       1 skipped, 1 total',
  mocha: '  0 passing (2ms)',
  TAP: '1..1\nok 1 - adds # SKIP no database',
  pytest: '==== 2 skipped in 0.01s ====',
  unittest: 'Ran 1 test in 0.000s\n\nOK (skipped=1)',
  'manage.py test': 'Found 0 test(s).\n\nRan 0 tests in 0.000s\n\nOK',
  cargo: 'running 0 tests\n\ntest result: ok. 0 passed; 0 failed; 0 ignored; 0 measured; 1 filtered out',
  'go test ./...': '?   \ta\t[no test files]\nok  \ta/b\t0.002s [no tests to run]',
  'go test -run': 'testing: warning: no tests to run\nPASS\nok  \ta\t0.022s',
  'go test -v': '--- SKIP: TestAdds (0.00s)\nPASS\nok  \ta\t0.234s',
  ctest: 'No tests were found!!!',
  phpunit: 'No tests executed!',
  'phpunit, skipped': 'OK, but incomplete, skipped, or risky tests!\nTests: 1, Assertions: 0, Skipped: 1.',
  deno: 'ok | 0 passed | 0 failed | 1 filtered out (0ms)',
  meson: 'No tests defined.',
  maven: '[WARNING] Tests run: 1, Failures: 0, Errors: 0, Skipped: 1',
  gradle: '> Task :test NO-SOURCE\n\nBUILD SUCCESSFUL in 1s',
  rspec: '0 examples, 0 failures',
  behave: '0 scenarios passed, 0 failed, 2 skipped',
  'swift test': 'Executed 1 test, with 1 test skipped and 0 failures (0 unexpected) in 0.1 seconds',
  'dotnet test': 'No test matches the given testcase filter `multiply` in a.dll',
  GoogleTest: '[  PASSED  ] 0 tests.\n[  SKIPPED ] 1 test, listed below:',
};
/**
 * Numbers and words that resemble a test summary must not be taken for one, in either direction.
 */
const SAYS_NOTHING = { 'a check of its own': '12 checks, 0 skipped\nok', lint: 'Found 0 warnings.' };

const cases = { some: RAN, none: RAN_NONE, unknown: SAYS_NOTHING };

// Each case is tool, expected answer and output; the first two fill the title.
test.each(
  Object.entries(cases).flatMap(([ran, outputs]) =>
    Object.entries(outputs).map(([tool, output]) => [tool, ran, output] as const),
  ),
)('%s says of tests that ran: %s', (_, expected, output) => {
  const signs = new OutputSigns();
  const watch = signs.watch();
  // Pieces of at most seven characters cut through words and color codes, so the watcher has to
  // join them into lines before it reads them. The `s` flag lets the dot match line breaks too;
  // without it they would be lost and all lines would run together.
  for (const piece of output.match(/.{1,7}/gs) ?? []) watch(piece);
  // Most samples end without a line break, and their last line is read only once an empty piece
  // ends it.
  watch('');
  // Both getters are false when no line gave a sign, which is what `unknown` stands for.
  expect(signs.ranTests ? 'some' : signs.ranNoTest ? 'none' : 'unknown').toBe(expected);
});
