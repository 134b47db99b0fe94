/*
 * Checks which question and answer keys are read from rows of screen text, and how a menu without
 * numbers is answered over several screens. A table of screens goes through
 * detectPermissionPrompt, while findQuestion is called directly where its search distance matters.
 * The last test feeds freshly detected prompts into one PromptAnswer, so the keys it collects
 * depend on the order of those screens.
 */
import { expect, test } from 'vitest';
import { PromptAnswer } from './promptAnswer';
import { detectPermissionPrompt, findQuestion } from './screenPrompts';

const ESC = '\x1b';
/**
 * With numbers and an arrow hint, the moves and Enter go out together: the cursor on 2 gives UP
 * and Enter for option 1. Without numbers a single arrow goes out alone.
 */
const DOWN = '\x1b[B';
const UP = '\x1b[A';

const COMMAND = ['  $ npm test', '', '  Do you want to proceed?'];
const CLAUDE_MENU = [
  ' ❯ 1. Yes',
  "   2. Yes, and don't ask again",
  '   3. No',
  '',
  ' tab to amend · esc to cancel',
];

/** What is on the screen, the rows, and the question with the keys for yes and no; nothing is no prompt. */
const SCREENS: [string, string[], [question: string, approve: string, deny: string]?][] = [
  ['numbers', [...COMMAND, ...CLAUDE_MENU], ['Do you want to proceed?', '1', '3']],
  [
    'letters, a question about the reason, wrapped options',
    [
      '  Would you like to run the following command?',
      '  Reason: Run it outside the sandbox?',
      '  $ npm test',
      '› 1. Yes, proceed (y)',
      "  2. Yes, and don't ask again for commands",
      '     that start with `npm test` (p)',
      '  3. No, and tell Codex what to do differently (esc)',
      '  Press enter to confirm or esc to cancel',
    ],
    ['Would you like to run the following command?', 'y', ESC],
  ],
  [
    'a low pane that cuts the No off',
    [
      '  Would you like to run the following',
      '  command?',
      '› 1. Yes, proceed (y)',
      '  2. Yes, always (p)',
      '  Press enter to confirm or esc to',
      '  cancel',
    ],
    ['Would you like to run the following command?', 'y', ESC],
  ],
  [
    'a question that breaks before the name of a file',
    [' Do you want to create', ' CartTotals.tsx?', ...CLAUDE_MENU],
    ['Do you want to create CartTotals.tsx?', '1', '3'],
  ],
  [
    'a menu that takes arrows',
    ['Go on?', '  1. Yes', '❯ 2. Yes, always', '  3. No', '↑/↓ to navigate'],
    ['Go on?', `${UP}\r`, `${DOWN}\r`],
  ],
  [
    'no numbers, the cursor on No: the first key only moves it',
    [
      'Trust this folder?',
      '',
      ' ❯ No, exit',
      '   Yes, I trust this folder',
      '',
      ' enter to confirm · esc to cancel',
    ],
    ['Trust this folder?', DOWN, '\r'],
  ],
  [
    'no numbers, the cursor on Yes',
    [' Allow?', '', ' → Yes', '   No', '', ' ↑↓ navigate  enter select  escape/ctrl+c cancel'],
    ['Allow?', '\r', DOWN],
  ],
  [
    'an offer that can be declined',
    [
      ' Make auto mode your default permission mode?',
      '',
      ' ❯ Yes, set auto mode as my default permission mode',
      '   No, keep manual mode',
      '',
      ' enter to confirm · esc to decline',
    ],
    ['Make auto mode your default permission mode?', '\r', DOWN],
  ],
  ['a question for a letter', ['Delete it? [y/N]', ''], ['Delete it? [y/N]', 'y\r', 'n\r']],

  ['the letter question above other output', ['Delete it? [y/N]', 'deleted']],
  ['an answered menu above the idle input box', [...COMMAND, ...CLAUDE_MENU, '› Ask Codex to do anything']],
  ['no option marked', ['Go on?', '  1. Yes', '  2. No']],
  [
    'no option that denies',
    ['Ready?', '❯ 1. Yes, and use auto mode', '  2. Tell Claude what to change', 'esc to cancel'],
  ],
  ['a list in an answer', ['● Do you want to proceed?', '  1. Yes', '  2. No', '', '❯ No', '  Yes']],
];

test.each(SCREENS)('%s', (_, rows, expected) => {
  const prompt = detectPermissionPrompt(rows);
  // A screen without a prompt yields undefined here, which equals the expectation its table entry
  // leaves out.
  expect(prompt && [prompt.question, prompt.approveKeys, prompt.denyKeys]).toEqual(expected);
});

test('the question of a long command stands above its cut', () => {
  const lines = Array.from({ length: 16 }, (_, line) => `echo ${line}`);
  // The options start at row 18, so the usual 12 rows would end at row 6; the elision mark in row
  // 17 widens the search to row 0.
  expect(findQuestion(['Run it?', ...lines, '[… 9 lines] ^a view all'], 18)).toBe('Run it?');
  // With neither mark nor command row, the search covers rows 16 to 5 and falls back to the
  // nearest text.
  expect(findQuestion(['Run it?', ...lines], 17)).toBe('echo 15');
  // An indented "$ " row with only indented or blank rows after it lifts the limit as well.
  expect(findQuestion(['Run it?', '  $ ls', ...lines.map((line) => `  ${line}`)], 18)).toBe('Run it?');
  expect(findQuestion(['────', ''], 2)).toBe('Permission requested');
});

test('the cursor goes step by step past options that wrap, and Enter follows on the one that is meant', () => {
  // "no questions" starts with a denying word, but the capitalised "No, keep it" must win as the
  // option to reach.
  const options = [
    ['Yes, use auto mode, with', 'no questions'],
    ['Tell me more about', 'it'],
    ['No, keep it'],
  ];
  // The cursor counts options, not rows, so its mark stands only on an option's first row.
  const promptAt = (cursor: number) =>
    detectPermissionPrompt([
      ' Make auto mode your default?',
      '',
      ...options.flatMap((rows, at) =>
        rows.map((row, n) => `${at === cursor && n === 0 ? ' ❯ ' : '   '}${row}`),
      ),
      '',
      ' enter to confirm · esc to decline',
    ]);
  const keys: string[] = [];
  const answer = new PromptAnswer();
  const first = promptAt(0);
  if (first) answer.begin(first, 'deny', (key) => keys.push(key));
  // Repeated screens must add no key: a row already left is skipped, and after Enter nothing is
  // pending.
  for (const cursor of [0, 1, 1, 2, 2]) answer.goOn(promptAt(cursor));
  expect(keys).toEqual([DOWN, DOWN, '\r']);
});
