/*
 * Fills `autopilot-goals.json` in the given folder with finished runs for measuring under a large
 * history. By default that is 40 runs of 250 commands with 1,900 characters of filler each, about
 * 19 MB in all.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Ended runs, in which every text is as long as it may be. */
export function storeRuns(userData, { runs: count = 40, commands = 250 } = {}) {
  const at = new Date().toISOString();
  // `padEnd` repeats the sentence and cuts it off at exactly `length` characters.
  const words = (length) => ''.padEnd(length, 'Keep the queue on disk and run the tests again. ');
  const command = (_, index) => ({
    ...{
      id: `command-${index}`,
      at,
      offsetMs: index,
      kind: 'follow_up',
      sessionId: 'a',
      sessionTitle: 'Claude',
    },
    ...{ agentType: 'claude', questionFromAgent: words(600), promptSent: words(1000) },
    ...{ reason: words(300), reviewer: 'rule' },
  });
  // Tags count down while ids count up: `run-0` is G40 and `run-39` is G1.
  const runs = Array.from({ length: count }, (_, index) => ({
    ...{
      id: `run-${index}`,
      tag: `G${count - index}`,
      projectId: 'project',
      projectName: 'project',
      goal: 'Ship',
    },
    ...{ mode: 'simple', colorKey: 'teal', level: 2, status: 'completed', startedAt: at },
    ...{ totalDurationMs: 3_600_000, reviewerCalls: 250, reviewerLatencyMs: 500_000 },
    participants: [],
    commands: Array.from({ length: commands }, command),
  }));
  writeFileSync(join(userData, 'autopilot-goals.json'), JSON.stringify({ version: 1, runs }));
}
