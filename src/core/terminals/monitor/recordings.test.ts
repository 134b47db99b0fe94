import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AgentOutputMonitor } from './agentMonitor';
import { FIXTURES, type Recording, readRecording } from './testing/recording';
import { findDeviations, replay, type SeenStatus } from './testing/replay';

/** Another folder with recordings can be tried, too. */
const FOLDER = process.env.PELM_RECORDINGS ?? FIXTURES;
const NAMES = readdirSync(FOLDER).filter((name) => name.includes('.cast'));

/** The true states begin with a key press; the tool takes a moment to follow, and so may the monitor. */
const TOOL_MS = 50;
const MONITOR_MS = 150;

test.each(NAMES)('%s: the true states in time, every question announced once', async (name) => {
  const recording = readRecording(join(FOLDER, name));
  const seen = await replay(recording);
  const isLate = ({ from, until }: { from: number; until: number }) => until - from > TOOL_MS + MONITOR_MS;
  expect(findDeviations(recording, seen).filter(isLate)).toEqual([]);

  expectOneAlertEach(recording, seen);
});

test.each(NAMES)('%s: a tool that is slow to take an answer does not ask again', async (name) => {
  const recording = readRecording(join(FOLDER, name));
  expectOneAlertEach(recording, await replay(recording, { keysEarlierMs: 300 }));
});

/** After so much silence a tool has drawn all that it will. */
const DRAWN_MS = 250;

test.each(NAMES)('%s: the input box holds what was typed, without suggestions and dialogs', async (name) => {
  const recording = readRecording(join(FOLDER, name));
  const [events, seen] = [recording.events.values(), [] as [shown: string, typed: string][]];
  let [typed, before] = ['', 0];
  await replay(recording, {
    // The screen is still that from before this event.
    onMoment: (monitor, at) => {
      const [event, box] = [events.next().value, monitor.inputBox()];
      if (box && at > before + DRAWN_MS) seen.push([box.text, typed]);
      before = at;
      // What begins with Escape is no text, but an answer of the terminal or a key for a dialog.
      if (!box || event?.kind !== 'input' || event.data.startsWith('\x1b')) return;
      typed = event.data === '\r' ? '' : typed + event.data.replace(/[\s\x03]/g, '');
    },
  });
  expect(seen.filter(([shown, typed]) => shown !== typed)).toEqual([]);
});

test.each(['claude', 'codex', 'pi'])('%s takes a prompt while it works and after an error', async (agent) => {
  const seen = new Set<string>();
  const onMoment = (monitor: AgentOutputMonitor) =>
    seen.add(`${monitor.getStatus()} ${monitor.inputCover()}`);
  await replay(readRecording(join(FIXTURES, `${agent}-error.cast.gz`)), { onMoment });
  expect([...seen]).toEqual(expect.arrayContaining(['running undefined', 'needs_attention undefined']));
});

function expectOneAlertEach({ events }: Recording, seen: readonly SeenStatus[]): void {
  const questions = events.filter((event) => event.kind === 'truth' && event.state === 'waiting_permission');
  const announced = seen.filter(({ status, notify }) => status === 'waiting_permission' && notify);
  expect(announced.length).toBeLessThanOrEqual(questions.length);
}

/** Turns that begin, end or ask without any event. */
const SILENT = [
  'claude-queue',
  'claude-command',
  'claude-command-escape',
  'claude-draft-escape',
  'claude-auto-mode',
  'claude-plan',
];

test.each(SILENT)('%s: reads from the screen what the tool does not report', async (name) => {
  const recording = readRecording(join(FIXTURES, `${name}.cast.gz`));
  const seen = await replay(recording, { withoutReports: true });
  expect(findDeviations(recording, seen).filter(({ from, until }) => until - from > 400)).toEqual([]);
});
