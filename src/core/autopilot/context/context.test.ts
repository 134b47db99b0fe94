/*
 * Checks what the Autopilot knows of the agents in a project: the instructions given to them, the
 * reply read off a screen, the copy kept on disk, and the tools by which one agent looks at
 * another. `project` opens two agents in one run and hands out the context of 'a'; `dataFolder`
 * gives a temporary folder for the storage tests. Those tests wait for `written` after `save`,
 * because the file is not yet there when `save` returns.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { executeSharedContextTool } from '../asking/coordinationTools';
import { Bench } from '../testing/bench';
import { steeringAlone } from '../testing/steeringAlone';
import { AutopilotContextStore } from './contextStore';
import { buildTriggerContextText, formatAgentsStatusForPrompt } from './promptBlocks';
import { recordInstruction, syncSession } from './sharedContext';
import { shownTurn } from './turnResult';

async function project() {
  const bench = new Bench(steeringAlone);
  const { autopilot } = bench.controller;
  const [a, b] = [await bench.open('a'), await bench.open('b')];
  bench.controller.startRun(a, b);
  const context = syncSession(autopilot, a.adapter);
  // Puts work straight into the context of 'a', already marked as sent, so that a test can follow
  // what becomes of that mark.
  const assign = (text: string) =>
    recordInstruction(context, {
      source: 'autopilot',
      kind: 'work',
      text,
      delivery: 'sent',
      inputRevision: 0,
    });
  return { bench, autopilot, a, context, assign };
}

function dataFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'pelm-context-'));
  // The store warns about damaged and unreadable files, which some tests cause on purpose.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Runs after a failed test too, so neither the silenced console nor the folder is left over for
  // the next one.
  onTestFinished(() => {
    warn.mockRestore();
    rmSync(folder, { recursive: true });
  });
  return { folder, file: join(folder, 'autopilot-context.json') };
}

test('the user supersedes assigned work, and a new agent makes open instructions uncertain', async () => {
  const { bench, autopilot, a, context, assign } = await project();
  assign('Write tests');
  bench.controller.noteManualInstruction('a', 'Fix the build', 'handover');
  const block = buildTriggerContextText(autopilot, a.adapter, autopilot.state('a'), 'permission');
  // The `m` flag ties `^` and `$` to one line of the block, so the instruction must end its line.
  expect(block).toMatch(/^- Latest user\/handover instruction \(handover @ .*\): Fix the build$/m);
  expect(block).toContain('- Worktree coordination: You share worktree "/work/shop" with b.');
  a.relaunchAgent();
  // 'Write tests' was already settled by the user's instruction and keeps its mark. Only the open
  // 'Fix the build' becomes uncertain when the agent is relaunched.
  expect(context.instructions.map(({ delivery }) => delivery)).toEqual(['superseded', 'uncertain']);
  expect(context).toMatchObject({ needsRevalidation: true, workSummarySource: 'inferred' });
});

test('of pi, which marks no prompts, only what follows the latest is its answer', () => {
  const rule = '─'.repeat(40);
  // An older prompt with its answer, which must not be taken for the reply to the latest one.
  const earlier = ['[Extensions]', '  pi.mjs', '', ' Test it', '', ' 12 tests passed.', ''];
  // The prompt is broken over two rows here but is given below as one line, so it has to be
  // matched across the break.
  const screen = [
    ...earlier,
    ' Tell me about',
    ' the cart',
    '',
    ' It adds up prices:',
    ' ❯ 1. Yes',
    '',
    rule,
    '',
    rule,
    '~/shop',
  ];
  // The reply begins after the prompt and stops before the two rules around the input. Its rows
  // lose their indent, and the '❯' comes out as '>'.
  expect(shownTurn('pi', screen, 'Tell me about the cart')).toEqual({
    rows: expect.not.arrayContaining([' 12 tests passed.']),
    reply: 'It adds up prices:\n> 1. Yes',
  });
});

test('what is stored comes back unconfirmed, and behind the living agents', async () => {
  const { autopilot, context, assign } = await project();
  const { folder, file } = dataFolder();
  vi.useRealTimers();
  assign('Write tests');
  const store = new AutopilotContextStore(folder);
  // Of 50 contexts the last 40 are kept, old-10 to old-49, which is why the first one restored
  // below is 'old-10'.
  store.save(Array.from({ length: 50 }, (_, index) => ({ ...context, sessionId: `old-${index}` })));
  await store.written();
  // Only the owner may read and write the file.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'utf8')).toMatch(/^\{\n {2}"version": 1,\n.*\n\}\n$/s);
  // A second store, so that the contexts come from the disk and not from the memory of the first.
  const restored = new AutopilotContextStore(folder).load();
  expect(restored).toHaveLength(40);
  expect(restored[0]).toMatchObject({
    sessionId: 'old-10',
    status: 'unknown',
    needsRevalidation: true,
    instructions: [{ delivery: 'uncertain' }],
  });
  // A Map keeps the order of insertion. It is emptied and refilled so that 40 restored agents
  // stand before the living ones, and 'b' must still appear in the prompt.
  const living = [...autopilot.sharedContexts.values()];
  autopilot.sharedContexts.clear();
  for (const one of [...restored, ...living]) autopilot.sharedContexts.set(one.sessionId, one);
  expect(formatAgentsStatusForPrompt(autopilot, context.projectKey, 'a')).toContain(
    '"sessionId":"b","isSelf":false',
  );
});

/**
 * One life of the application: load, save what was loaded, wait for the disk.
 */
async function startAndEnd(folder: string) {
  const store = new AutopilotContextStore(folder);
  const loaded = store.load();
  store.save(loaded);
  await store.written();
  return loaded;
}

test('what was being done is marked as restored once, however often the application starts', async () => {
  const { folder, file } = dataFolder();
  // The mark has 31 characters, so 319 hold ten whole marks and the nine characters '[Restored'.
  // With the '…' behind it that is a summary cut in the middle of a mark, and nothing is left once
  // all marks are removed.
  const marked = '[Restored; needs revalidation] '.repeat(12).slice(0, 319);
  const sessions = ['Writes tests', `${marked}…`, ''].map((workSummary, index) => ({
    sessionId: `${index}`,
    cwd: '/w',
    workSummary,
  }));
  writeFileSync(file, JSON.stringify({ sessions }));
  const unknown = 'Restored session; current work unknown until revalidated';
  // Each round reads what the round before has saved, so a mark that piled up would show in the
  // second.
  for (const _ of [1, 2, 3])
    expect((await startAndEnd(folder)).map(({ workSummary }) => workSummary)).toEqual([
      '[Restored; needs revalidation] Writes tests',
      unknown,
      unknown,
    ]);
});

test('a damaged file is kept aside, damaged entries are dropped, an unreadable one is left alone', async () => {
  const { folder, file } = dataFolder();
  writeFileSync(file, '{"sessions": [');
  expect(await startAndEnd(folder)).toEqual([]);
  const kept = readdirSync(folder).find((name) => name.includes('.invalid-')) ?? '';
  expect(readFileSync(join(folder, kept), 'utf8')).toBe('{"sessions": [');

  // The first two are dropped, one being null and one lacking `cwd`. The third stays, but loses
  // its unusable instructions, and its `results` become an empty list.
  const sessions = [
    null,
    { sessionId: 'x' },
    { sessionId: 'y', cwd: '/w', instructions: [null, 3], results: 1 },
  ];
  writeFileSync(file, JSON.stringify({ sessions }));
  expect(await startAndEnd(folder)).toMatchObject([{ sessionId: 'y', instructions: [], results: [] }]);

  // A folder in the place of the file makes reading fail without any damaged content to keep
  // aside.
  rmSync(file);
  mkdirSync(file);
  expect(await startAndEnd(folder)).toEqual([]);
  // The copy kept aside earlier and the folder: the save after the failed load has written
  // nothing.
  expect(readdirSync(folder)).toHaveLength(2);
});

test('the tools show the agents of this project alone', async () => {
  const { bench, autopilot, a, context } = await project();
  // The shell shares the project but is no coding agent, and the stranger belongs to another
  // project. Neither may be listed.
  await bench.open('shell', { agentType: 'shell' });
  await bench.open('stranger', { cwd: '/work/other', projectId: 'other' });
  const call = (name: string, given = {}) =>
    executeSharedContextTool(autopilot, a.adapter, context.projectKey, { name, arguments: given });
  const { agents } = JSON.parse((await call('agents-status'))?.content ?? '');
  expect(agents).toMatchObject([{ sessionId: 'a' }, { sessionId: 'b' }]);
  // The argument is spelled `agentId` here and `agent_id` for `ask_agent` below; both are
  // understood.
  expect((await call('inspect_agent', { agentId: 'b' }))?.content).toContain('? for shortcuts');
  expect(await call('inspect_agent', { agent_id: 'stranger' })).toMatchObject({ isError: true });
  const revision = () => autopilot.getGoalSteeringRev(autopilot.runs.getActiveGoalForSession('a'));
  const before = revision();
  const asked = await call('ask_agent', { agent_id: 'b', question: 'Busy?' });
  // The tool reports by how much its own question has raised the steering revision, so a caller
  // can tell that rise from changes made by others.
  expect([asked?.isError, asked?.steeringRevDelta]).toEqual([false, revision() - before]);
  // An unknown name gives undefined and not an error result, so the caller can tell that the tool
  // is not one of these.
  expect(await call('type_text')).toBeUndefined();
});
