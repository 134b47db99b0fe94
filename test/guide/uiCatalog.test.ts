/*
 * Opens a window for each persona, has the guide's model highlight the persona's catalogued
 * components one after another, and measures that the ring lies on each one's marker. The calls
 * come from a generator that holds the model back until the test asks for the next answer, so a
 * ring stays up while it is measured.
 */
import { expect, onTestFinished, test } from 'vitest';
import { getUiComponentsForPersona, getUiPanelsForPersona } from '../../src/shared/guide/uiCatalog';
import { PointedWindow } from './pointedWindow';

test.each([
  ['kest-arm', 47],
  ['kest-desktop', 44],
] as const)(
  'in a %s window the ring lies on the very marker of each of its %i components',
  async (persona, count) => {
    const window = await PointedWindow.open(persona);
    onTestFinished(() => window.close());
    const { page } = window;
    await page.emulateMedia({ reducedMotion: 'reduce' });
    // The dashboard has a queue only while an agent waits.
    await window.letAgentAsk();

    const panels = getUiPanelsForPersona(persona);
    const components = panels.flatMap((panel) => getUiComponentsForPersona(panel, persona));
    // A component added to or dropped from a persona's catalogue fails here until the count
    // follows.
    expect(components).toHaveLength(count);
    const calls = components.map(({ id }) => ({ component_id: id }));
    const answers = window.callEach('highlight_component', calls);
    for (const { id, panelId, targetSelector, iframeSelector } of components) {
      const { value: answer } = await answers.next();
      expect(answer).toMatchObject({ ok: true, componentId: id, panelId });
      // A selector may match hidden elements as well, so the ring is compared with the first
      // visible one.
      const marked = iframeSelector ? window.inHub(iframeSelector) : page.locator(targetSelector);
      await window.ringLiesOn(marked.filter({ visible: true }).first(), id);
    }
  },
  300_000,
);
