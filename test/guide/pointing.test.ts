/*
 * Drives the guide in one application window with a scripted model, and checks where its highlight
 * ring lands, what the model is told, and which layer the ring and chat lie in. A test sets the
 * model's next steps with willReply and asks through the chat, or makes a single tool call with
 * window.call and reads its result. Window and page are shared and not reloaded between tests, so
 * each starts from what the one before left. Those that take features away from the platform come
 * last, as nothing gives them back.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { PATIENCE } from '../shell/application';
import { callTool, hang } from '../standins/modelServer';
import { PointedWindow } from './pointedWindow';

let window: PointedWindow;
let page: Page;

beforeAll(async () => {
  window = await PointedWindow.open('kest-arm');
  page = window.page;
  await page.getByTestId('topbar-guides-btn').click();
});
afterAll(() => window?.close());

const marked = (name: string) => `[data-tour-target="${name}"]`;
const highlight = (component_id: string, more = {}) =>
  callTool('highlight_component', { component_id, ...more });
const callout = () => page.getByTestId('pi-live-highlight-callout');
const modal = () => page.locator('dialog:modal');

async function openNewSession(): Promise<void> {
  await page.locator(marked('new-agent-session-btn')).click();
  await page.getByTestId('new-session-submit-btn').waitFor();
}

test('asked how to create a project, the guide reads the manual and leads through the hub page', async () => {
  // Each request of the guide's model takes one step. The first three make the answer to the typed
  // question; the other two wait until the user reports the step as done.
  window.willReply(
    callTool('read_doc', { doc_id: 'kest.manual.first-project' }),
    highlight('hub.new-project'),
    'Press New Project.',
    highlight('new-project.config'),
    'Name it.',
  );
  await page.getByTestId('guide-open-tours-btn').click();
  await modal().waitFor();
  await window.ask('How do I create a project?');
  await window.answered('Press New Project.');
  // The question was asked with the tours dialog open; it must have closed by the time the ring
  // points into the hub page.
  expect(await modal().count()).toBe(0);
  // The last request carries the results of both calls so far, and the first of them is what
  // read_doc gave.
  expect(window.lastRequest()?.toolResults[0]).toContain('section_id');
  const button = window.inHub(marked('hub-new-project-btn'));
  await window.ringLiesOn(button);
  expect(await callout().innerText()).toContain('New Project from Template');

  await button.click();
  const name = window.inHub('#inpProjName');
  await name.fill('typed-secret');
  await page.getByTestId('guide-highlight-done-next').click();
  await window.answered('Name it.');
  expect(window.lastRequest()?.user).toBe('[user completed step: hub.new-project]');
  await window.ringLiesOn(window.inHub(marked('new-project-config')));
  // The second highlight must leave the form as it was; a reload of the hub page would have wiped
  // the name.
  expect(await name.inputValue()).toBe('typed-secret');

  // The hub page has a moment for its answer, which a busy machine may not give it.
  const { uiState } = await vi.waitUntil(async () => {
    // Each try asks the model anew. A scope outside the iframe gives false and leads to another
    // try; otherwise the answer itself ends the wait.
    const answer = await window.call('get_ui_state');
    return answer.uiState.visibleControlsScope.startsWith('iframe:') && answer;
  }, PATIENCE);
  expect(uiState).toMatchObject({
    workbenchView: 'projects-hub',
    openDialogs: ['pelm-guide', 'hub-new-project'],
    activeHighlightComponentId: 'new-project.config',
    terminals: [{ id: 'claude', agentType: 'claude', projectId: 'project' }],
    visibleControlsScope: expect.stringMatching(/^iframe:dialog:/),
  });
  const field = uiState.visibleControls.find(({ role }) => role === 'textbox');
  // What the user typed must not reach the model by way of the label.
  expect(field?.label).not.toContain('typed-secret');
  // The ref that get_ui_state gave serves as a component id here.
  await expect
    .poll(() => window.call('highlight_component', { component_id: field?.ref, focus: true }), PATIENCE)
    .toMatchObject({ ok: true, focused: true, panelId: uiState.visibleControlsScope });
  await window.ringLiesOn(name);
});

test('the ring follows a control of the window until Escape, and the guide learns what was pressed', async () => {
  window.willReply(
    highlight('terminals.layout-switcher'),
    'Choose one.',
    highlight('topbar.alerts'),
    'Look.',
  );
  await window.ask('How do I see three agents?');
  await window.answered('Choose one.');
  const switcher = page.locator(marked('layout-switcher'));
  await window.ringLiesOn(switcher);
  await page.getByTestId('guide-chat-close').click();
  await window.ringLiesOn(switcher);

  await page.getByTestId('guide-highlight-done-next').click();
  await window.answered('Look.');
  await window.ringLiesOn(page.locator(marked('alerts-drawer-btn')));
  await page.locator('.xterm-helper-textarea').first().press('Escape');
  await window.ring().waitFor({ state: 'detached' });

  await page.locator('.xterm-screen').first().click();
  await page.getByTestId('autopilot-goals-btn').click();
  await page.getByTestId('autopilot-level-3').click();
  await page.keyboard.press('Escape');
  const click = (targetId: string) =>
    expect.objectContaining({ action: 'control.click', targetId, view: 'coding-area' });
  // Other entries may lie around these. The one for guide-chat-close comes from the press further
  // up, before the ring was dismissed.
  expect(await window.call('get_operation_log', { category: 'ui' })).toMatchObject({
    entries: expect.arrayContaining(['guide-chat-close', 'main-stage', 'autopilot-level-3'].map(click)),
  });
  expect(await window.call('highlight_component', { component_id: 'testid:nowhere' })).toMatchObject({
    ok: false,
    visible: false,
    error: 'Component "testid:nowhere" is currently not visible in the active layout.',
  });
});

test('a control in a modal dialog is found and ringed, and the callout can be used there', async () => {
  await openNewSession();
  // Neither case nor word order counts in a query: this one finds new-session-submit-btn.
  const { uiState } = await window.call('get_ui_state', { query: 'SUBMIT new-session' });
  expect(uiState.visibleControlsScope).toMatch(/^dialog:/);
  // Arrays have to match in length too, so the query must leave exactly this one control.
  expect(uiState.visibleControls).toMatchObject([{ testId: 'new-session-submit-btn' }]);
  const ref = uiState.visibleControls[0]?.ref;
  const answer = await window.call('highlight_component', { component_id: ref, focus: true });
  expect(answer).toMatchObject({ ok: true, focused: true });
  await window.ringLiesOn(page.getByTestId('new-session-submit-btn'));

  window.willReply(highlight('testid:topbar-settings-btn'), 'Behind it.');
  await page.getByTestId('guide-highlight-done-next').click();
  await window.answered('Behind it.');
  // A finished step is reported under the id it was highlighted with, here the ref.
  expect(window.lastRequest()?.user).toBe(`[user completed step: ${ref}]`);
  // Pointing at something behind the dialog must not close it.
  expect(await modal().count()).toBe(1);

  // The dialog takes the key, and leaves the highlight behind.
  await page.keyboard.press('Escape');
  await modal().waitFor({ state: 'detached' });
  await window.ringLiesOn(page.locator(marked('topbar-settings-btn')));
  await page.getByTestId('pi-live-highlight-dismiss').click();
  await window.ring().waitFor({ state: 'detached' });
});

test('a highlight takes no step before the guide has answered, and yields to a tour', async () => {
  window.willReply(highlight('topbar.alerts'), hang);
  await window.ask('Where are my alerts?');
  // The model has not finished its answer, so the step cannot be taken yet.
  expect(await page.getByTestId('guide-highlight-done-next').isDisabled()).toBe(true);
  await page.getByTestId('guide-chat-stop').click();
  await page.getByTestId('guide-open-tours-btn').click();
  await page.getByTestId('guide-nav-quick-start').click();
  await window.ring().waitFor({ state: 'detached' });
  await page.getByTestId('guides-skip-btn').click();
  await page.getByTestId('guide-chat-panel').waitFor();
});

test('who writes in a terminal keeps view and keyboard, and the guide learns of it', async () => {
  const terminal = page.locator('.xterm-helper-textarea').first();
  // This press is awaited, so typing has begun before the first call is made.
  await terminal.press('Shift');
  // Shift alone writes no character, yet counts as typing. The catch keeps a failed press from
  // surfacing as an unhandled rejection.
  const writing = setInterval(() => void terminal.press('Shift').catch(() => {}), 200);
  const call = (component_id: string, more = {}) =>
    window.call('highlight_component', { component_id, ...more });
  // Showing the hub would take the terminal out of view, so the call is refused with a reason the
  // model can read.
  expect(await call('hub.new-project')).toMatchObject({
    ok: false,
    error: expect.stringContaining('typing in a terminal'),
  });
  // A control that is already in view can be ringed without disturbing the writer; only the focus
  // is withheld.
  expect(await call('topbar.alerts', { focus: true })).toMatchObject({ ok: true, focused: false });
  clearInterval(writing);
  await page.getByTestId('pi-live-highlight-dismiss').click();
});

test('the guide learns that an agent asks, and not what', async () => {
  await window.letAgentAsk();
  const question = page.getByTestId('pane-prompt');
  await question.getByText('Do you want to proceed?').waitFor();
  const { uiState } = await window.call('get_ui_state', { scope: 'workbench' });
  const labels = uiState.visibleControls.map(({ label }) => label);
  expect(labels).toContain('pane-prompt');
  // The prompt is listed by its marker, while the words of the question stay out of the labels.
  expect(labels.join()).not.toContain('proceed');
  expect(labels).toContainEqual(expect.stringMatching(/^OFFLINE root@/));
  // Escape, sent to the agent's terminal, makes the question go away, so that later tests find the
  // pane without it.
  await page.evaluate("codingArea.writePty('claude', '\\x1b')");
  await question.waitFor({ state: 'detached' });
});

/**
 * Gives the id of the element that directly holds the highlight's host. Without a host it gives
 * undefined, so isHeldBy goes on polling until one is there or its time is up.
 */
const holderOfRing = () =>
  page.evaluate("document.querySelector('.guide-highlight-portal-host')?.parentElement.id");
const isHeldBy = (id: string) => expect.poll(holderOfRing, PATIENCE).toBe(id);
const PAGE = '';

test('the layers lie in the modal dialog that opened last, and come back from one that is removed', async () => {
  await window.call('highlight_component', { component_id: 'topbar.settings' });
  // Page scripts can reach an element with an id as a global of that name, which the scripts below
  // rely on. The first dialog sits in a holder so that it can vanish with its parent while still
  // open.
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<div id="holder"><dialog id="one"></dialog></div><dialog id="two"></dialog><dialog id="plain"></dialog>')`);
  // Each row builds on the dialogs the row before left open. First "one" opens over "two" and
  // holds the ring; then "two" is closed and reopened, which makes it the latest; closing it hands
  // the ring back to "one". In the last row "plain" is shown without being modal and does not
  // count, and removing the holder takes "one" away without a close event.
  for (const [script, holder] of [
    ['two.showModal(); one.showModal()', 'one'],
    ['two.close(); two.showModal()', 'two'],
    ['two.close()', 'one'],
    ['plain.show(); holder.remove()', PAGE],
  ] as const) {
    await page.evaluate(script);
    await isHeldBy(holder);
    // While a modal dialog is open, everything outside it is inert, so the click gets through only
    // if the callout lies inside.
    await callout().click();
  }
  await page.evaluate('two.remove(); plain.remove()');
});

/**
 * Gives a script that makes a selector look unsupported: "dialog:modal" is asked as
 * "dialog:unknown", which is invalid, so matches throws as it would in a browser that lacks it.
 * The outer braces keep the constant local, so the script can run more than once in a page.
 */
const withoutSelector = (selector: string) => `{
  const { matches } = Element.prototype;
  Element.prototype.matches = function (asked) {
    return matches.call(this, asked.replace('${selector}', ':unknown'));
  };
}`;

// Each row takes something from the browser, and the guide has to manage with the rest. Both rows
// share the page, so the second also runs without moveBefore.
test.each([
  ['the move that keeps state', 'delete Element.prototype.moveBefore'],
  [
    'popovers',
    // Tooltips and menus keep them: they have no other way.
    `for (const name of ['showPopover', 'hidePopover']) {
       const real = HTMLElement.prototype[name];
       Object.defineProperty(HTMLElement.prototype, name, {
         get() { return this.dataset.topLayerGuide ? undefined : real; },
       });
     }
     ${withoutSelector(':popover-open')}`,
  ],
])('without %s, chat and callout still work over a dialog and after it', async (_, takeAway) => {
  await page.evaluate(takeAway);
  await window.call('highlight_component', { component_id: 'topbar.settings' });
  await openNewSession();
  await callout().click();
  await page.getByTestId('guide-chat-input').click();
  // The callout has moved into the dialog; the check after Escape shows that it moves out again.
  expect(await modal().getByTestId('pi-live-highlight-callout').count()).toBe(1);
  await page.keyboard.press('Escape');
  await isHeldBy(PAGE);
  await page.getByTestId('guide-chat-input').click();
  await page.getByTestId('pi-live-highlight-dismiss').click();
});

test('without the platform’s light dismiss, a press outside closes a dialog and one on chat or callout does not', async () => {
  await page.evaluate('delete HTMLDialogElement.prototype.closedBy');
  await window.call('highlight_component', { component_id: 'topbar.settings' });
  await openNewSession();
  // The browser heeds this attribute even when the property is gone. If it stayed, the browser
  // could close the dialog itself, and the page's own handling would go untested.
  await modal().evaluate((dialog) => dialog.removeAttribute('closedby'));
  await callout().click();
  await page.getByTestId('guide-chat-input').click();
  expect(await modal().count()).toBe(1);
  // This point near the left edge lies outside the dialog, the chat and the callout.
  await page.mouse.click(4, 400);
  await modal().waitFor({ state: 'detached' });
});

test('where a modal dialog cannot be told from another, the layers stay in the page', async () => {
  await page.evaluate(withoutSelector(':modal'));
  await window.call('highlight_component', { component_id: 'topbar.settings' });
  await openNewSession();
  // With :modal unknown, no layer may move into the dialog, though the ring still has to lie on
  // the button behind it.
  expect(await modal().locator('[data-top-layer-guide]').count()).toBe(0);
  await window.ringLiesOn(page.locator(marked('topbar-settings-btn')));
});
