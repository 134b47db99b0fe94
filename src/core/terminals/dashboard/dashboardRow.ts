/*
 * Turns a session, what the Autopilot knows of it and its last reply into one plain dashboard row.
 * `dashboardRow` first decides whether the reply still belongs to the current work, then looks for
 * an open question, and status and permission target follow from that. Besides the clock it reads
 * only what it is given, and it changes nothing on the session. The excerpts are shortened here,
 * while the full reply text goes along with the result.
 */
import type { AgentDashboardRow, DashboardResult } from '../../../shared/terminals/dashboard';
import type { ResultSnapshot } from '../../../shared/terminals/results';
import type { AgentWork } from '../autopilot/controller';
import { FOLD_NOTE_RE } from '../monitor/screen/screenState';
import { cleanTerminalText } from '../replies/terminalText';
import { bottomRows, dashboardReplyTarget, screenSignature } from '../results/screenTarget';
import type { PtySession } from '../session/ptySession';
import { boundTaskText } from '../session/taskText';
import { dashboardTask } from './dashboardTask';

const TASK_PREVIEW_CHARS = 320;
const REPLY_EXCERPT = { lines: 5, chars: 360 };
const QUESTION = { lines: 10, chars: 400 };
/**
 * `start` and `end` add up to 590, which leaves room within `chars` for the mark between them.
 */
const PROMPT_EXCERPT = { lines: 20, chars: 600, start: 350, end: 240 };

export interface DashboardAgent {
  session: PtySession;
  /** What the Autopilot knows of the agent, if anything. */
  context: AgentWork | undefined;
  /** The last settled reply of this launch. */
  reply: ResultSnapshot | undefined;
  canReceive: boolean;
}

/** One agent terminal as the dashboard shows it now. */
export function dashboardRow({ session, context, reply, canReceive }: DashboardAgent): AgentDashboardRow {
  const { id: sessionId, generation, agentType, launchModel } = session;
  const workSeq = session.monitor.getWorkSeq();
  // Once the work counter has moved past the captured result, the old reply no longer decides
  // question or status. The row still shows it as the last result.
  const currentReply = session.lastCapturedResult?.workSeq === workSeq ? reply : undefined;
  const question = findQuestion(session, currentReply);
  // A terminal that waits for input after a detected reply is shown as completed, unless the reply
  // ends with a question; then it keeps its own status.
  const isAnswered = session.status() === 'waiting_input' && currentReply?.quality === 'detected';
  return {
    sessionId,
    generation,
    agentType,
    status: isAnswered && !question ? 'completed' : session.status(),
    startedAt: session.dashboardStartedAt,
    runningMs: runningMs(session),
    launchModel,
    ...describeWork(session, context),
    question,
    ...describePrompt(session, question),
    replyTarget: canReceive ? dashboardReplyTarget(session, workSeq) : undefined,
    result: reply && describeReply(session, reply),
  };
}

function describeReply(
  { dashboardArtifacts }: PtySession,
  { id, fullText = '', capturedAt, partial, handoffRequestId }: ResultSnapshot,
): DashboardResult {
  // Stored artifacts may belong to an earlier reply; they are left out until those of this one are
  // found.
  const artifacts = dashboardArtifacts?.snapshotId === id ? dashboardArtifacts.items : [];
  return { id, excerpt: replyExcerpt(fullText), capturedAt, fullText, partial, handoffRequestId, artifacts };
}

function runningMs({ dashboardRunningMs, dashboardRunningSince }: PtySession): number {
  // Finished stretches are summed up in `dashboardRunningMs`, and the open one is added: 60000
  // stored and a start 5 seconds ago give 65000. A clock set back would make the open stretch
  // negative, so it counts as zero at least.
  const current = dashboardRunningSince === undefined ? 0 : Date.now() - dashboardRunningSince;
  return dashboardRunningMs + Math.max(0, current);
}

/** What was noted of an earlier launch says nothing of this one. */
function describeWork(
  session: PtySession,
  context: AgentWork | undefined,
): Pick<AgentDashboardRow, 'work' | 'workMessage' | 'task' | 'autopilotDelivery'> {
  // Without a context the generations differ, so this is false and the work fields stay empty.
  const isCurrent = context?.generation === session.generation && !context.needsRevalidation;
  const current = isCurrent ? context : undefined;
  const task = dashboardTask(session, current);
  // Taken from the whole context, not from `current`: the delivery of an Autopilot instruction is
  // shown even while the context needs revalidation, provided it was given to this launch.
  const instruction = context?.latestInstruction;
  const isOfAutopilot = instruction?.source === 'autopilot' && instruction.generation === session.generation;
  // An empty summary falls through to the text of the latest instruction, hence `||`.
  return {
    work: current?.workSummary || current?.latestInstruction?.text || '',
    workMessage: current?.workMessage,
    task: task && { revision: task.revision, preview: boundTaskText(task.text, TASK_PREVIEW_CHARS) },
    autopilotDelivery: isOfAutopilot ? instruction.delivery : undefined,
  };
}

function findQuestion(session: PtySession, reply: ResultSnapshot | undefined): string | undefined {
  const status = session.status();
  // The prompt's own question is used here; a reply from before the prompt has no say.
  if (status === 'waiting_permission') return session.monitor.promptQuestion() ?? undefined;
  if (status !== 'waiting_input' && status !== 'completed') return undefined;
  return reply && closingQuestion(reply.text);
}

/** A reply is Markdown: the question may stand in bold. One in quotes or code is only told of. */
const QUESTION_END_RE = /[?？][\s*_)）]*$/u;
/** Beside code, the names of files keep their characters also without quotes, as `__init__.py` and `src/*` do. */
const EMPHASIS_RE = /(`[^`]+`)|(?<![\w*])(\*{1,3}|_(?!_))(?=[^\s/*])(.+?)(?<=[^\s/*])\2(?![\w*])/g;

export function closingQuestion(reply: string): string | undefined {
  const lines = reply.split('\n').slice(-QUESTION.lines);
  // The question need not be the last line: in "Which one?" followed by "The first is faster." it
  // is still found. With several questions the lowest one wins.
  const question = lines.findLast((line) => QUESTION_END_RE.test(line));
  // The pattern matches code spans first, as group 1, so they are put back untouched. For emphasis
  // group 1 is empty and group 3 holds the words without their marks.
  return question?.replace(EMPHASIS_RE, '$1$3').trim().slice(0, QUESTION.chars);
}

/** What stands on the screen while the agent waits for a decision. */
function describePrompt(
  session: PtySession,
  question: string | undefined,
): Pick<AgentDashboardRow, 'promptId' | 'promptExcerpt' | 'promptTruncated' | 'permissionTarget'> {
  const status = session.status();
  if (status !== 'waiting_permission' && status !== 'needs_attention') return {};
  const { id: sessionId, generation } = session;
  // A terminal that needs attention shows its screen but offers no answer. Question and signature
  // are handed out together because `respondDashboardPermission` compares both with the live
  // screen.
  const canAnswer = status === 'waiting_permission' && question !== undefined;
  return {
    promptId: session.monitor.getPromptId(),
    ...promptExcerpt(bottomRows(session)),
    permissionTarget: canAnswer
      ? { sessionId, generation, question, screenSignature: screenSignature(session) }
      : undefined,
  };
}

export function promptExcerpt(
  rows: readonly string[],
): Pick<AgentDashboardRow, 'promptExcerpt' | 'promptTruncated'> {
  const lines = nonBlankLines(cleanTerminalText(rows.join('\n')));
  // The end of the screen is kept, where the choices of a prompt usually stand.
  const text = lines.slice(-PROMPT_EXCERPT.lines).join('\n');
  if (!text) return {};
  // When this limit applies, a single mark in the middle stands for all that was cut, rows above
  // included.
  if (text.length > PROMPT_EXCERPT.chars) {
    const [start, end] = [text.slice(0, PROMPT_EXCERPT.start), text.slice(-PROMPT_EXCERPT.end)];
    return { promptExcerpt: `${start.trimEnd()}\n…\n${end.trimStart()}`, promptTruncated: true };
  }
  const isCut = lines.length > PROMPT_EXCERPT.lines;
  // A fold note means that the tool itself hides part of the command, so the user must not take
  // the excerpt for the whole.
  const promptTruncated = isCut || lines.some((line) => FOLD_NOTE_RE.test(line));
  return { promptExcerpt: isCut ? `…\n${text}` : text, promptTruncated };
}

function replyExcerpt(text: string): string {
  // A reply is cut from the top, unlike a prompt: its first five lines with text, then at most 360
  // characters.
  const lines = nonBlankLines(text).slice(0, REPLY_EXCERPT.lines);
  return lines
    .map((line) => line.trimEnd())
    .join('\n')
    .slice(0, REPLY_EXCERPT.chars);
}

const nonBlankLines = (text: string) => text.split('\n').filter((line) => line.trim());
