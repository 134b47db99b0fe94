/*
 * Pins down how quick actions are filtered by persona and project type, how a project's type is
 * inferred, and how a label is derived, each from small tables of input and expected result.
 */
import { expect, test } from 'vitest';
import type { QuickAction } from '../../../shared/settings/records';
import { inferProjectTypeHelper, offeredQuickActions, quickActionLabel } from './quickActionList';

/**
 * The extra fields are spread last, so they can override the default actionType, as the doctor
 * entry does.
 */
const action = (id: string, projectTypes: string[], more: Partial<QuickAction> = {}): QuickAction => ({
  id,
  projectTypes,
  actionType: 'terminal_exec',
  ...more,
});

const ACTIONS = [
  action('all', ['all']),
  action('arm', ['arm-embedded-app']),
  action('desktop', ['desktop-app']),
  action('service', ['desktop-app', 'backend-service']),
  action('doctor', ['all'], { actionType: 'workbench_doctor' }),
];

// With null the persona alone filters: desktop is missing for kest-arm, yet service stays, as it
// also lists backend-service. The doctor action appears only for kest-arm although its type is
// 'all'.
test.each([
  ['kest-desktop', 'backend-service', ['all', 'service']],
  ['kest-desktop', null, ['all', 'desktop', 'service']],
  ['kest-arm', 'arm-embedded-app', ['all', 'arm', 'doctor']],
  ['kest-arm', null, ['all', 'arm', 'service', 'doctor']],
] as const)('a %s window offers for %s', (persona, type, ids) => {
  expect(offeredQuickActions(ACTIONS, persona, type).map(({ id }) => id)).toEqual(ids);
});

// Letter case in lang does not matter, and 'rust-tauri' must not be taken for plain 'rust'.
test.each([
  [undefined, 'desktop-app'],
  [{ project_type: 'bsp-driver-dts' }, 'bsp-driver-dts'],
  [{ lang: 'Go-API' }, 'backend-service'],
  [{ lang: 'kernel-module' }, 'bsp-driver-dts'],
  [{ lang: 'rust-tauri' }, 'desktop-app'],
  [{ lang: 'rust' }, 'arm-embedded-app'],
])('the project %o counts as %s', (project, type) => {
  expect(inferProjectTypeHelper(project, 'kest-desktop')).toBe(type);
});

// A label that is only a pictograph keeps it, since stripping it would leave no text.
test.each([
  ['🚀 Ship it', 'Ship it'],
  ['🚀', '🚀'],
  ['Ship it', 'Ship it'],
])('the label %s reads %s', (label, text) => {
  expect(quickActionLabel(action('x', ['all'], { label }))).toBe(text);
});

test('an unknown text key leaves the id as label', () => {
  expect(quickActionLabel(action('mine', ['all'], { labelKey: 'no.such.key' }))).toBe('mine');
});
