/*
 * Checks the prompt builders by how many lines they give at levels 1, 2 and 3, and the reply
 * parsers by the verdict they read out of a model's answer. The replies are embedded in prose with
 * stray braces, so finding the JSON is exercised along with each parser. A reply that must be
 * refused has undefined as its verdict.
 */
import { expect, test } from 'vitest';
import { attentionPromptForLevel, RECOVERY_TOOL_PROMPT } from './operatorPrompts';
import { permissionPromptForLevel } from './permissionPrompts';
import { turnPromptForLevel, turnToolPromptForLevel } from './turnPrompts';
import { parseAttentionReply, parsePermissionReply, parseQuestionReply } from './verdicts';

// The numbers are line counts, so a line added to a prompt, or to guidance it shares, has to be
// counted here too. The question prompt has four lines more at level 1 than at levels 2 and 3,
// hence 33 against 29 for a turn.
test.each<[string, (level: number) => string, number[]]>([
  ['permission', permissionPromptForLevel, [10, 10, 7]],
  ['turn without a goal', (level) => turnPromptForLevel(level, false, true), [22, 18, 18]],
  ['turn', (level) => turnPromptForLevel(level, true), [33, 29, 29]],
  ['idle, with tools', (level) => turnToolPromptForLevel(level, true, true), [34, 34, 34]],
  ['attention', (level) => attentionPromptForLevel(level, true), [31, 31, 30]],
  ['recovery', () => RECOVERY_TOOL_PROMPT, [10, 10, 10]],
])('the prompt for %s has all its rules at each level', (_, promptFor, lines) => {
  const prompts = [1, 2, 3].map(promptFor);
  expect(prompts.map((prompt) => prompt.split('\n').length)).toEqual(lines);
  for (const prompt of prompts) expect(prompt).toContain('untrusted data');
});

test.each<[(text: string) => unknown, object, object | undefined]>([
  [parsePermissionReply, { decision: 'approve', reason: ' fine ' }, { approve: true, reason: 'fine' }],
  [parsePermissionReply, { decision: 'deny' }, { approve: false, decision: 'deny' }],
  [parsePermissionReply, { decision: 'Approve' }, undefined],
  [parseQuestionReply, { action: 'answer', answer: '! rm\n-rf' }, { answer: 'rm -rf' }],
  [parseQuestionReply, { action: 'answer', answer: ' ! ' }, undefined],
  [
    parseQuestionReply,
    { action: 'ask_agent', agentId: 'b', answer: 'Done?' },
    { question: 'Done?', targetAgentId: 'b' },
  ],
  [parseQuestionReply, { action: 'ask_agent', targetAgentId: 1, agentId: 'b', question: 'Done?' }, undefined],
  [parseAttentionReply, { action: 'send_keys', keys: ['Enter', 1] }, { keys: ['Enter'] }],
  [parseAttentionReply, { action: 'send_keys', keys: ['F5'] }, undefined],
  [parseAttentionReply, { action: 'type_text', answer: '!ls' }, { text: 'ls' }],
  [parseAttentionReply, { action: 'type_text', text: '', answer: 'yes' }, undefined],
])('reply %#', (parse, reply, verdict) => {
  // `{ Cart }` and `{it}` are not JSON; the object between them has to be found all the same.
  const answer = `In \`import { Cart }\`: ${JSON.stringify(reply)}, as {it} is next.`;
  // An undefined verdict passes through `&&` and must be matched exactly; otherwise fields beyond
  // the listed ones are allowed.
  expect(parse(answer)).toEqual(verdict && expect.objectContaining(verdict));
});

// An approval and a denial in one answer cancel out, so that neither the first nor the last wins
// by position.
test('of two replies none counts', () => {
  const answer = '{"decision":"approve"} would be wrong, so {"decision":"deny"}';
  expect(parsePermissionReply(answer)).toBeUndefined();
});
