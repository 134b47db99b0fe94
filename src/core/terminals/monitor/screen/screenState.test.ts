/*
 * Runs agentScreenState over a table of sample screens, then checks the helpers that tell dialogs
 * and footers from content. The expected state is undefined where the rows alone do not decide.
 * Many rows are near misses, in which text resembles a working line or is wrapped by a narrow
 * pane.
 */
import { expect, test } from 'vitest';
import type { AgentType } from '../../../../shared/terminals/records';
import { agentScreenState, isFooterOrRuleLine, looksLikeDialog } from './screenState';

const RULE = '─'.repeat(40);
/**
 * The state is read from the line directly above the upper rule, from the input between the rules
 * and from the footer. The input must begin with "❯", or no frame is found.
 */
const claude = (above: string, input: string, footer: string) => ['banner', above, RULE, input, RULE, footer];
/**
 * There are no rules here: the last row that begins with "›" parts the working line above from the
 * footer below.
 */
const codex = (above: string, footer: string) => [
  'banner',
  above,
  '',
  '› Ask Codex to do anything',
  '',
  footer,
];

/**
 * Serves two checks: "? for shortcuts" marks an idle claude, and the whole line counts as a
 * footer.
 */
const IDLE = '  ⏸ manual mode on · ? for shortcuts · ← for agents';

/**
 * An idle codex expects undefined, because its screen is only ever read as running or as a dialog.
 * In the wait for a service, the retry comes after the summary "Baked for 3s" and so outweighs it;
 * its lines are joined before matching, which lets "retrying in" and "38s" meet across the break.
 * For the sign-in key, the hint is looked for in the last two lines, so one error below it does no
 * harm.
 */
const SCREENS: [string, AgentType, string[], ReturnType<typeof agentScreenState>][] = [
  ['idle', 'claude', claude('● Done.', '❯ ', IDLE), 'waiting_input'],
  [
    'at work, by its footer',
    'claude',
    claude('● Text', '❯ ', '  ⏵⏵ auto mode on · esc to interrupt'),
    'running',
  ],
  ['at work, by its spinner', 'claude', claude('✢ Leavening… (2s)', '❯ ', '  ⏸ manual mode on'), 'running'],
  [
    'agents to mention',
    'claude',
    claude('    * Explore (agent)   Fast read-only search. …', '❯ ', IDLE),
    'waiting_input',
  ],
  ['a turn that ended', 'claude', claude('✻ Churned for 3s · done 5:41 AM', '❯ ', IDLE), 'waiting_input'],
  ['helpers at work', 'claude', claude('✻ Waiting for 1 background agent to finish', '❯ ', IDLE), 'running'],
  [
    'a wait for its service in a narrow pane',
    'claude',
    [
      '✻ Baked for 3s',
      '❯ go on',
      '✻ API overloaded · retrying in',
      '  38s · attempt 7/10',
      RULE,
      '❯ ',
      RULE,
      '  ⏵⏵ auto mode on · esc to…',
    ],
    'running',
  ],
  [
    'a draft hides the state',
    'claude',
    claude('● Text', '❯ and', '  ⏵⏵ auto mode on (shift+tab to cycle)'),
    undefined,
  ],
  [
    'a notice',
    'claude',
    ["Auto mode can't check", 'enter to stay in auto mode · esc to cancel'],
    'needs_attention',
  ],
  [
    'at work, by its line',
    'codex',
    codex('• Working (3s • esc to interrupt)', '  GPT-6 · ~/shop'),
    'running',
  ],
  ['an answer that streams', 'codex', codex('• Text', '  ← for agents · esc to interrupt'), 'running'],
  [
    'a reply that quotes its line',
    'codex',
    codex('  • Working (3s • esc to interrupt)', '  ? for shortcuts'),
    undefined,
  ],
  ['idle', 'codex', codex('• All is well.', '  ← for agents · ? for shortcuts'), undefined],
  [
    'called back from behind its shell',
    'codex',
    [...codex('• Working (3s • esc to interrupt)', ''), '$ fg', ...codex('• All is well.', '')],
    undefined,
  ],
  ["another tool's frame", 'codex', claude('✢ Leavening…', '❯ ', '  esc to interrupt'), undefined],
  ['at work', 'pi', [' text', '── ⠦ Working ──────', '', RULE, '~/shop'], 'running'],
  ['trust', 'pi', ['Do you trust the files in this folder?', '  Yes, proceed'], 'needs_attention'],
  [
    'a menu',
    'codex',
    ['› 1. Try new model', '  2. Use existing model', 'enter/esc confirm · ^c quit'],
    'needs_attention',
  ],
  [
    'a key to sign in with',
    'codex',
    [
      '│Paste or type your API key│',
      'Press enter to save',
      'Press esc to go back',
      '',
      'API key cannot be empty',
    ],
    'needs_attention',
  ],
  [
    'a menu without numbers',
    'pi',
    ['→ Trust', '  Do not trust', '↑↓ navigate  enter select'],
    'needs_attention',
  ],
  [
    'a menu in a narrow pane',
    'claude',
    ['❯ ✔ Auto (match terminal)', 'Dark mode', RULE, 'enter to continue · ctrl+t to disable', 'highlighting'],
    'needs_attention',
  ],
  [
    'servers of the project in a narrow pane',
    'claude',
    ['❯ [✔] shop', '     Enable selected', 'space to select ·', 'esc to reject all'],
    'needs_attention',
  ],
  [
    'an explanation at the start',
    'claude',
    ['Security notes', 'Press Enter to continue…'],
    'needs_attention',
  ],
];

test.each(SCREENS)('%s (%s)', (_, agentType, rows, expected) => {
  expect(agentScreenState(agentType, rows)).toBe(expected);
});

test('tells dialogs and footers from content', () => {
  expect(looksLikeDialog([])).toBe(false);
  // The blank row is dropped first, so the question mark still ends a line.
  expect(looksLikeDialog(['Which one?', ''])).toBe(true);
  expect(looksLikeDialog(['All is well.'])).toBe(false);
  for (const footer of ['', '────', '  Claude Opus · 12%', IDLE])
    expect(isFooterOrRuleLine(footer)).toBe(true);
  // A tool's name at the start is not enough; the line must also hold a "·", as "Claude Opus ·
  // 12%" does.
  expect(isFooterOrRuleLine('claude is a name')).toBe(false);
});
