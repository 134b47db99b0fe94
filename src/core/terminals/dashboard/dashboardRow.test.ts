/*
 * Checks the texts a dashboard row takes from a terminal: the excerpt of a prompt and the question
 * that closes a reply. The functions are called directly with rows or Markdown, without a session.
 */
import { expect, test } from 'vitest';
import { bottomRows, screenSignature } from '../results/screenTarget';
import { closingQuestion, promptExcerpt } from './dashboardRow';

const rows = (count: number, text: string) => Array.from({ length: count }, (_, row) => `${text}${row}`);

/**
 * Of 25 rows the last 20 stay, numbers 5 to 24, under a mark. Two rows of 400 characters make 801
 * with the line break, over the limit of 600, so the first 350 and the last 240 remain. A fold
 * note counts as truncation though no row is lost.
 */
const SCREENS = [
  ['nothing', ['', '──────'], {}],
  ['a short one', ['a', '', 'b'], { promptExcerpt: 'a\nb', promptTruncated: false }],
  [
    'a command that the tool has folded',
    ['Run it?', '  [… 8 lines] ^a view all', '1. Yes'],
    { promptExcerpt: 'Run it?\n  [… 8 lines] ^a view all\n1. Yes', promptTruncated: true },
  ],
  [
    'many rows',
    rows(25, ''),
    { promptExcerpt: ['…', ...rows(25, '').slice(5)].join('\n'), promptTruncated: true },
  ],
  [
    'long rows',
    ['a'.repeat(400), 'b'.repeat(400)],
    { promptExcerpt: `${'a'.repeat(350)}\n…\n${'b'.repeat(240)}`, promptTruncated: true },
  ],
] as const;

test.each(SCREENS)('the excerpt of a screen with %s', (_what, screen, excerpt) => {
  expect(promptExcerpt(screen)).toEqual(excerpt);
});

// Emphasis goes, while code, file names and globs keep their asterisks and underscores. A question
// that is answered on the same line, or that ends in a quote or in code, is not one for the user.
test.each([
  ['Done.\n**Want me to add tests too?**', 'Want me to add tests too?'],
  ['Done. _Shall I go on_ with `cart_total_*`? ', 'Done. Shall I go on with `cart_total_*`?'],
  ['1. **Which one?**\n   The first is faster.', '1. Which one?'],
  ['**Shall** I add `__init__.py` or __main__.py?', 'Shall I add `__init__.py` or __main__.py?'],
  [
    'Only `*.ts` and `*.js`, or src/**/*.ts and lib/**/*.ts?',
    'Only `*.ts` and `*.js`, or src/**/*.ts and lib/**/*.ts?',
  ],
  ['(要我繼續嗎？)', '(要我繼續嗎？)'],
  ['What was it? **The cache.**', undefined],
  ['Done: the dialog now asks "Delete this file?"', undefined],
  ['The second field is optional now: `name?`', undefined],
])('%j asks %j', (reply, question) => expect(closingQuestion(reply)).toBe(question));

test('a prompt at the top of a tall terminal is shown, and told from another', () => {
  // Sixty blank rows lie below the text, so taking the bottom rows as they are would show nothing
  // and make both screens look alike.
  const asking = (command: string) => ({ rows: () => [command, 'Proceed?', ...Array<string>(60).fill('')] });
  expect(promptExcerpt(bottomRows(asking('ls'))).promptExcerpt).toBe('ls\nProceed?');
  expect(screenSignature(asking('ls'))).not.toBe(screenSignature(asking('rm -r .')));
});
