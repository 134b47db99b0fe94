/*
 * Drives the running application through Playwright and checks that hints, tours and panel
 * overviews point at the right controls, by measuring the ring drawn around each of them. One
 * application with two windows, the arm and the desktop persona, serves the whole run. The helpers
 * look in whichever window `page` holds at the moment of the call, so it has to be set before the
 * first of them is used. The first test makes a project and uses up hints in the arm window; the
 * group after it runs the same tests in the arm window and then in the desktop window. Dock,
 * sidebar and viewed tours carry over from test to test, so the order matters.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { Application } from '../shell/application';

// Hints, tours and panel overviews in the real application, from a first start on. The tests build on each other.

let application: Application;
let arm: Page;
let desktop: Page;
/** The window that is looked at. */
let page: Page;

// The desktop window is opened by a call inside the arm page, so the arm page has to be there
// first.
beforeAll(async () => {
  application = new Application();
  await application.launch();
  arm = await application.page('kest-arm');
  await arm.evaluate(`codingArea.openPersonaWindow('kest-desktop')`);
  desktop = await application.page('kest-desktop');
  await arm.setViewportSize({ width: 1520, height: 940 });
  // Without a graphics card every frame of the large window is dear. The small one keeps its motion.
  await arm.emulateMedia({ reducedMotion: 'reduce' });
  await desktop.setViewportSize({ width: 1024, height: 640 });
});
// The question mark covers a setup that failed before the application was assigned.
afterAll(() => application?.dispose());

const byId = (testId: string) => page.getByTestId(testId);
const hub = () => page.frameLocator('.studio-iframe');
/**
 * A control may carry its name as tour target, as test id or as plain id, and one selector covers
 * all three. The name goes in unescaped, so it has to be a valid CSS identifier.
 */
const marker = (name: string) => `:is([data-tour-target="${name}"], [data-testid="${name}"], #${name})`;
/** "hub:" in front of a marker looks in the hub page. */
const control = (name: string) =>
  name.startsWith('hub:') ? hub().locator(marker(name.slice(4))) : page.locator(marker(name));
const onboarding = () => page.evaluate('codingArea.getOnboardingState()');

/**
 * Passes once the ring encloses the control closely on all four sides. A ring at x 96, 108 wide,
 * around a control at x 100, 100 wide, leaves gaps of 4 and 4. The measuring is repeated because
 * ring and control may still be moving.
 */
async function expectRing(ring: string, name: string): Promise<void> {
  const gaps = async () => {
    // Playwright gives both boxes in the coordinates of the main page, even for a control inside
    // the hub's frame, so they can be subtracted from each other.
    const [around, box] = [await byId(ring).boundingBox(), await seenBox(name)];
    if (!around || !box) return around ? 'no control to be seen' : 'no ring';
    const across = [box.x - around.x, around.x + around.width - box.x - box.width];
    const down = [box.y - around.y, around.y + around.height - box.y - box.height];
    // The control may stick out by less than one pixel, which allows for rounding, and the ring
    // may stand off by less than seven.
    const hugs = (gap: number) => gap > -1 && gap < 7;
    return [...across, ...down].every(hugs) ? 'hugs' : `${across} across, ${down} down`;
  };
  await expect.poll(gaps, { message: name }).toBe('hugs');
}

/** A form of the hub's dialog is seen only as far as the dialog's body reaches. */
async function seenBox(name: string) {
  const box = await control(name).boundingBox();
  const body = hub().locator('.ui-dialog-body', { has: hub().locator(marker(name.slice(4))) });
  // The count comes first because it answers at once, while asking for the box of a missing
  // element would wait for it. Names without "hub:" never use `body`, so it does not matter that
  // their first four letters were cut off above.
  const clip = name.startsWith('hub:') && (await body.count()) > 0 && (await body.boundingBox());
  if (!box || !clip) return box;
  // Only top and bottom are clipped. A form at y 500, 300 high, in a body from 100 to 600 is seen
  // from 500 to 600, so its height becomes 100.
  const y = Math.max(box.y, clip.y);
  return { ...box, y, height: Math.min(box.y + box.height, clip.y + clip.height) - y };
}

/** A press where the thing is drawn, whatever lies over it. */
async function pressAt(locator: Locator): Promise<void> {
  const { x = 0, y = 0, width = 0, height = 0 } = (await locator.boundingBox()) ?? {};
  // The mouse goes by coordinates alone. A click on the locator would wait until nothing covers
  // the element, and under a tour's veil that does not happen.
  await page.mouse.click(x + width / 2, y + height / 2);
}

async function openTours(): Promise<void> {
  await byId('topbar-persona-menu-btn').click();
  await page.getByRole('menuitem', { name: 'Guided Tours…' }).click();
}

/**
 * Steps count from 1. The counter is awaited before the ring, since the ring of the step before
 * could otherwise be measured by mistake.
 */
async function expectStep(number: number, name: string): Promise<void> {
  await byId('guides-step-counter').getByText(`${number} /`).waitFor();
  await expectRing('guides-spotlight-ring', name);
}

/**
 * All hints share one ring, so the id of the hint is awaited first to know whose ring is measured.
 */
async function expectHint(id: string, name: string): Promise<void> {
  await page.locator(`[data-hint-id="${id}"]`).waitFor();
  await expectRing('guides-contextual-ring', name);
}

/**
 * Expects the menu of the new terminal button to be open already; the callers click that button
 * first.
 */
async function openShell(): Promise<void> {
  await page.getByRole('menuitem', { name: /shell/i }).click();
  await page.getByRole('button', { name: 'Create Agent Console' }).click();
}

test('each hint comes at its place, goes in its own way and stays away after a reload', async () => {
  page = arm;
  await desktop.evaluate('codingArea.updateOnboardingState({ environmentCompletedAt: 1 })');
  await control('topbar-projects-hub-tab').click();
  await expectHint('hub-empty', 'hub:hub-new-project-btn');
  await control('hub:btnOpenDownloads').click();
  // The hint stays the same and only its ring moves: to the hub button while the downloads are
  // open, and back into the hub after Escape.
  await expectHint('hub-empty', 'projects-hub-btn');
  await page.keyboard.press('Escape');
  await expectHint('hub-empty', 'hub:hub-new-project-btn');
  await control('hub:hub-new-project-btn').click();
  await expectHint('hub-new-project', 'hub:new-project-config');
  await byId('guides-contextual-hint').getByText('your first ARM or BSP project').waitFor();
  await control('hub:btnModeImportProj').click();
  await expectHint('hub-import-project', 'hub:import-project-path-scan');
  await control('hub:btnModeNewProj').click();
  await control('hub:inpProjName').fill('gateway');
  await control('hub:new-project-submit-btn').click();

  // This hint asks for no "Got it": using the button it rings is enough to bring on the next one.
  await expectHint('workspace-first-terminal', 'new-terminal-btn');
  await control('new-terminal-btn').click();
  await openShell();
  await expectHint('quick-actions-first-visit', 'quick-actions-header');
  await byId('guides-hint-got-it').click();
  await control('new-terminal-btn').click();
  await openShell();
  await expectHint('autopilot-first-visit', 'autopilot-goals-btn');
  // Nobody has asked for this tip: the key is the program's.
  const terminal = page.locator('.xterm-helper-textarea').last();
  await terminal.pressSequentially('read -rsn1 key; printf "<%q>" "$key"\n');
  await terminal.press('Escape');
  // Bash's `%q` writes the Escape key as $'\E', so this text proves that the program in the
  // terminal received the key. The typed command is on the screen too but holds `<%q>`, so it
  // cannot match.
  await page.locator('.xterm-rows').getByText("<$'\\E'>").waitFor();
  await page.keyboard.press('Control+j');
  await expectHint('dock-run-logs-first-visit', 'bottom-dock');
  await byId('guides-hint-got-it').click();
  await control('doctor-tab').click();
  await expectHint('board-doctor-first-visit', 'hub:btnRunAll');
  await byId('guides-hint-got-it').click();
  await control('topbar-settings-btn').click();
  await expectHint('settings-first-visit', 'settings-sidebar');
  await byId('guides-hint-got-it').click();

  // Nine different hints have been met so far. Their dismissal must be recorded before the reload,
  // or the check after it would prove nothing.
  await expect.poll(async () => Object.keys(Object(await onboarding()).dismissedHints)).toHaveLength(9);
  await page.reload();
  await page.locator('.xterm').first().waitFor();
  for (const place of ['topbar-settings-btn', 'doctor-tab', 'workspace-tab', 'dashboard-tab']) {
    // The count does not wait, hence the terminal awaited above. Each round checks the place
    // opened by the round before; the last click opens the dashboard, whose hint has not been seen
    // yet and must still come.
    expect(await byId('guides-contextual-hint').count()).toBe(0);
    await control(place).click();
  }
  await expectHint('dashboard-first-visit', 'dashboard-tab');
  await byId('guides-hint-start-tour').click();
  // Started from this hint, the tour opens at its second step, because the dashboard is already
  // there.
  await expectStep(2, 'dashboard-tab');
  await page.keyboard.press('Escape');
  await byId('live-guides-overlay').waitFor({ state: 'detached' });
  await control('dashboard-header').waitFor();
  expect(await byId('guides-contextual-hint').count()).toBe(0);
});

/**
 * The steps of the first project tour that both personas share. The fifth differs and comes from
 * `lastOfFirst`.
 */
const CREATING = [
  'projects-hub-btn',
  'hub:hub-new-project-btn',
  'hub:new-project-config',
  'hub:new-project-submit-btn',
];
/**
 * The controls each tour rings, in the order of its steps: the position in the list plus one is
 * the number in the counter. With the first project tour they make the seven of the catalog.
 */
const TOURS = {
  'import-project': [
    'hub:hub-import-project-btn',
    'hub:import-project-path-scan',
    'hub:import-project-options',
    'project-target-selector',
    'sidebar-projects-list',
  ],
  'quick-start': ['new-terminal-btn', 'dashboard-tab', 'alerts-drawer-btn'],
  'autopilot-guide': ['autopilot-goals-btn', 'alerts-drawer-btn', 'statusbar-llm-btn'],
  'manage-agents': ['layout-switcher', 'new-agent-session-btn', 'sidebar-projects-list'],
  'quick-actions': ['quick-actions-grid', 'quick-actions-edit-btn'],
  'product-layout': ['top-bar', 'sidebar', 'main-stage', 'status-bar'],
};

// The counts depend on the order of these rows: the arm run goes through all seven tours before
// the desktop run counts what is still marked NEW.
describe.each([
  { persona: 'kest-arm', lastOfFirst: 'doctor-tab', stillNew: 7 },
  { persona: 'kest-desktop', lastOfFirst: 'statusbar-dock-toggles', stillNew: 1 },
])('$persona', ({ persona, lastOfFirst, stillNew }) => {
  beforeAll(async () => {
    // This has to happen in a hook. The body of a describe runs while tests are collected, when
    // neither window exists yet.
    page = persona === 'kest-arm' ? arm : desktop;
    await control('workspace-tab').click();
  });

  test('a first project is made by clicks, and its name outlives Next and Back', async () => {
    await openTours();
    await byId('guide-status-first-project').waitFor();
    expect(await byId('guided-tours-dialog').getByText('NEW', { exact: true }).count()).toBe(stillNew);
    await byId('guide-nav-first-project').click();
    await expectStep(1, 'projects-hub-btn');
    // Clicking the ringed control moves the tour on by itself; Next is not needed here.
    await control('projects-hub-btn').click();
    await expectStep(2, 'hub:hub-new-project-btn');
    await control('hub:hub-new-project-btn').click();
    await expectStep(3, 'hub:new-project-config');
    await control('hub:inpProjName').click();
    await page.keyboard.type(`toured-${persona}`);
    // A stack of one's own brings another field, and the hole in the veil must follow.
    for (const stack of ['custom', 'rust']) {
      await control('hub:selProjLang').selectOption(stack);
      await expectRing('guides-spotlight-ring', 'hub:new-project-config');
    }
    // From step 3 this goes to 4, back to 3 and to 4 again. The typed name must survive it, which
    // the sidebar shows once the project is made.
    for (const way of ['next', 'prev', 'next']) await byId(`guides-${way}-slide-btn`).click();
    await expectStep(4, 'hub:new-project-submit-btn');
    await control('hub:new-project-submit-btn').click();
    await expectStep(5, lastOfFirst);
    await control('sidebar').getByText(`toured-${persona}`).waitFor();
    await byId('guides-deep-link-btn').click();
    await control(persona === 'kest-arm' ? 'hub:btnRunAll' : 'hub:inpProjName').waitFor();
  });

  test('every step of every tour rings its control', async () => {
    await openTours();
    for (const [tour, controls] of Object.entries({
      'first-project': [...CREATING, lastOfFirst],
      ...TOURS,
    })) {
      await byId(`guide-nav-${tour}`).click();
      for (const [index, name] of controls.entries()) {
        await expectStep(index + 1, name);
        // Next on the last step leads back to the catalog, so the following tour can be chosen
        // without opening the menu again.
        await byId('guides-next-slide-btn').click();
      }
    }
    await byId('guides-progress-pill').getByText('7 / 7 viewed').waitFor();
    await byId('guides-dialog-done-btn').click();
  });

  test('the scan is there to be reviewed, and Skip puts view, sidebar and docks back', async () => {
    const folder = join(application.home, `own-${persona}`);
    // Both personas share one home, and making a folder that exists would throw, so the persona is
    // part of the name.
    mkdirSync(folder);
    writeFileSync(join(folder, 'go.mod'), 'module own\n');
    await control('workspace-tab').click();
    // Dock and sidebar are put away first, so that the tours have to bring them out and leaving a
    // tour has to hide them again.
    if (await control('bottom-dock').isVisible()) await page.keyboard.press('Control+j');
    await control('sidebar-toggle-btn').click();
    await openTours();
    await byId('guide-nav-import-project').click();
    await expectStep(1, 'hub:hub-import-project-btn');
    await control('hub:hub-import-project-btn').click();
    await expectStep(2, 'hub:import-project-path-scan');
    await control('hub:import-project-path-scan').getByRole('textbox').fill(folder);
    await hub().getByRole('button', { name: 'Scan', exact: true }).click();
    await hub().getByText('Scan Results').waitFor();
    await byId('guides-next-slide-btn').click();
    await expectStep(3, 'hub:import-project-options');
    await hub().getByText('Scan Results').waitFor();
    await byId('guides-skip-btn').click();
    await control('layout-switcher').waitFor();
    await control('sidebar').waitFor({ state: 'detached' });
    await control('hub:addProjectDialog').waitFor({ state: 'detached' });

    await openTours();
    await byId('guide-nav-product-layout').click();
    await expectStep(1, 'top-bar');
    for (const _ of [2, 3]) await page.keyboard.press('ArrowRight');
    await control('bottom-dock').waitFor();
    // The veil lies over the sidebar, so this press ends the tour instead of reaching it. The dock
    // that the tour had brought out must go again.
    await pressAt(control('sidebar'));
    await byId('live-guides-overlay').waitFor({ state: 'detached' });
    await control('bottom-dock').waitFor({ state: 'hidden' });
    await control('sidebar-toggle-btn').click();
  });

  test('a control that is only shown takes no click; the keys reach one that is asked for', async () => {
    await openTours();
    await byId('guide-nav-quick-start').click();
    await expectStep(1, 'new-terminal-btn');
    await pressAt(control('new-terminal-btn'));
    // The press on the ringed button neither opens its menu nor ends the tour, which still answers
    // to the arrow key.
    expect(await page.getByRole('menu').count()).toBe(0);
    await page.keyboard.press('ArrowRight');
    await expectStep(2, 'dashboard-tab');
    // Tab moves on from whatever has the focus, so the focus must have arrived on the coachmark
    // before the keys are pressed.
    await page.locator('#guidedToursCoachmark:focus').waitFor();
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await expectStep(3, 'alerts-drawer-btn');
    await byId('guides-back-to-catalog-btn').click();
    await byId('guide-nav-manage-agents').click();
    await expectStep(1, 'layout-switcher');
    await control('layout-switcher').locator('button').last().click();
    await expectStep(2, 'new-agent-session-btn');
    await page.keyboard.press('Escape');
    await byId('live-guides-overlay').waitFor({ state: 'detached' });
  });

  // The way to the panel, its help button, the panel, one of its components, and the control of that.
  const OVERVIEWS = [
    ['workspace-tab', 'panel-guide-terminals', 'terminals', 'terminals.new-terminal', 'new-terminal-btn'],
    ['workspace-tab', 'panel-guide-sidebar', 'sidebar', 'sidebar.hub-btn', 'projects-hub-btn'],
    ['workspace-tab', 'panel-guide-quick-actions', 'sidebar', 'sidebar.quick-actions', 'quick-actions-grid'],
    ['workspace-tab', 'panel-guide-dock', 'dock', 'dock.panel', 'bottom-dock'],
    ['dashboard-tab', 'panel-guide-dashboard', 'agent-dashboard', 'dashboard.header', 'dashboard-header'],
    ['topbar-settings-btn', 'panel-guide-settings', 'settings', 'settings.sidebar', 'settings-sidebar'],
    ['doctor-tab', 'hub:panel-guide-doctor', 'board-doctor', 'doctor.run-all', 'hub:btnRunAll'],
    ['projects-hub-btn', 'hub:panel-guide-hub', 'projects-hub', 'hub.new-project', 'hub:hub-new-project-btn'],
    [
      'hub:hub-new-project-btn',
      'hub:panel-guide-add-project',
      'hub-new-project',
      'new-project.submit',
      'hub:new-project-submit-btn',
    ],
    [
      'hub:btnModeImportProj',
      'hub:panel-guide-add-project',
      'hub-import-project',
      'import-project.path-scan',
      'hub:import-project-path-scan',
    ],
  ] as const;

  test('every help button opens the overview of its panel, whose items ring their controls', async () => {
    // This shortcut toggles, so it relies on the dock having been left closed. The dock's own row
    // needs it open.
    await page.keyboard.press('Control+j');
    // The last three rows build on each other: the first opens the hub, the next its dialog, and
    // the last switches that dialog to import.
    for (const [way, button, panel, component, ringed] of OVERVIEWS) {
      if (panel === 'board-doctor' && persona !== 'kest-arm') continue;
      await control(way).click();
      await control(button).click();
      await page.locator(`[data-panel-id="${panel}"]`).waitFor();
      await byId(`panel-overview-component-${component}`).click();
      // The pointer moves away, so that the ring has to last without it resting on the item.
      await page.mouse.move(330, 20);
      await expectRing('panel-overview-highlight-ring', ringed);
      await page.keyboard.press('Escape');
      await byId('panel-overview-popover').waitFor({ state: 'detached' });
      // The Escape was the overview's alone.
      expect(await control(ringed).isVisible()).toBe(true);
    }
  });
});
