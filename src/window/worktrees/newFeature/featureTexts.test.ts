/*
 * Checks the proposed branch names and the limits at which a prompt is cut. The cases sit on the
 * edge: the longest text that fits, and one character more.
 */
import { expect, test } from 'vitest';
import { quotePosix } from '../../../shared/shellQuoting';
import { featureBranchName, featurePrompt } from './featureTexts';

const issue = { number: 42, title: 'Log in', body: '', url: 'https://github.example/a/b/issues/42' };

// Letters outside a to z act as separators, so "Émile" leaves "mile". In the last title the hyphen
// is the 60th character and must go after the cut.
test.each([
  ['Add OAuth2 login (GitHub)', 'feat/42-add-oauth2-login-github'],
  ['登入', 'feat/42'],
  ["Émile's café", 'feat/42-mile-s-caf'],
  [`${'a'.repeat(59)} and more`, `feat/42-${'a'.repeat(59)}`],
])('the issue "%s" proposes %s', (title, branch) => {
  expect(featureBranchName({ ...issue, title })).toBe(branch);
});

test.each([
  [false, 30_000],
  [true, 20_000],
])('a long issue is cut to what a command line holds (Windows: %s)', (isWindows, fits) => {
  // '字' takes three bytes in UTF-8, so 30,000 of them fill the 90,000 bytes exactly. On Windows
  // characters are counted instead.
  const prompt = (length: number) => featurePrompt('', { ...issue, body: '字'.repeat(length) }, isWindows);
  expect(prompt(fits)).not.toContain('Cut here');
  expect(prompt(fits + 1)).toContain(`\n${'字'.repeat(fits)}\n[Cut here. The full text is at ${issue.url}]`);
});

test('without an issue the description is the requirement', () => {
  expect(featurePrompt('Log in\n\n', undefined)).toContain(
    'checks.\n\nLog in\n\nThe user chose to continue without',
  );
});

test('a pasted log is cut too, and its apostrophes count as what they become in a command line', () => {
  const prompt = featurePrompt(`It fails:\n${"{'at': 1}, 'no'\n".repeat(20_000)}`, undefined, false);
  expect(prompt).toContain('[Cut here. Ask the user for the rest if you need it.]\n\nThe user chose');
  // The lower bound shows that no more is cut than needed; the upper one leaves room for the fixed
  // sentences around the log.
  expect(quotePosix(prompt).length).toBeGreaterThan(85_000);
  expect(quotePosix(prompt).length).toBeLessThan(92_000);
});
