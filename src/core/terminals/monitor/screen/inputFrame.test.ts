/*
 * Checks from both sides where an input box ends and a dialog begins. Text that looks like a
 * question is put above several boxes and must not be taken for one, while real dialogs must come
 * back from rowsBelowInputBox with no row removed.
 */
import { expect, test } from 'vitest';
import type { AgentType } from '../../../../shared/terminals/records';
import { detectPermissionPrompt } from '../prompts/screenPrompts';
import { rowsBelowInputBox } from './inputFrame';
import { agentScreenState } from './screenState';

const RULE = '─'.repeat(40);
/**
 * Reads as a complete dialog, so only its place above a box can rule it out.
 */
const OPTIONS = ['  Do you want to proceed?', '❯ 1. Yes', '  2. No', '  enter to select · esc to cancel'];
const TEXT = ['The old tool asks:', ...OPTIONS, 'Do you trust the files in this folder?', 'Trust → Yes', ''];

/**
 * The numbered codex draft stays a draft because no row next to it is numbered as well. The pi box
 * at work has its spinner in the upper rule.
 */
const BOXES: [string, AgentType, string[]][] = [
  ['a draft', 'claude', [RULE, '❯ 111', RULE, '  ⏸ manual mode on']],
  ['a suggestion', 'codex', ['› Ask Codex to do anything', '', '  GPT-6 · ~/shop · Enter to confirm']],
  ['a long draft', 'codex', ['› 1. tidy up and then', '  enter the shop', '', '  ? for shortcuts']],
  ['nothing', 'pi', [RULE, '', RULE, '~/shop (main)', '0.6%/200k (auto)']],
  ['a draft of two rows', 'pi', [RULE, 'first this', '  and then that', RULE, '~/shop']],
  ['nothing, at work', 'pi', [`── ⠋ Working ${RULE}`, '', RULE, '~/shop']],
];

test.each(BOXES)('above an input box with %s (%s) nothing is a dialog', (_, agentType, box) => {
  const rows = [...TEXT, ...box];
  expect(detectPermissionPrompt(rows)).toBeUndefined();
  expect(agentScreenState(agentType, rows)).not.toBe('needs_attention');
});

test.each([
  ['between two rules', [RULE, '', ' Allow?', ' → Yes', '   No', '', RULE, '~/shop']],
  ['below a rule', ['● I will run it.', RULE, ...OPTIONS]],
  ['with one rule below it', [...OPTIONS, RULE, '~/shop']],
  [
    "with Codex's mark",
    ['  Run it?', '  1. Yes', '› 2. No', '     (esc)', '  Press enter to confirm or esc to'],
  ],
  ['cut off below its options', ['  Run it?', '› 1. Yes', '  2. No']],
])('a dialog %s is in the place of the box', (_, rows) => {
  // No box is found, so the end is 0 and the slice keeps all rows.
  expect(rowsBelowInputBox(rows)).toEqual(rows);
});
