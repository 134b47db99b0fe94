/*
 * Drives one running application through its setup and its settings, and compares what the page
 * shows with what lies in the files of the user-data folder. The tests share the application, the
 * page and the model server, and they build on each other: a test starts on the screen where the
 * one before it stopped, and some expect values that an earlier one has stored. They therefore
 * have to run in this order. The model server and small shell scripts on the PATH answer in place
 * of a real model, npm and agent.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { signalProcess } from '../../src/node/process/processes';
import { Application, PATIENCE } from '../shell/application';
import { ModelServer } from '../standins/modelServer';

// From an empty user-data folder through the first-run setup into the settings, in the real application.

const NPM = `#!/bin/sh
[ "$1" = install ] || { echo 10.0.0; exit; }
[ -e "$HOME/npm-ran" ] || { touch "$HOME/npm-ran"; echo 'npm error EACCES' >&2; exit 1; }
mkdir -p "$3/node_modules/.bin"
cp "$(dirname "$0")/claude" "$3/node_modules/.bin/codex"
`;

let application: Application;
let server: ModelServer;
let page: Page;

beforeAll(async () => {
  server = await ModelServer.start(() => 'Check who owns the folder.');
  // The PATH needs the home folder, which is known once the Application exists, so it is filled
  // into the same object afterwards, but still before the launch.
  const environment = { KEST_FORCE_ONBOARDING: '1', PI_OFFLINE: '1', PATH: '' };
  application = new Application(environment);
  const tools = join(application.home, '.local/bin');
  // The folder with the scripts comes first, so that its npm and claude are found before any that
  // the computer has.
  environment.PATH = `${tools}:${process.env.PATH}`;
  mkdirSync(tools, { recursive: true });
  // This npm answers 10.0.0 to anything but an install. The first install leaves the file npm-ran
  // and fails with EACCES; the next one finds that file and copies the claude script to the place
  // of codex.
  writeFileSync(join(tools, 'npm'), NPM, { mode: 0o755 });
  writeFileSync(join(tools, 'claude'), '#!/bin/sh\necho 2.1.12\n', { mode: 0o755 });
  await start();
});
afterAll(async () => {
  // When beforeAll fails early, one or both of these were never set.
  await application?.dispose();
  await server?.close();
});

/**
 * Also used for the second launch. It replaces page, and the helpers below read that variable at
 * each call, so they follow to the new window.
 */
async function start(): Promise<void> {
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
}

const byId = (id: string) => page.getByTestId(id);
/**
 * A name given as a string also matches as part of a longer one, and several buttons may carry it;
 * the last in the document is taken.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
const row = (path: string) => page.locator(`[data-setting="${path}"]`);
/**
 * Reads from the disk at each call and parses strictly, so a comment or a trailing comma left in
 * the file would make it throw.
 */
const stored = (file = 'settings.json') => JSON.parse(readFileSync(join(application.userData, file), 'utf8'));
const settings = () => expect.poll(() => stored(), PATIENCE);

test('the first start leads to a tested model in all three tiers', async () => {
  await byId('provider-tab-openai-compatible').click();
  await byId('onboarding-baseurl-input').fill(server.baseUrl);
  await page.getByText('Loaded 3 live models').waitFor();
  await byId('onboarding-validate-btn').click();
  await page.getByText('Verified openai-compatible/test-high').waitFor();
  const tier = { provider: 'openai-compatible', model: 'test-high', baseUrl: server.baseUrl };
  // One tested model fills all three tiers. The file is read without polling, so it has to be
  // written by the time the page says Verified.
  expect(stored().models).toMatchObject({ high: tier, medium: tier, low: tier });
  await byId('onboarding-next-env-btn').click();
});

/** There the application always looks, so that this agent is not missing. */
const hasCodex = ['/usr/local/bin', '/opt/homebrew/bin'].some((folder) => existsSync(join(folder, 'codex')));

test.skipIf(hasCodex)('an agent is installed only with permission, and a failure is diagnosed', async () => {
  await byId('onboarding-agent-card-claude').getByText('2.1.12').waitFor();
  await byId('onboarding-install-agent-codex').click();
  // The first press may do no more than ask. The npm script leaves its file as soon as an install
  // runs, so its absence proves that none has begun.
  expect(existsSync(join(application.home, 'npm-ran'))).toBe(false);
  await byId('onboarding-confirm-install-btn').click();
  await page.getByText('npm error EACCES').waitFor();
  await press('Diagnose with AI');
  await page.getByText('Check who owns the folder.').waitFor();
  // The second attempt succeeds, because npm-ran is there from the first.
  await byId('onboarding-install-agent-codex').click();
  await byId('onboarding-confirm-install-btn').click();
  await byId('onboarding-agent-card-codex').getByText('KEST INSTALLED').waitFor();
});

test('a finished setup opens again when the model refuses', async () => {
  await byId('onboarding-select-agent-claude').click();
  await byId('onboarding-finish-workbench-btn').click();
  await byId('initial-setup-dialog').waitFor({ state: 'detached' });
  expect(stored().agent.default_agent).toBe('claude');
  // While the model still answers, a finished setup stays closed; this is the counterpart to the
  // start after the refusal below.
  expect(await page.evaluate('codingArea.checkStartupOnboarding()')).toMatchObject({ shouldAutoOpen: false });

  server.checkScript = () => ({ status: 401, error: 'The key has expired' });
  // A core remembers that its model has answered.
  for (const pid of application.processes()) signalProcess(pid, 'SIGKILL');
  // The old processes have to be gone before the next launch uses the same folders.
  await application.ended();
  await start();
  await page.getByText(/is unavailable: .*The key has expired/).waitFor();
});

test('another language comes back at the same step', async () => {
  await press('2. Coding Agents');
  await byId('onboarding-language-select').selectOption('zh-TW');
  // The heading of the agents step is awaited in both languages, so a change of language that led
  // back to the first step would fail here.
  await page.getByText('代理程式就緒狀態').waitFor();
  await byId('onboarding-language-select').selectOption('en');
  await page.getByText('CODING AGENT READINESS').waitFor();
  await press('Back');
  // Leads into the settings, where the next test begins.
  await press('All providers in Settings…');
});

test('every kind of control writes its value, a typed one also when the screen closes', async () => {
  await row('credentials.groq').locator('input').fill('groq-key-1234');
  await row('credentials.groq').locator('input').press('Enter');
  await row('credentials.groq').getByText('PRESENT (env-file)').waitFor();
  await press('All Settings');
  await row('agent.auto_start_on_spawn').getByText('Has no effect yet').waitFor();
  // Kept for the expectation below, which needs the old scrollback and the old list of status bar
  // items.
  const before = stored();
  await row('terminal.cursor_blink').getByRole('switch').click();
  await row('terminal.cursor_style').locator('select').selectOption('bar');
  await row('terminal.line_height').locator('input').focus();
  // The second key does not wait until the first has been dealt with. Both steps have to count, or
  // the line height does not reach 1.28.
  await Promise.all(['ArrowDown', 'ArrowDown'].map((key) => page.keyboard.press(key)));
  await row('models.low.provider').locator('select').selectOption('xai');
  await row('models.high.model').locator('select').selectOption('gpt-4o');
  // Both clicks happen within one task of the page, with no pause between them. The second must
  // not bring back what the first removed: of items a, b, c, d just c and d may remain.
  await row('workbench.status_bar_items')
    .locator('li button')
    .evaluateAll((buttons) => {
      for (const button of buttons.slice(0, 2))
        button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    });
  await row('terminal.font_family').locator('input').fill('monospace');
  // Typed but not confirmed: the field keeps the keyboard, and the file is expected to hold the
  // old scrollback until the screen closes.
  await row('terminal.scrollback').locator('input').fill('');
  await page.keyboard.type('50000');
  await settings().toMatchObject({
    terminal: {
      cursor_blink: false,
      cursor_style: 'bar',
      line_height: 1.28,
      font_family: 'monospace',
      scrollback: before.terminal.scrollback,
    },
    models: { low: { provider: 'xai' }, high: { model: 'gpt-4o' } },
    workbench: { status_bar_items: before.workbench.status_bar_items.slice(2) },
  });
  // A dispatched click does not move the focus as a pointer would, so the field gets no blur
  // beforehand and closing has to write the value by itself.
  await page.getByRole('button', { name: 'Close', exact: true }).dispatchEvent('click');
  await settings().toMatchObject({ terminal: { scrollback: 50000 } });
});

test('a recorded chord runs its command, and nothing runs while it is recorded', async () => {
  await page.keyboard.press('Control+,');
  await press(/keybindings\.\*/);
  await byId('keymap-edit-workbench.action.terminal.new').click();
  // These keys may have commands of their own, but during the recording they must end up in the
  // box.
  for (const key of ['Control+n', 'Control+w', 'F12']) await page.keyboard.press(key);
  await byId('keymap-capture-box').getByText('F12').waitFor();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Control+b');
  await byId('keymap-recorder-conflict').waitFor();
  await byId('keymap-save-btn').click();
  await expect.poll(() => page.locator('.keymap-conflict').count(), PATIENCE).toBe(2);

  await byId('keymap-edit-workbench.action.terminal.new').click();
  for (const key of ['Control+e', 'Control+l']) await page.keyboard.press(key);
  // The one dialog is the recorder. The chord being recorded opens a dialog once it is saved, so a
  // second one here would mean that it ran too early.
  expect(await page.getByRole('dialog').count()).toBe(1);
  await byId('keymap-save-btn').click();
  await byId('keymap-capture-box').waitFor({ state: 'detached' });
  // The whole object is compared: the new chord has replaced the conflicting one that was saved
  // before.
  expect(stored().keybindings).toEqual({ 'workbench.action.terminal.new': 'ctrl+e ctrl+l' });
  for (const key of ['Control+e', 'Control+l']) await page.keyboard.press(key);
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
});

test('Escape closes the settings, but not from a text that is written beside them', async () => {
  await byId('statusbar-guides-btn').click();
  await byId('guide-chat-input').press('Escape');
  await byId('statusbar-guides-btn').click();
  await byId('guide-chat-input').waitFor({ state: 'detached' });
  // Takes the keyboard out of the chat, so that the next Escape is meant for the settings.
  await page.locator('.settings-bar h1').click();
  expect(await page.locator('.settings').count()).toBe(1);
  await page.keyboard.press('Escape');
  await page.locator('.settings').waitFor({ state: 'detached' });
  // A tab that had the keyboard is hidden with its dock.
  await page.locator('.status-bar').getByRole('button', { name: 'deploy' }).click();
  // This tab vanishes when the settings open, and the focus with it, so the settings have to take
  // the keyboard themselves.
  await page.getByRole('tab', { name: 'deploy' }).focus();
  await page.keyboard.press('Control+,');
  await page.locator('.settings:focus').waitFor();
});

test('unsaved text outlasts a look elsewhere and a reset, and the reset keeps the old file', async () => {
  await page.evaluate(`codingArea.updateSettingPath(['workbench', 'json_editor'], 'internal')`);
  // The setting was changed past the screen; after this event the open row is expected to show it.
  await page.evaluate(`dispatchEvent(new Event('focus'))`);
  await page.getByPlaceholder('Search settings').fill('json_editor');
  await expect
    .poll(() => row('workbench.json_editor').locator('select').inputValue(), PATIENCE)
    .toBe('internal');
  await press('Edit in settings.json');
  const text = page.locator('.settings-raw textarea');
  // The trailing commas and the comment are not strict JSON, yet this text has to be accepted when
  // it is saved further down.
  await text.fill('{ "terminal": { "font_size": 15, }, } // mine');
  // The same key closes the settings and opens them again, with the text still unsaved.
  await page.keyboard.press('Control+,');
  await text.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+,');
  await press('Edit in settings.json');
  await press('Reset Defaults');
  await page.getByText('has changed since you began editing').waitFor();
  const kept =
    readdirSync(application.userData).find((name) => name.startsWith('settings.json.reset-')) ?? '';
  await page.getByText(kept).waitFor();
  // The 50000 comes from the test of the controls, so the kept file is the one from before the
  // reset.
  expect(stored(kept).terminal.scrollback).toBe(50000);
  // The mask removes the file type from the mode; what remains must allow reading and writing to
  // the owner alone.
  expect(statSync(join(application.userData, kept)).mode & 0o777).toBe(0o600);

  await text.press('Control+s');
  // The typed text had a space behind 15, and not a line break, so this match shows that the saved
  // text came back newly laid out.
  await expect.poll(() => text.inputValue(), PATIENCE).toContain('"font_size": 15,\n');
  await text.fill('{ "terminal": ');
  await text.press('Control+s');
  await page.locator('.settings-banner').waitFor();
  // Built from the stored file, which also proves that the broken text was not written: stored
  // would throw on it.
  const edited = `${JSON.stringify({ ...stored(), terminal: { font_size: 17 } }, null, 2)}\n`;
  writeFileSync(join(application.userData, 'settings.json'), edited);
  await press('Discard my edits and reload');
  await expect.poll(() => text.inputValue(), PATIENCE).toContain('"font_size": 17');
  expect(await page.locator('.settings-banner').count()).toBe(0);
});

test('what another program has written meanwhile is replaced only by the second save', async () => {
  const text = page.locator('.settings-raw textarea');
  await text.press('Control+s');
  const banner = page.locator('.settings-banner');
  await banner.waitFor();
  await text.fill('{ "terminal": { "font_size": 18 } }');
  writeFileSync(join(application.userData, 'settings.json'), '{ "terminal": { "font_size": 19 } }');
  await text.press('Control+s');
  await page.getByText('has changed since you began editing').waitFor();
  // The refused save has left the 19 of the other program in place, and the banner of the earlier
  // save has gone. Saving once more, with the notice shown, overwrites it.
  expect([stored().terminal.font_size, await banner.count()]).toEqual([19, 0]);
  await text.press('Control+s');
  await settings().toMatchObject({ terminal: { font_size: 18 } });
});
