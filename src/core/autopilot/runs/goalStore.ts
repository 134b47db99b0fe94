/*
 * Loads the goal runs from one JSON file in the data folder and writes them back in the
 * background. Loading repairs the records, drops what is no run and turns running ones into
 * stopped ones. Saving only notes the newest list; a chain of promises then writes it, so that two
 * writes never overlap. The texts of ended runs are kept, which spares turning them into JSON
 * again at each write.
 */
import { join } from 'node:path';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFile } from '../../../node/replaceFile';
import { type GoalChatMessage, MAX_GOAL_CHAT_MESSAGES } from '../../../shared/autopilot/chat';
import { type GoalRun, MAX_GOAL_COMMANDS, MAX_GOAL_RUNS } from '../../../shared/autopilot/goalRuns';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { copyAside, setAside } from '../../files/brokenFiles';
import { isRecord, isText, type Members } from '../../files/memberRules';
import { withoutKeys } from '../state/givenKeys';
import { extendDuration } from '../state/registry';
import { repairRun } from './repairRun';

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
  /**
   * The newest list that no write has taken up yet. A failed write puts its list back here.
   */
  private unwritten: GoalRun[] | undefined;
  /**
   * True from the queueing of a write until it starts; saves in that time share the one write.
   */
  private isWriteDue = false;
  private writing = Promise.resolve();

  constructor(dataFolder: string) {
    this.path = join(dataFolder, FILE_NAME);
  }

  /** What was running comes back as stopped. */
  load(): GoalRun[] {
    try {
      const content = this.read();
      const records = content.filter(isRecord);
      // `map` comes first so that every record is repaired; `some` would stop at the first damaged
      // one.
      const isRepaired = records.map(repairRun).includes(true);
      const stored = records.filter(isRun);
      const isDamaged = isRepaired || stored.length < content.length;
      if (isDamaged) console.warn(`[Autopilot] Damaged goal runs are kept as ${copyAside(this.path)}`);
      const runs = stored.slice(0, MAX_GOAL_RUNS).map(restored);
      // Without this the file would go on calling a run running that has just been given back as
      // stopped.
      if (isDamaged || stored.some(({ status }) => status === 'running')) this.save(runs);
      return runs;
    } catch (error) {
      console.warn('[Autopilot] Could not read the goal runs; new ones stay in memory only:', error);
      this.isUsable = false;
      return [];
    }
  }

  save(runs: GoalRun[], changed: Iterable<GoalRun> = []): void {
    if (!this.isUsable) return;
    // A changed run that has ended would otherwise be written with its old text.
    for (const run of changed) this.texts.delete(run);
    this.unwritten = runs.slice(0, MAX_GOAL_RUNS);
    void this.written();
  }

  /** What could not be written before is tried again: the disk may have room by now. */
  written(): Promise<void> {
    if (this.unwritten && !this.isWriteDue) {
      this.isWriteDue = true;
      // `write` catches its own errors, so the chain is not broken by a failed one.
      this.writing = this.writing.then(() => this.write());
    }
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
    // Both are cleared before the await: a save that comes during the write then queues another.
    this.unwritten = undefined;
    this.isWriteDue = false;
    try {
      await replaceFile(this.path, this.pieces(runs), { mode: 0o600 });
    } catch (error) {
      console.warn('[Autopilot] Could not persist goal runs:', error);
      // A list saved during the failed write is newer and stays.
      this.unwritten ??= runs;
    }
  }

  private *pieces(runs: GoalRun[]): Generator<string> {
    yield '{\n  "version": 1,\n  "runs": [';
    for (const [index, run] of runs.entries()) {
      // The added indentation makes the pieces look like one `JSON.stringify` of the whole. Line
      // breaks inside texts are escaped in JSON, so only the layout is touched.
      const text =
        this.texts.get(run) ?? `\n${JSON.stringify(withoutKeys(run), null, 2)}`.replaceAll('\n', '\n    ');
      // A running run still changes, so its text is made anew each time.
      if (run.status !== 'running') this.texts.set(run, text);
      if (index > 0) yield ',';
      yield text;
    }
    yield runs.length > 0 ? '\n  ]\n}\n' : ']\n}\n';
  }
}

/** Of what `repairRun` has completed. */
function isRun(record: Members): record is Members & GoalRun {
  return isText(record.id) && isText(record.goal);
}

function restored(stored: GoalRun): GoalRun {
  const run: GoalRun = {
    ...stored,
    commands: stored.commands.slice(-MAX_GOAL_COMMANDS),
    chatMessages: stored.chatMessages?.slice(-MAX_GOAL_CHAT_MESSAGES).map(withCardsClosed),
    reportGenerating: false,
  };
  if (run.status !== 'running') return run;
  run.status = 'stopped';
  run.statusReason = 'Application closed while Autopilot Goal was running.';
  run.endedAt ??= new Date().toISOString();
  extendDuration(run, Date.now());
  return run;
}

function withCardsClosed(message: GoalChatMessage): GoalChatMessage {
  if (!message.proposals) return message;
  const closed = { status: 'cancelled', resultNote: 'Goal closed before confirmation.' } as const;
  return {
    ...message,
    proposals: message.proposals.map((card) => (card.status === 'pending' ? { ...card, ...closed } : card)),
  };
}
