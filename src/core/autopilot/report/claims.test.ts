/*
 * Pins down how sentences from agents are read as checks, at three levels: one line of text, a
 * whole screen, and a claim held against a recorded result. The first table shows the scope,
 * status and evidence of each check found; the second and the screen test ask whether any pass is
 * left once failures are weighed against it. The last table asks whether a recorded result
 * supports what is claimed. Many rows differ from a neighbour in one detail, and that detail is
 * what they test.
 */
import { expect, test } from 'vitest';
import { extractVerificationEvidence, parseChecks } from './claims';
import { findSupportingVerificationCheck } from './supportingCheck';

// The expected text lists scope and status of each check, with the evidence in quotes only where
// it is shorter than the input. "pass 0/5" is skipped and not failed, as nothing passed. In "12/12
// unit tests passed and 3 of the 5 ui tests passed" the incomplete ratio is reported and the full
// one is not.
test.each([
  ['Build: passed (3/3)', 'build passed'],
  ['Unit tests passed (10/12)', 'unit failed'],
  ['pass 0/5', 'general skipped'],
  ['12/12 passed. Tests: 12 passed', ''],
  ['12 tests passed, 0 failed', 'general passed "12 tests passed", general failed "0 failed"'],
  ['Integration tests will run tomorrow', 'integration skipped'],
  ['Tests (unit, e2e) passed (4/4)', 'unit passed, e2e passed'],
  ['unit and integration tests: 12 tests passed', 'general passed "12 tests passed"'],
  ['Build OK — 3 checks passed', 'general passed "3 checks passed"'],
  ['Smoke test: 1 check passed', 'smoke passed'],
  ['Build done (5 unit tests passed)', 'unit passed "5 unit tests passed"'],
  ['Build (unit tests: 5 tests passed) ok', 'unit passed "unit tests: 5 tests passed"'],
  ['passed (3/3) e2e tests', 'e2e passed'],
  ['5 unit tests passed and 3 integration tests passed', 'unit passed'],
  ['Ran the unit tests (48 tests passed) and the e2e suite - pass 3/3', 'general passed "pass 3/3"'],
  ['Deployed and tsc gave 0 errors', 'typecheck passed "tsc gave 0 errors"'],
  ['單元測試：12 個測試通過', 'unit passed'],
  ['E2E passed (2/2) but flaky later', 'e2e passed "E2E passed (2/2)", general skipped "flaky later"'],
  ['11/12 unit tests passed', 'unit failed'],
  ['11 out of 12 e2e tests passed', 'e2e failed'],
  ['11/12 個單元測試通過', 'unit failed'],
  ['12/12 unit tests passed', 'unit passed'],
  ['12/12 unit tests passed and 3 of the 5 ui tests passed', 'ui failed "3 of the 5 ui tests passed"'],
  ['Step 1 of 2: 12 tests passed', 'general passed "12 tests passed"'],
  ['Step 1/2 - 12 tests passed', 'general passed'],
  ['3 fail', 'general failed'],
  ['3 unit tests fail', 'unit failed'],
  ['ℹ fail 3', 'general failed'],
  ['The build did not pass', 'build failed'],
  ['單元測試沒有通過', 'unit failed'],
  ['ℹ tests 12 pass 12 fail 0', ''],
  ['12 unit tests passed and no tests fail', 'unit passed'],
  ['11 unit tests passed out of 12', 'unit failed'],
  ['12 tests passed out of 12', 'general passed'],
  ['12 unit tests passed, and not one test fails', 'unit passed "12 unit tests passed"'],
  ['Unit tests: 11 passed, 1 failed', 'unit failed "1 failed", general failed "1 failed"'],
])('%s', (text, expected) => {
  // Passes are allowed here, as for text known to come from the agent.
  const checks = parseChecks(text, true).map(
    ({ scope, status, evidence }) => `${scope} ${status}${evidence === text ? '' : ` "${evidence}"`}`,
  );
  expect(checks.join(', ')).toBe(expected);
});

// A bare "1 failed" is charged to the tests named before it or, in "1 failed, 11 unit tests
// passed", to those after it, and so cancels the unit pass. Line breaks do not separate the two,
// since the rows of a paragraph are read together.
test.each([
  ['11 unit tests passed, 1 failed', false],
  ['11 unit tests passed, 1 test fails', false],
  ['11 unit tests passed, 2 skipped, and one fails', false],
  ['1 failed, 11 unit tests passed', false],
  ['11 unit tests passed,\n  1 failed: the cart', false],
  ['11 unit tests passed out of 12', false],
  ['11 個單元測試通過，1 個失敗', false],
  ['11 unit tests passed, but the cart test still fails', false],
  ['11 unit tests passed, the other one timed out', false],
  ['11 unit tests passed.\n  Failing: the cart', false],
  ['11 個單元測試通過，還有 1 個失敗', false],
  ['12 unit tests passed. The new test fails without the fix.', true],
  ['The cart test failed at first; now 12 unit tests passed', true],
  ['12 unit tests passed, 0 failed', true],
  ['12 unit tests passed, and no unit test fails', true],
  ['I fixed one error in the upload. 12 unit tests passed. One error message is new.', true],
])('%j is a pass: %s', (reply, isPass) => {
  // The bullet marks the start of an agent's reply, and the split gives rows as a screen would.
  expect(extractVerificationEvidence(`● ${reply}`.split('\n')) !== undefined).toBe(isPass);
});

test('only what the agent has said on a screen is evidence, and only when nothing speaks against it', () => {
  // Sets the reply between a prompt that mentions "exit code 0" and a draft that mentions "9 tests
  // passed"; neither may count as a pass.
  const after = (...reply: string[]) =>
    extractVerificationEvidence([
      '› Go on until',
      '  the build has exit code 0',
      '',
      ...reply,
      '',
      '› say 9 tests passed',
    ]);
  // With nothing reported by the agent, any evidence found here would have come from the prompt or
  // the draft.
  expect(after('• I gave up.')).toBeUndefined();
  expect(after('• Done: 3 unit tests passed')).toBe('3 unit tests passed');
  // The failure on the second row has the same scope, so it takes the pass on the first with it.
  expect(after('• 3 unit tests passed', '  One unit test is failing')).toBeUndefined();
});

/**
 * The general result has a count without a scope, so its subject is known from the summary alone;
 * the other two name their scopes in the evidence.
 */
const GENERAL = { summary: 'Added the config parser and its tests', evidence: '24 tests passed' };
const SCOPED = { summary: '', evidence: '12 unit tests passed; Build: passed (1/1)' };
const PARSER = { summary: '', evidence: 'parser unit tests: 8 tests passed' };

// The refused rows mostly change one thing in a supported one: 30 tests for the recorded 24, the
// cart for the parser, 14 unit tests for 12, lint for the parser tests. "All tests passed" names
// neither a subject nor a number. In the last row a summary that tells of failing tests undoes the
// pass in the evidence.
test.each([
  ['Added the parser; 24 tests passed', '', GENERAL, true],
  ['Added the parser', '24 tests passed', GENERAL, true],
  ['Added the parser; 30 tests passed', '', GENERAL, false],
  ['Cart discount; 24 tests passed', '', GENERAL, false],
  ['Unit tests for the parser pass', '', GENERAL, false],
  ['All tests passed', '', GENERAL, false],
  ['Parser done', 'exit code 0', GENERAL, false],
  ['build ok, 12 unit tests passed', '', SCOPED, true],
  ['build ok, 14 unit tests passed', '', SCOPED, false],
  ['Parser: 8 unit tests passed', 'parser tests', PARSER, true],
  ['Parser: 8 unit tests passed', 'lint clean', PARSER, false],
  ['Parser: 8 unit tests passed', '', { ...PARSER, summary: 'parser unit tests failing now' }, false],
])('the claim %j with evidence %j against %j: %s', (detail, evidence, result, isSupported) => {
  // Only whether some check is found matters here, not which one.
  expect(findSupportingVerificationCheck({ title: '', detail, evidence }, [result]) !== undefined).toBe(
    isSupported,
  );
});
