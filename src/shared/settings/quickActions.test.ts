/*
 * Runs hand-written quick action lists through normalizeQuickActionsConfig and compares the usable
 * result, including the upgrade of older lists.
 */
import { expect, test } from 'vitest';
import { DEFAULT_QUICK_ACTIONS_CONFIG, normalizeQuickActionsConfig } from './quickActions';

/**
 * What an entry receives when it states nothing usable; the expected actions spread it and
 * override the rest.
 */
const normalized = { projectTypes: ['all'], actionType: 'terminal_exec', accent: 'default' };

test('entries that people wrote become usable actions', () => {
  const oldClean = 'git fetch --prune && git worktree list && git branch --merged';
  const config = normalizeQuickActionsConfig({
    version: 3,
    actions: [
      'text',
      {
        id: ' own ',
        label: 'Own',
        labelKey: 'x',
        icon: 'nonsense',
        accent: 'primary',
        projectTypes: [1],
        more: 1,
      },
      null,
      {},
      [],
      { labelKey: 'feature.title', description: 'd', descriptionKey: 'x', icon: 'cpu', actionType: 'rm' },
      { id: 'clean-git', label: 'C', actionType: 'terminal_exec', shellCommand: oldClean },
      { id: 'clean-git', label: 'C', actionType: 'terminal_exec', shellCommand: `${oldClean} ` },
    ],
  });
  expect(config.version).toBe(3);
  // 'text' and null are removed before numbering, so {} becomes action-2. An empty list passes the
  // object check and becomes action-3. A projectTypes of [1] ends up empty, not as 'all'. The
  // trailing space in the last command is enough to keep it a terminal action.
  expect(config.actions).toEqual([
    { ...normalized, id: 'own', label: 'Own', accent: 'primary', projectTypes: [] },
    { ...normalized, id: 'action-2', label: 'Action 2' },
    { ...normalized, id: 'action-3', label: 'Action 3' },
    { ...normalized, id: 'action-4', labelKey: 'feature.title', description: 'd', icon: 'cpu' },
    { ...normalized, id: 'clean-git', label: 'C', actionType: 'workbench_clean_git', shellCommand: oldClean },
    { ...normalized, id: 'clean-git', label: 'C', shellCommand: `${oldClean} ` },
  ]);
});

test('an old list gains the new action, an empty one the defaults', () => {
  const old = normalizeQuickActionsConfig({ actions: [{ id: 'check-build' }] });
  // A missing version counts as 1, which puts 'new-feature' in front and raises the version to 2.
  expect([old.version, ...old.actions.map(({ id }) => id)]).toEqual([2, 'new-feature', 'check-build']);
  expect(normalizeQuickActionsConfig({ version: 2, actions: [] })).toEqual(DEFAULT_QUICK_ACTIONS_CONFIG);
});
