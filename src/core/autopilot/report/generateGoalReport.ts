/*
 * Gives an ended run its report and announces the change. The agents' results are copied first,
 * then git is read in the participants' folders, and both go into one model request. A usable
 * reply is parsed into the report; otherwise the rules write it. The git reading also yields a
 * flag for "nothing to commit", which the parser needs for its default advice.
 */
import type { GoalParticipant, GoalReport, GoalRun } from '../../../shared/autopilot/goalRuns';
import { execLocalGit } from '../../git/local/localGit';
import { isDirectory } from '../../git/paths';
import type { Autopilot } from '../state/autopilot';
import { withoutKeys } from '../state/givenKeys';
import { buildFallbackGoalReport } from './fallbackReport';
import { parseGoalReportJson } from './parseReport';
import { describeRun, REPORT_PROMPT } from './reportPrompt';

const MAX_WORKTREES = 4;
const GIT_OUTPUT_CHARS = 600;
const GIT_LOOKS = [
  ['status', '--porcelain'],
  ['diff', '--stat', '--no-color'],
];

type Reporter = Pick<Autopilot, 'runs' | 'sharedContexts'> & {
  services: Pick<Autopilot['services'], 'complete' | 'getConfig'>;
};

/** Every run that has ended gets a report: the model's, or one by rules. Never fails. */
export async function generateGoalReport(autopilot: Reporter, run: GoalRun): Promise<void> {
  // A rejection anywhere in writeReport, be it from git or from the model call, ends in the
  // rule-based report with 'rule' as its reviewer.
  run.report = withoutKeys(await writeReport(autopilot, run).catch(() => buildFallbackGoalReport(run)));
  // The flag is cleared after the report is set and before the event, so listeners find both up to
  // date.
  run.reportGenerating = false;
  autopilot.runs.emitGoalRunsChanged(run);
}

async function writeReport({ services, sharedContexts }: Reporter, run: GoalRun): Promise<GoalReport> {
  // Taken before any wait: what the agents do from now on is not of this run.
  const recorded = new Map(
    run.participants.map(({ sessionId }) => [sessionId, [...(sharedContexts.get(sessionId)?.results ?? [])]]),
  );
  const git = await readGitSnapshot(run.participants);
  const { ok, text, reviewer } = await services.complete({
    tier: services.getConfig().tier,
    systemPrompt: REPORT_PROMPT,
    wantsJson: true,
    userText: describeRun(run, recorded, git.text),
    maxTokens: 900,
    timeoutMs: 30_000,
    whenSlow: 'wait',
  });
  const report = ok && text ? parseGoalReportJson(text, run, reviewer, recorded, git.isClean) : undefined;
  // A reply that came but could not be used still names its reviewer on the fallback report; only
  // an empty name becomes 'rule'.
  return report ?? buildFallbackGoalReport(run, reviewer || 'rule');
}

/** Clean, when git says so of every folder. */
async function readGitSnapshot(participants: GoalParticipant[]): Promise<{ text: string; isClean: boolean }> {
  const labels = new Map<string, string>();
  for (const { cwd, worktreeRoot, worktreeLabel } of participants) {
    const folder = worktreeRoot || cwd;
    // Participants that share a folder are looked at once, under the first one's label. Without a
    // cwd a participant is passed over, even if it has a worktree root.
    if (cwd && !labels.has(folder)) labels.set(folder, worktreeLabel || cwd);
  }
  const sections: string[] = [];
  // With no folder, or with five where only four are looked at, cleanliness cannot be claimed, so
  // the flag starts as false.
  let isClean = labels.size > 0 && labels.size <= MAX_WORKTREES;
  for (const [folder, label] of [...labels].slice(0, MAX_WORKTREES)) {
    const looks = await Promise.all(GIT_LOOKS.map((args) => gitSays(folder, args)));
    const outputs = looks.flatMap((output) => output || []);
    if (outputs.length > 0) sections.push([`[${label}]`, ...outputs].join('\n'));
    // Empty and undefined outputs both drop out of the text above, but only the empty string
    // counts as clean; a failed look makes the flag false.
    isClean &&= looks.every((output) => output === '');
  }
  return { text: sections.join('\n\n'), isClean };
}

/** Undefined when git fails, which is not the same as "nothing has changed". */
async function gitSays(folder: string, args: string[]): Promise<string | undefined> {
  if (!(await isDirectory(folder))) return undefined;
  const { ok, stdout } = await execLocalGit(folder, args);
  const output = stdout.trim().slice(0, GIT_OUTPUT_CHARS);
  if (!ok) return undefined;
  // Empty output is passed on as an empty string, without the command's heading, because the
  // caller compares with exactly that.
  return output && `git ${args.join(' ')}:\n${output}`;
}
