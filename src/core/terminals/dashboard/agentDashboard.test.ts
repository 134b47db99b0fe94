import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { installAgentTools } from '../../../../test/standins/agentTools';
import type { AgentDashboardRow, DashboardSummaryRequest } from '../../../shared/terminals/dashboard';
import type { AgentType } from '../../../shared/terminals/records';
import { ScriptedAutopilot, scriptedModels, withoutChat } from '../testing/scriptedAutopilot';
import { eventually, TestTerminals } from '../testing/testTerminals';

let terminals: TestTerminals;
/**
 * What the model will answer. It is read at the time of the call, so a test sets it before it
 * asks; only one test may do so, as the tests overlap.
 */
let summary: string;

beforeAll(async () => {
  const autopilot = new ScriptedAutopilot();
  const answer = { ok: true, provider: 'maker', model: 'small', latencyMs: 1 };
  terminals = new TestTerminals({
    models: {
      ...scriptedModels,
      getActiveProfile: () => ({ provider: 'maker', model: 'small', thinkingLevel: 'off' }),
      completeText: async () => ({ ...answer, text: summary }),
    },
    createAutopilot: () => withoutChat(() => autopilot),
  });
  // The tools have to be in place before any terminal looks for them.
  installAgentTools(join(terminals.userData, 'tools', 'bin'));
  await terminals.open('kest-arm');
  await terminals.manager.ensureHookBridgeReady();
});
afterAll(() => terminals.close());

/**
 * The id is also how `rowOf` finds the session, so it must be unique among all tests here.
 */
function start(id: string, agentType: AgentType, initialPrompt: string): void {
  terminals.create(id, { agentType, autoStartAgent: true, initialPrompt });
}

/** Waits until the terminal's row is so. */
async function rowOf(id: string, isSo: (row: AgentDashboardRow) => boolean): Promise<AgentDashboardRow> {
  // `found` keeps the first row that fits, even if the row changes afterwards; `row` is the latest
  // one seen and serves the failure message.
  let found: AgentDashboardRow | undefined;
  let row: AgentDashboardRow | undefined;
  const look = async () => {
    const rows = await terminals.manager.dashboard.getAgentDashboard('kest-arm');
    row = rows.find(({ sessionId }) => sessionId === id);
    if (row && isSo(row)) found = row;
  };
  await eventually(
    () => {
      // The condition is synchronous but the dashboard is not. Each poll starts a look and reads
      // what earlier looks have found.
      void look();
      return found !== undefined;
    },
    () => `${isSo} of ${JSON.stringify(row)}`,
  );
  if (!found) throw new Error('No row');
  return found;
}

/**
 * The flag says whether the tool tells its reply itself. Where it does not, the result is expected
 * to be partial.
 */
const TOOLS = [
  ['claude', true],
  ['codex', true],
  ['pi', true],
  ['agy', false],
] as const;

test.concurrent.each(TOOLS)(
  '%s: a long reply, a message to it and what it answers',
  async (agentType, tellsReplies) => {
    start(agentType, agentType, 'report the faults');
    // On a busy machine the screen may be read before the tool has told its reply.
    const first = await rowOf(
      agentType,
      ({ result, replyTarget }) => result?.partial === !tellsReplies && replyTarget !== undefined,
    );
    expect(first).toMatchObject({ status: 'completed', task: { preview: 'report the faults' } });
    // The beginning of the reply is there only if the tool told it; the last finding is there in
    // both cases.
    expect(first.result?.fullText?.startsWith('Finding 1.\n')).toBe(tellsReplies);
    expect(first.result?.fullText).toMatch(/Finding 60\.$/);

    const { dashboard } = terminals.manager;
    const { replyTarget: target, generation } = first;
    if (!target) throw new Error('No target');
    // The target comes from the row, which ties the message to the turn that was seen. The request
    // id is used again below to ask for the report.
    const request = { ...target, requestId: agentType, text: 'and then?' };
    expect(await dashboard.sendDashboardReply(request, 'kest-arm')).toEqual({
      ok: true,
      outcome: 'submitted',
    });
    // Waits for the second turn, since the row still shows the first one right after the message
    // was submitted.
    const next = await rowOf(agentType, ({ question }) => question === 'Answer to and then?');
    expect(next).toMatchObject({
      task: { preview: 'and then?' },
      result: { excerpt: 'Answer to and then?' },
    });
    const reference = { sessionId: agentType, generation, requestId: agentType };
    expect(dashboard.getHandoffReports([reference], 'kest-arm')).toMatchObject([
      { text: 'Answer to and then?' },
    ]);
    // The same reference answers nothing for another persona.
    expect(dashboard.getHandoffReports([reference], 'kest-desktop')).toEqual([]);
    // The target belongs to the first turn, which is over. The new request id keeps a repeated id
    // from being the cause of the refusal.
    const outdated = await dashboard.sendDashboardReply(
      { ...request, requestId: `${agentType} again` },
      'kest-arm',
    );
    expect(outdated).toMatchObject({ ok: false, outcome: 'rejected' });
  },
);

test.concurrent('a permission is given to the prompt that was seen, once, by the persona that sees it', async () => {
  const { dashboard } = terminals.manager;
  start('asks', 'claude', 'run the tests');
  const row = await rowOf('asks', ({ permissionTarget }) => !!permissionTarget);
  expect(row).toMatchObject({ status: 'waiting_permission', question: 'Do you want to proceed?' });
  expect(row.promptExcerpt).toMatch(
    /run the tests\n Do you want to proceed\?\n > 1\. Yes\n {3}2\. No \(esc\)$/,
  );
  if (!row.permissionTarget) throw new Error('No target');
  const request = { ...row.permissionTarget, decision: 'approve' } as const;
  const stale = { ok: false, stale: true };
  // The refusals come before the valid answer, while the prompt still stands. Afterwards they
  // would be stale for that reason alone and prove nothing.
  expect(dashboard.respondDashboardPermission(request, 'kest-desktop')).toEqual(stale);
  // One field is changed at a time, so each of the three must be enough to make the request stale.
  for (const change of [{ question: 'Sure?' }, { screenSignature: '' }, { generation: '' }]) {
    expect(dashboard.respondDashboardPermission({ ...request, ...change }, 'kest-arm')).toEqual(stale);
  }
  expect(dashboard.respondDashboardPermission(request, 'kest-arm')).toEqual({ ok: true });
  // The identical request fails now because its prompt has already been answered.
  expect(dashboard.respondDashboardPermission(request, 'kest-arm')).toEqual(stale);
  // Shows that the approval reached the tool: its turn went on to a reply.
  await rowOf('asks', ({ result }) => result?.excerpt === 'Answer to run');
});

test.concurrent('the model tells of the reply and of the task that are on the dashboard, and no others', async () => {
  const { dashboard } = terminals.manager;
  // The file has to exist before the prompt names it, as the dashboard lists it among the reply's
  // artifacts. The `:3` in the prompt is not part of the artifact's value.
  mkdirSync(join(terminals.home, 'docs'));
  writeFileSync(join(terminals.home, 'docs', 'notes.md'), '');
  start('reads', 'pi', 'look at `docs/notes.md:3`');
  // A reply that comes while another's files are looked for gets its own with the next look.
  const isWhole = ({ result, task }: AgentDashboardRow) => !!result?.artifacts?.length && !!task;
  // Artifacts and task may arrive with different looks, so the row counts only when it has both.
  const { generation, result, task } = await rowOf('reads', isWhole);
  expect(result?.artifacts).toMatchObject([{ value: 'docs/notes.md' }]);
  const locate = (snapshotId: string, value: string) =>
    dashboard.dashboardArtifactLocation('reads', snapshotId, { kind: 'file', value }, 'kest-arm');
  expect(await locate(result?.id ?? '', 'docs/notes.md')).toMatch(/docs\/notes\.md$/);
  // A file is located only for the current snapshot; an older id gets no path, even for a listed
  // file.
  expect(await locate('older', 'docs/notes.md')).toBeUndefined();
  expect(await locate(result?.id ?? '', 'docs/other.md')).toBeUndefined();

  // The fields of `request` are spread last and replace the usual ones, so each call below names
  // only what differs.
  const ask = (request: Partial<DashboardSummaryRequest>) => {
    const usual = { sessionId: 'reads', generation, locale: 'en', modelKey: 'maker/small' };
    return dashboard.summarizeDashboard({ scope: 'reply', ...usual, ...request }, 'kest-arm');
  };
  const about = { task: 'Read', progress: 'Read the notes.', needsUser: 'none', unverified: 'none' };
  summary = JSON.stringify(about);
  expect(await ask({ snapshotId: result?.id })).toMatchObject({ summary: { ...about, stale: false } });
  // The same model answer serves both scopes; for a task only its `task` field comes back, as the
  // recap.
  expect(await ask({ scope: 'task', revision: task?.revision })).toEqual({ taskRecap: 'Read' });
  // An outdated task revision gives an empty answer, while an outdated reply snapshot below gives
  // an error.
  expect(await ask({ scope: 'task', revision: 'older' })).toEqual({});
  expect(await ask({ snapshotId: 'older' })).toEqual({ error: 'The terminal output changed.' });
  expect(await ask({ modelKey: 'maker/large' })).toEqual({ error: 'The application model changed.' });
  expect(await ask({ generation: 'older' })).toEqual({ error: 'The terminal changed.' });
  // This is no JSON, so no summary can be read from it. The other locale asks for one that the
  // earlier English answer could not supply.
  summary = 'no';
  const error = 'Summary is unavailable. Check the application model settings.';
  expect(await ask({ snapshotId: result?.id, locale: 'de' })).toEqual({ error });
});
