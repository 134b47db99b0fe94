import { writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestWorkbench } from '../../app/workbench.fixture';
import type { FakeWindow } from '../../desktop/fake';
import { OperationAuditLog } from '../../guide/auditLog';
import { settingsRequests } from './settings';

let workbench: TestWorkbench;
let audit: OperationAuditLog;
let notifications: boolean[];
let arm: FakeWindow;
let other: FakeWindow;

beforeEach(async () => {
  workbench = new TestWorkbench();
  audit = new OperationAuditLog();
  notifications = [];
  const terminals = {
    // Collects each value that is applied, so a test sees both how often and with what the
    // terminals were set.
    setDesktopNotifyEnabled: (on: boolean) => void notifications.push(on),
    notifyAutopilotConfigChanged: () => {},
  };
  const menu = { syncKeybindingMenu: () => {} };
  workbench.requests.add(settingsRequests({ ...workbench, menu, terminals, audit }));
  arm = await workbench.open('kest-arm');
  other = await workbench.open('kest-desktop');
});
afterEach(() => workbench.dispose());

it('lets a change take effect and tells the other window of it', async () => {
  const answer = await arm.request('updateSettingPath', {
    path: ['notifications', 'desktop_enabled'],
    value: false,
  });
  expect(answer).toMatchObject({
    ok: true,
    snapshot: { settings: { notifications: { desktop_enabled: false } } },
  });
  // The asking window gets no event, the other exactly one.
  expect([arm.sent.length, other.sent.map(({ name }) => name)]).toEqual([0, ['onSettingsUpdated']]);
  // A single entry shows that the change was applied once.
  expect(notifications).toEqual([false]);
  expect(audit.query().entries).toMatchObject([
    { action: 'settings.update', targetId: 'notifications.desktop_enabled', status: 'ok' },
  ]);
});

it('brings the settings that still hold with a refusal', async () => {
  // One request is refused for its path and the other for its text, yet both answers carry a
  // snapshot next to the error.
  for (const [name, sent, error] of [
    ['updateSettingPath', { path: [], value: 1 }, 'Key path must be non-empty.'],
    ['saveRawSettings', { rawText: '{ /* ' }, 'Unterminated JSON comment.'],
  ]) {
    expect(await arm.request(String(name), sent)).toMatchObject({
      ok: false,
      error,
      snapshot: { path: workbench.store.getSettingsPath() },
    });
  }
  // Neither refusal may reach the other window or the audit log.
  expect([other.sent, audit.size()]).toEqual([[], 0]);
});

it('switches the Autopilot on only with a model that answers', async () => {
  const level = (value: number) =>
    arm.request('updateSettingPath', { path: ['experimental', 'autopilot_level'], value });
  // The workbench has no model that answers at this point, so switching on is refused before
  // anything is written.
  expect(await level(1)).toMatchObject({
    ok: false,
    error: expect.stringContaining('working language model'),
  });
  // The stored setting is unchanged and the attempt is not audited.
  expect([workbench.store.getSettings().experimental, audit.size()]).toMatchObject([{ autopilot: false }, 0]);
  // Level 0 goes through although no model works.
  expect(await level(0)).toMatchObject({ ok: true });

  // Other settings wait behind this one.
  vi.spyOn(workbench.models, 'validateAutopilotModel').mockReturnValue(new Promise(() => {}));
  // Only setTimeout is faked, which leaves the other timer functions real while the request is
  // under way.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Not awaited yet, because it can settle only when the clock is moved on.
  const unanswered = level(1);
  // The asynchronous variant lets pending promises run, so a timeout that is set after an await is
  // still reached. 20 000 ms is the limit named in the error.
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect(await unanswered).toMatchObject({ ok: false, error: expect.stringContaining('within 20 seconds') });
});

it('passes on once what was edited outside the application', async () => {
  // Written straight to the file, past the store, as another program would do it.
  writeFileSync(workbench.store.getSettingsPath(), '{ "notifications": { "desktop_enabled": false } }');
  await arm.request('getSettings');
  await arm.request('getSettings');
  // The first read finds text that differs from what was told last and announces it; the second
  // finds the same text, so there is one event and not two.
  expect(other.sent.map(({ name }) => name)).toEqual(['onSettingsUpdated']);
});

it('opens the file with the editor of the settings, as one program', async () => {
  await arm.request('openSettingsFile');
  // Without a custom editor the file goes to the desktop to open.
  expect(workbench.desktop.opened).toEqual([workbench.store.getSettingsPath()]);
  // From here on the external editor setting decides. It is changed directly in the store, so no
  // request or event is involved.
  workbench.store.updateSettingByPath(['workbench', 'json_editor'], 'custom');
  const openWith = (editor: string) => {
    workbench.store.updateSettingByPath(['workbench', 'external_editor'], editor);
    return arm.request('openSettingsFile');
  };
  expect(await openWith('')).toMatchObject({
    ok: false,
    error: 'Choose an external editor in Settings > Workbench first.',
  });
  // A value that starts with a dash could be read as an option, and is refused.
  expect(await openWith('-x')).toMatchObject({ ok: false, error: 'Unsafe external editor command.' });
  // The whole value is taken as the name of one program, not as 'true' with an argument, so it
  // fails and the error quotes it in full.
  expect(await openWith('true --wait')).toMatchObject({
    ok: false,
    error: expect.stringContaining('true --wait'),
  });
  // The plain name does start, since true is an ordinary command on Unix systems.
  expect(await openWith('true')).toEqual({ ok: true, path: workbench.store.getSettingsPath() });
});
