/*
 * Checks which conversation a terminal goes on with, using real files in a temporary folder that
 * is made anew for each test. That folder holds the records of OwnConversations and is also set as
 * CLAUDE_CONFIG_DIR. The tests create conversation files with store, report them through tell and
 * read the choice back from resumeArgs. Birth times of files decide part of the choice, so short
 * sleeps keep those steps apart.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import type { AgentHookEventName } from '../monitor/signals/hookEvent';
import { RESTARTED } from '../monitor/statusMachine';
import { claudeConversations } from '../replies/claudeConversations';
import { LiveSessions, type PtySession } from '../session/ptySession';
import { ScriptedAgent } from '../testing/scriptedAgent';
import { OwnConversations } from './ownConversations';

const CWD = '/work';
/** Files are dated by a coarser clock than the programs'. */
const CLOCK_STEP_MS = 20;
let folder: string;
let conversations: OwnConversations;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'conversations-'));
  vi.stubEnv('CLAUDE_CONFIG_DIR', folder);
  conversations = new OwnConversations(folder);
});
afterEach(async () => {
  // A write that is still under way has to end before its folder is removed.
  await conversations.written();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

const terminal = (id: string, agentType: AgentType): PtySession =>
  new ScriptedAgent(new LiveSessions(), id, agentType).session;

function tell(session: PtySession, event: AgentHookEventName, conversationFile: string): void {
  const { id, agentType } = session;
  conversations.note(session, { sessionId: id, agentType, event, conversationFile, at: 0 });
}

function store(name: string): string {
  const file = join(claudeConversations(CWD), name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, '');
  return file;
}

test('each terminal goes on with its own conversation, also after a new start', async () => {
  const [a, b, pi] = [terminal('a', 'claude'), terminal('b', 'claude'), terminal('p', 'pi')];
  tell(a, 'UserPromptSubmit', store('first.jsonl'));
  tell(b, 'Stop', store('second.jsonl'));
  const piFile = store('third.jsonl');
  tell(pi, 'Stop', piFile);
  // An agent that was only started has said nothing yet.
  for (const event of ['SessionStart', 'SessionEnd'] as const)
    tell(a, event, join(claudeConversations(CWD), 'new.jsonl'));
  await conversations.written();

  // A second instance on the same folder knows only what the first has written, hence the wait
  // before it.
  conversations = new OwnConversations(folder);
  expect(conversations.resumeArgs('a', 'claude', CWD)).toEqual(['--resume', 'first']);
  expect(conversations.resumeArgs('b', 'claude', CWD)).toEqual(['--resume', 'second']);
  expect(conversations.resumeArgs('p', 'pi', CWD)).toEqual(['--session', piFile]);
  expect(conversations.resumeArgs('p', 'claude', CWD)).toBeUndefined();
  expect(conversations.resumeArgs('a', 'claude', '/other')).toBeUndefined();
  // The record stays, but resumeArgs offers no file that is gone.
  rmSync(piFile);
  expect(conversations.resumeArgs('p', 'pi', CWD)).toBeUndefined();
});

test("an agent that was started by hand goes on with a new conversation that can be no other terminal's", async () => {
  const [a, b] = [terminal('a', 'pi'), terminal('b', 'pi')];
  const resumed = () => conversations.resumeArgs('a', 'pi', CWD)?.[1];
  const [first, second] = [store('first.jsonl'), store('second.jsonl')];
  tell(a, 'Stop', first);
  tell(b, 'Stop', second);
  // Puts the restart after the birth of both files, so that neither counts as begun since.
  await sleep(CLOCK_STEP_MS);
  await conversations.follow(a, RESTARTED);
  await sleep(CLOCK_STEP_MS);
  tell(b, 'Stop', store('third.jsonl'));
  // The third file is newer than the restart but recorded for b. The newest free one is the
  // second, which is older, so the first stays.
  expect(resumed()).toBe(first);
  const fourth = store('fourth.jsonl');
  await sleep(CLOCK_STEP_MS);
  // Claude Code keeps more than conversations there.
  mkdirSync(join(dirname(fourth), 'memory'));
  expect(resumed()).toBe(fourth);
  await conversations.follow(b, RESTARTED);
  // Now b may have an unknown conversation too, and the fourth could be its own, so a falls back
  // to its recorded one.
  expect(resumed()).toBe(first);
});
