/*
 * Tests the window and audit requests together, sent from a "kest-arm" window of a test workbench
 * with a real menu and audit log. It covers opening the other persona's window with work queued
 * for it, switching language, refusing bad input, and the persona under which operations are
 * logged. The desktop is a fake, so its windows, menu and opened addresses can be inspected.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { DEFAULT_APP_ABOUT_INFO } from '../../../shared/appInfo';
import { MENU_READY } from '../../../shared/contract/members';
import { languages } from '../../../shared/language';
import { english, traditionalChinese } from '../../../shared/language/catalogues';
import { AppMenu } from '../../app/menu/appMenu';
import { TestWorkbench } from '../../app/workbench.fixture';
import type { FakeWindow } from '../../desktop/fake';
import { OperationAuditLog } from '../../guide/auditLog';
import { auditMessages, auditRequests } from '../guide/audit';
import { windowMessages, windowRequests } from './windows';

let workbench: TestWorkbench;
let audit: OperationAuditLog;
let arm: FakeWindow;

beforeEach(async () => {
  workbench = new TestWorkbench();
  audit = new OperationAuditLog();
  const { desktop, windows } = workbench;
  const menu = new AppMenu(desktop, windows);
  // Builds the menu up front; the language test reads its labels before anything is switched.
  menu.setupApplicationMenu({});
  workbench.requests.add(
    {
      ...windowRequests({
        windows,
        menu,
        desktop,
        backend: { ensureSetupBackendRunning: async () => 'http://127.0.0.1:8776' },
        defaultCwd: '/home/user',
        aboutInfo: () => DEFAULT_APP_ABOUT_INFO,
      }),
      ...auditRequests(audit),
    },
    { ...windowMessages({ windows }), ...auditMessages(audit) },
  );
  arm = await workbench.open('kest-arm');
});
afterEach(async () => {
  // The language belongs to a shared module and not to the workbench, so a fresh workbench would
  // not reset it. Without this, the language test would affect those that run after it.
  languages.useParentPack(english);
  await workbench.dispose();
});

it('opens the other persona’s window on a project, with something to do there', async () => {
  // "Host" is not the name used in the answer: it is normalized to "kest-desktop".
  const asked = { persona: 'Host', projectId: 'p1', menuAction: 'settings' };
  expect(await arm.request('openPersonaWindow', asked)).toEqual({
    ok: true,
    persona: 'kest-desktop',
  });
  const desktop = workbench.desktop.focused();
  // The new window reports that it can take menu actions; the project and then the action are
  // expected in what it was sent.
  desktop?.tell(MENU_READY);
  expect(desktop?.sent.map(({ args }) => args[0])).toEqual(['p1', 'settings']);
  arm.tell('notifyProjectsChanged');
  // The notice goes to the other window, while the one that sent it receives nothing.
  expect([arm.sent, desktop?.sent.at(-1)]).toEqual([[], { name: 'onProjectsChanged', args: [] }]);
});

it('takes the menu and every title over into a window’s language, if it is one', async () => {
  const labels = () => workbench.desktop.menu.map(({ label }) => label);
  // A pack with the right language but the wrong messages is refused, and the menu has to stay in
  // English afterwards.
  expect(
    await arm.request('setAppMenuLanguage', { ...traditionalChinese, messages: { nonsense: 'x' } }),
  ).toBe(false);
  expect(labels()).toContain('File');
  expect(await arm.request('setAppMenuLanguage', traditionalChinese)).toBe(true);
  // One switch changes both the application menu and the title of a window that is already open.
  expect([labels().includes('檔案'), arm.title]).toEqual([true, expect.stringContaining('嵌入式')]);
});

it('refuses what does not make sense', async () => {
  // Spaces alone are trimmed away and count as no session id.
  expect(await arm.request('focusSessionWindow', '  ')).toBe(false);
  expect(await arm.request('openExternalUrl', 'file:///etc/passwd')).toEqual({
    ok: false,
    error: 'Unsupported URL scheme.',
  });
  expect(await arm.request('selectDirectory')).toBeNull();
  // Shows that the refused address never got as far as the desktop.
  expect(workbench.desktop.opened).toEqual([]);
});

it('records what a window did under the window’s own persona', async () => {
  // Claims another persona on purpose; the entry must carry the sender's own, "kest-arm".
  arm.tell('recordOperationAudit', { action: 'dialog.open', category: 'ui', persona: 'kest-desktop' });
  // A message without content is ignored, which is why the total stays at 1.
  arm.tell('recordOperationAudit', null);
  expect(await arm.request('getOperationAuditLog')).toMatchObject({
    entries: [{ action: 'dialog.open', persona: 'kest-arm' }],
    totalBuffered: 1,
  });
});
