/*
 * Carries out the tool calls that a model makes while it answers one question in the chat. Reading
 * tools return text at once; proposing tools only put a card on a list, which waits for the user's
 * confirmation. Each call passes through executeTool, which first looks for an abort and then
 * finds the run anew, since it may have ended or gone since the last call. What was used and
 * proposed collects in activities and proposals, so an instance serves a single question. Refusals
 * are results and not exceptions, which lets the model read them and try again.
 */
import { randomUUID } from 'node:crypto';
import type { GoalChatProposal } from '../../../shared/autopilot/chat';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import { readLocalProjectGitStatus } from '../../git/local/localGit';
import { sanitizeModelText, str } from '../../models/answers/text';
import type { ToolCall, ToolCallResult } from '../../models/calls/records';
import { jsonOf } from '../asking/coordinationTools';
import type { Autopilot } from '../state/autopilot';
import { participantOf } from '../state/registry';
import { readParticipantTerminal } from './digest';
import { TERMINAL_ROWS } from './toolTables';

const MAX_GIT_FOLDERS = 4;

type Arguments = ToolCall['arguments'];

/** The tools of one question to the chat, and what their use leaves for the reply. None of them changes the run. */
export class ChatTools {
  /**
   * Grows in the order of the calls. Refusals made before a tool has done its work leave no entry.
   */
  readonly activities: string[] = [];
  readonly proposals: GoalChatProposal[] = [];

  constructor(
    private readonly autopilot: Autopilot,
    private readonly goalRunId: string,
    private readonly goalState: () => string,
    private readonly stop: AbortSignal,
  ) {}

  /**
   * An arrow function in a field, so it keeps its instance when it is handed over as a bare
   * callback.
   */
  readonly executeTool = async ({ name, arguments: given }: ToolCall): Promise<ToolCallResult> => {
    // done marks the two cases in which further calls are pointless: the user has stopped, or the
    // run is gone. The other refusals leave it out.
    if (this.stop.aborted) return { ...refusal('Stopped by user.'), done: true };
    const run = this.autopilot.runs.find(this.goalRunId);
    if (!run) return { ...refusal('Goal Run no longer exists.'), done: true };
    if (name === 'read_agent_terminal') return this.readTerminal(run, given);
    if (name === 'get_goal_state' || name === 'get_project_git_status') {
      this.activities.push(name);
      // The state comes from a function, so each call gets it as it is then and not as it was when
      // the question began.
      return { content: name === 'get_goal_state' ? this.goalState() : await gitStatusOf(run) };
    }
    const tool = PROPOSAL_TOOLS.get(name);
    if (!tool) return refusal(`Unknown tool "${name}".`);
    // Comes before the arguments are looked at, so after the end the model hears that the run is
    // over and not what is wrong with its instruction.
    if (run.status !== 'running') return refusal(tool.afterEnd);
    const card = tool.card(run, given);
    // A string from card is the reason why there is none; it goes back as an error and no proposal
    // is kept.
    return typeof card === 'string' ? refusal(card) : this.propose(name, card);
  };

  private readTerminal(run: GoalRun, given: Arguments): ToolCallResult {
    const sessionId = sessionIdOf(given);
    if (!sessionId) return refusal('read_agent_terminal requires session_id.');
    const { least, usual, most } = TERMINAL_ROWS;
    // Only a real number counts; the string "20" falls back to the usual count. 12.7 becomes 12
    // and is then held between least and most.
    const wanted = typeof given.max_rows === 'number' ? Math.floor(given.max_rows) : usual;
    const read = readParticipantTerminal(
      this.autopilot,
      run,
      sessionId,
      Math.min(most, Math.max(least, wanted)),
    );
    // Noted even when the read fails. The id stands in for a missing title.
    this.activities.push(`read_agent_terminal (${read.title || sessionId})`);
    return { content: jsonOf(read, 6000), isError: !read.ok };
  }

  private propose(name: string, card: Card): ToolCallResult {
    const proposalId = randomUUID();
    // Only steering cards have a session title and only update cards a mode, so the entry reads
    // like "propose_update_goal (append)", while resuming and stopping show the bare tool name.
    const about = card.sessionTitle ?? card.updateMode;
    // The card type leaves out id and status, so the spread cannot replace either of them.
    this.proposals.push({ id: proposalId, ...card, status: 'pending' });
    this.activities.push(about === undefined ? name : `${name} (${about})`);
    const warning = card.kind === 'steer_agent' ? ' Do not assume it has executed yet.' : '';
    // Tells the model that nothing has happened yet, so that its reply does not report the action
    // as done.
    const note = `Confirmation card created for the user.${warning}`;
    return { content: JSON.stringify({ ok: true, queuedForConfirmation: true, proposalId, note }) };
  }
}

const refusal = (content: string): ToolCallResult => ({ content, isError: true });
const sessionIdOf = (given: Arguments) => str(given.session_id, 200) || str(given.sessionId, 200);
/**
 * Without a reason from the model, stopping reads "Stop Goal Run per user request". The result is
 * never empty, which resumeCard relies on.
 */
const reasonOf = (given: Arguments, usual: string) => str(given.reason, 260) || `${usual} per user request`;

async function gitStatusOf({ participants }: GoalRun): Promise<string> {
  // Participants without a cwd are left out. The worktree root is preferred, so agents in
  // different subfolders of one worktree lead to the same folder.
  const roots = participants.filter(({ cwd }) => cwd).map(({ worktreeRoot, cwd }) => worktreeRoot || cwd);
  // Repeats go before the limit applies: five agents in two worktrees give two folders, and five
  // separate worktrees give the first four.
  const folders = [...new Set(roots)].slice(0, MAX_GIT_FOLDERS);
  // A single folder's status is returned bare; from two on they are wrapped in worktreeStatuses,
  // in the order of the folders.
  if (folders.length <= 1) return jsonOf(await readLocalProjectGitStatus(folders[0] ?? ''), 5000);
  const worktreeStatuses = await Promise.all(folders.map((folder) => readLocalProjectGitStatus(folder)));
  return jsonOf({ worktreeStatuses }, 6000);
}

type Card = Omit<GoalChatProposal, 'id' | 'status'>;

/** What each tool says once the run has ended, and the card that it makes or why it makes none. */
const PROPOSAL_TOOLS = new Map<
  string,
  { afterEnd: string; card(run: GoalRun, given: Arguments): Card | string }
>([
  [
    'propose_steer_agent',
    { afterEnd: 'Goal Run is no longer running; cannot steer agents.', card: steerCard },
  ],
  [
    'propose_update_goal',
    { afterEnd: 'Goal Run is no longer running; cannot update Goal.', card: updateCard },
  ],
  ['propose_resume_goal', { afterEnd: 'Goal Run is no longer running; cannot resume.', card: resumeCard }],
  ['propose_stop_goal', { afterEnd: 'Goal Run is already stopped.', card: stopCard }],
]);

function steerCard(run: GoalRun, given: Arguments): Card | string {
  const sessionId = sessionIdOf(given);
  const target = participantOf(run, sessionId);
  if (!target) {
    // Lists the valid ids with their titles, so that the model can correct the call without
    // another lookup.
    const valid = run.participants.map((one) => `${one.sessionId} (${one.title})`).join(', ');
    return `Unknown participant session_id "${sessionId}". Valid IDs: ${valid}`;
  }
  // The check for empty text follows the sanitizing, so an instruction of which nothing remains
  // makes no card.
  const text = sanitizeModelText(str(given.instruction, 1500));
  if (!text) return 'instruction cannot be empty.';
  return {
    kind: 'steer_agent',
    title: `Send instruction to ${target.title}`,
    summary: `Type and submit instruction into ${target.title} (${target.agentType})`,
    sessionId,
    sessionTitle: target.title,
    text,
    reason: reasonOf(given, 'Steer agent'),
  };
}

function updateCard({ tag }: GoalRun, given: Arguments): Card | string {
  const text = str(given.goal_text, 3500) || str(given.goalText, 3500);
  if (!text) return 'goal_text cannot be empty.';
  // Anything but the exact word 'replace' appends, so a missing or misspelt mode does not drop the
  // Goal text that is there.
  const replaces = given.mode === 'replace';
  return {
    kind: 'update_goal',
    title: replaces ? `Replace ${tag} Goal` : `Append guidance to ${tag}`,
    summary: replaces
      ? 'Replace the active Goal text and re-evaluate participants'
      : 'Append new instructions to the active Goal and re-evaluate participants',
    text,
    updateMode: replaces ? 'replace' : 'append',
    reason: reasonOf(given, 'Update Goal'),
  };
}

function resumeCard({ tag }: GoalRun, given: Arguments): Card {
  // Serves twice: as the card's reason and as its text when no directive is left after sanitizing.
  // A resume card therefore always has a text.
  const reason = reasonOf(given, 'Resume Goal Run');
  return {
    kind: 'resume_goal',
    title: `Resume ${tag}`,
    summary: 'Wake settled/idle participants and continue Autopilot scheduling',
    text: sanitizeModelText(str(given.directive, 500)) || reason,
    reason,
  };
}

/**
 * Carries no text, as there is nothing to type or to change in the Goal. Like resumeCard it cannot
 * fail, so neither returns a refusal.
 */
function stopCard({ tag }: GoalRun, given: Arguments): Card {
  return {
    kind: 'stop_goal',
    title: `Stop ${tag}`,
    summary: 'Stop autonomous steering and synthesize the final Goal Report',
    reason: reasonOf(given, 'Stop Goal Run'),
  };
}
