/*
 * Sends malformed or untimely requests to the result and dashboard handlers and checks that each
 * gets its own failure answer. Workbench and terminals are built anew for each test. The copy test
 * follows a text up to the clipboard of the fake desktop.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TestWorkbench } from '../../app/workbench.fixture';
import type { FakeWindow } from '../../desktop/fake';
import { TestTerminals } from '../../terminals/testing/testTerminals';
import { dashboardRequests } from './dashboard';
import { resultRequests } from './results';

let workbench: TestWorkbench;
let terminals: TestTerminals;
let page: FakeWindow;

beforeEach(async () => {
  workbench = new TestWorkbench();
  terminals = new TestTerminals();
  // The terminals are set after the spread, so the handlers use this manager even if the workbench
  // brings its own.
  const services = { ...workbench, terminals: terminals.manager };
  // Both groups of handlers are merged into one object, where a name used in both would keep only
  // the dashboard's version.
  workbench.requests.add({ ...resultRequests(services), ...dashboardRequests(services) });
  page = await workbench.open('kest-arm');
});
afterEach(async () => {
  // The terminals are closed before the workbench they were used with is disposed.
  await terminals.close();
  await workbench.dispose();
});

/**
 * The answer to a permission reply that cannot be matched to an open question.
 */
const stale = { ok: false, stale: true };
const fails = (error: string) => ({ ok: false, error });

it('answers what makes no sense as a failure', async () => {
  // Each row holds a request name, its arguments and the exact answer. Some pairs differ in one
  // argument: 'all' is an invalid kind of result, while 'reply' is valid but finds no finished
  // reply. An empty argument list shows that a handler copes with no input at all.
  const requests: [string, unknown[], unknown][] = [
    ['getAgentResult', ['a', 'all'], fails('Invalid result request.')],
    [
      'getAgentResult',
      ['a', 'reply'],
      fails('No finished reply is available yet. Let the agent finish a turn first.'),
    ],
    ['getHandoverRecipients', [], []],
    ['handoverAgentResult', [], { ...fails('Invalid request ID.'), outcome: 'rejected' }],
    ['selectAgentReply', ['a', 'best'], fails('Invalid selection request.')],
    ['selectAgentReply', ['a', 'low'], fails('The terminal is no longer available.')],
    ['summarizeAgentActivity', [7, 'low'], fails('Invalid summary request.')],
    ['summarizeAgentActivity', ['a', 'low'], fails('Capture the terminal output first.')],
    ['copyAgentResult', ['x'.repeat(24_001)], fails('The text is empty or too long.')],
    ['getAgentDashboard', [], []],
    ['summarizeDashboardAgent', [{ sessionId: 'a', scope: 'all' }], {}],
    ['sendDashboardReply', [], { ok: false, outcome: 'rejected' }],
    ['respondDashboardPermission', [], stale],
    ['openDashboardArtifact', ['a', 'b', 'file', 'c'], { ok: false }],
    ['getHandoffReports', [[undefined, { sessionId: 'a' }]], []],
    ['openDashboardProjectLink', ['https://example.com/a/b/pulls'], { ok: false }],
    ['suggestProjectMilestone', ['The shop'], null],
  ];
  for (const [name, args, answer] of requests) {
    // The name is compared along with the answer, so a failure shows which row it came from.
    expect([name, await page.request(name, ...args)]).toEqual([name, answer]);
  }
});

it('copies a reply without what only a terminal understands', async () => {
  expect(await page.request('copyAgentResult', '\x1b]0;x\x07● Done\u00a0now')).toEqual({ ok: true });
  // The escape and bell characters are gone and the no-break space has become a plain one. The
  // printable rest of the sequence, ]0;x, stays in the text, as does the bullet.
  expect(workbench.desktop.clipboard).toBe(']0;x● Done now');
});
