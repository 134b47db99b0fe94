/*
 * Checks how a window is picked from a title hint or a chosen id. A helper reduces each result to
 * one string, the name found or the reason for asking the user, so a single table covers both
 * outcomes.
 */
import { expect, it } from 'vitest';
import type { CaptureSource } from '../../../shared/contract/records';
import { matchNativeCaptureSource } from './captureMatching';

/**
 * Named like the first hint on purpose: if screens counted, that hint would fit two sources and
 * the user would have to choose.
 */
const screen: CaptureSource = { id: 'screen:0', name: 'Demo App', kind: 'screen' };
const match = (names: string[], options: { sourceId?: string; titleHint?: string }) => {
  const windows = names.map(
    (name, index): CaptureSource => ({ id: `window:${index}`, name, kind: 'window' }),
  );
  const sources = [screen, ...windows];
  const result = matchNativeCaptureSource(sources, options);
  return result.requiresSelection ? result.error : sources.find(({ id }) => id === result.matchedId)?.name;
};

// Whole words count: 'app' fits 'My App' but not 'Application'. For 'sensor-gui main' only
// 'sensor' carries meaning, so 'Main board' drops out.
it.each([
  ['Demo App', ['demo app - 2', 'Demo App'], 'Demo App'],
  ['my tool', ['My-Tool Dashboard', 'Mytool'], 'My-Tool Dashboard'],
  ['app', ['Application', 'My App'], 'My App'],
  ['sensor panel', ['Sensor Panel A', 'Sensor Panel B'], 'Multiple windows match "sensor panel"'],
  ['panel of the motor', ['Sensor: the panel', 'motor'], 'No running window matched'],
  ['sensor-gui main', ['Main board', 'Sensor'], 'Sensor'],
  ['測試面板', ['測試面板', '測試'], '測試面板'],
  ['x', ['x'], 'Select the target application window'],
  ['Demo App', [' '], 'No application windows are available'],
])('the hint %j among %j finds %j', (titleHint, names, found) => {
  expect(match(names, { titleHint })).toContain(found);
});

it('takes a chosen source as it is, a screen too, and does not guess when it is gone', () => {
  expect(match(['Demo'], { sourceId: ' screen:0 ', titleHint: 'Demo' })).toBe('Demo App');
  expect(match(['Demo'], { sourceId: 'window:9', titleHint: 'Demo' })).toContain('no longer available');
});
