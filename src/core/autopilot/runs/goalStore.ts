import { join } from 'node:path';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFile } from '../../../node/replaceFile';
import { type GoalChatMessage, MAX_GOAL_CHAT_MESSAGES } from '../../../shared/autopilot/chat';
import { type GoalRun, MAX_GOAL_COMMANDS, MAX_GOAL_RUNS } from '../../../shared/autopilot/goalRuns';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { setAside } from '../../files/brokenFiles';
import { extendDuration } from './registry';

const FILE_NAME = 'autopilot-goals.json';

/**
 * Keeps the goal runs beyond the application's end. They may be megabytes: the file is written behind the caller's
 * back and run by run, one write at a time and then the newest state. Nothing here fails.
 */
export class AutopilotGoalStore {
  private readonly path: string;
  /** A file that could not be read is never written over. */
  private isUsable = true;
  /** Of the runs that have ended. */
  private readonly texts = new WeakMap<GoalRun, string>();
  private unwritten: GoalRun[] | undefined;
  private writing = Promise.resolve();

  constructor(dataFolder: string) {
    this.path = join(dataFolder, FILE_NAME);
  }

  /** What was running comes back as stopped. */
  load(): GoalRun[] {
    try {
      const stored = this.read().filter(isRun).slice(0, MAX_GOAL_RUNS);
      const runs = stored.map(restored);
      if (stored.some(({ status }) => status === 'running')) this.save(runs);
      return runs;
    } catch (error) {
      console.warn('[Autopilot] Could not read the goal runs; new ones stay in memory only:', error);
      this.isUsable = false;
      return [];
    }
  }

  save(runs: GoalRun[], changed: Iterable<GoalRun> = []): void {
    if (!this.isUsable) return;
    for (const run of changed) this.texts.delete(run);
    if (!this.unwritten) this.writing = this.writing.then(() => this.write());
    this.unwritten = runs.slice(0, MAX_GOAL_RUNS);
  }

  written(): Promise<void> {
    return this.writing;
  }

  private read(): unknown[] {
    const text = readIfThere(this.path);
    if (text === undefined) return [];
    try {
      const content: unknown = JSON.parse(text);
      if (!isPlainObject(content) || !Array.isArray(content.runs))
        throw new Error('It holds no list of runs');
      return content.runs;
    } catch (error) {
      console.warn(`[Autopilot] Damaged goal runs are kept as ${setAside(this.path)}:`, error);
      return [];
    }
  }

  private async write(): Promise<void> {
    const runs = this.unwritten ?? [];
    this.unwritten = undefined;
    try {
      await replaceFile(this.path, this.pieces(runs), { mode: 0o600 });
    } catch (error) {
      console.warn('[Autopilot] Could not persist goal runs:', error);
    }
  }

  private *pieces(runs: GoalRun[]): Generator<string> {
    yield '{\n  "version": 1,\n  "runs": [';
    for (const [index, run] of runs.entries()) {
      const text = this.texts.get(run) ?? `\n${JSON.stringify(run, null, 2)}`.replaceAll('\n', '\n    ');
      if (run.status !== 'running') this.texts.set(run, text);
      if (index > 0) yield ',';
      yield text;
    }
    yield runs.length > 0 ? '\n  ]\n}\n' : ']\n}\n';
  }
}

function isRun(entry: unknown): entry is GoalRun {
  return isPlainObject(entry) && typeof entry.id === 'string' && typeof entry.goal === 'string';
}

/** In the place of what a stored run lacks: its readers take these for granted. */
const MISSING = {
  run: { totalDurationMs: 0, reviewerCalls: 0, reviewerLatencyMs: 0 },
  participant: { workingMs: 0, waitingAutopilotMs: 0, waitingUserMs: 0, idleMs: 0, dispatchCount: 0 },
  command: { offsetMs: 0, questionFromAgent: '', promptSent: '' },
};

function restored(stored: GoalRun): GoalRun {
  const run: GoalRun = {
    ...MISSING.run,
    ...stored,
    participants: records(stored.participants).map((entry) => ({ ...MISSING.participant, ...entry })),
    commands: records(stored.commands)
      .slice(-MAX_GOAL_COMMANDS)
      .map((entry) => ({ ...MISSING.command, ...entry })),
    chatMessages:
      stored.chatMessages && records(stored.chatMessages).slice(-MAX_GOAL_CHAT_MESSAGES).map(withCardsClosed),
    reportGenerating: false,
  };
  if (run.status !== 'running') return run;
  run.status = 'stopped';
  run.statusReason ??= 'Application closed while Autopilot Goal was running.';
  run.endedAt ??= new Date().toISOString();
  extendDuration(run, Date.now());
  return run;
}

function withCardsClosed(message: GoalChatMessage): GoalChatMessage {
  if (!message.proposals) return message;
  const closed = { status: 'cancelled', resultNote: 'Goal closed before confirmation.' } as const;
  return {
    ...message,
    proposals: records(message.proposals).map((card) =>
      card.status === 'pending' ? { ...card, ...closed } : card,
    ),
  };
}

/** One entry that is no record would make every listing fail. */
function records<Entry>(list: Entry[]): Entry[] {
  return Array.isArray(list) ? list.filter((entry) => isPlainObject(entry)) : [];
}
