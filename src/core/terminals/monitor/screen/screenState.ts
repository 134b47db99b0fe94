import type { AgentType } from '../../../../shared/terminals/records';
import { IDLE_COMPOSER_RE } from '../prompts/screenPrompts';
import { findInputFrame, rowsBelowInputBox } from './inputFrame';

export type ScreenState = 'needs_attention' | 'running' | 'waiting_input';

/** How many of the last lines make the tail of a screen. */
export const TAIL_LINES = 14;

const TRUST_QUESTION_RE =
  /do you trust the (?:contents|files) (?:of|in) this (?:project|folder|directory)\?|trust this (?:folder|directory|project)\?/i;

/** Whether the tool's screen is read for what it does, whatever the tool tells besides. */
export function hasInteractiveProfile(agentType: AgentType): boolean {
  return agentType !== 'pi' && agentType !== 'shell';
}

/** What the screen alone says about the agent; nothing when it does not tell. */
export function agentScreenState(agentType: AgentType, rows: readonly string[]): ScreenState | undefined {
  const lines = contentLines(rows);
  const tail = contentLines(rowsBelowInputBox(rows)).slice(-TAIL_LINES);
  const waitsForKey = tail.slice(-2).some((line) => KEY_HINT_RE.test(line));
  const isDialog = isTrustDialog(tail) || isOptionMenu(tail) || waitsForKey;
  if (isDialog || (agentType === 'claude' && isClaudeQuestion(tail.slice(-12)))) return 'needs_attention';
  switch (agentType) {
    case 'claude':
      return claudeScreenState(lines);
    case 'codex':
      return isCodexWorking(rows) ? 'running' : undefined;
    case 'pi':
      return lines.some((line) => PI_WORKING_RE.test(line)) ? 'running' : undefined;
    default:
      return undefined;
  }
}

/** What stands below a notice, a field or a link to sign in with; an error may follow. */
const KEY_HINT_RE = /^(?:press )?enter to continue\b|^press esc to (?:cancel|go back)$/i;

export function isBlank(rows: readonly string[]): boolean {
  return rows.every((row) => row === '');
}

/** The rows trimmed, without the empty ones. */
function contentLines(rows: readonly string[]): string[] {
  return rows.map((row) => row.trim()).filter((line) => line !== '');
}

function isTrustDialog(tail: readonly string[]): boolean {
  return (
    tail.some((line) => TRUST_QUESTION_RE.test(line)) &&
    tail.some((line) => /\b(?:trust|proceed|exit|quit)\b/i.test(line))
  );
}

/** Whether these rows ask for trust in a folder. */
export function asksForTrust(rows: readonly string[]): boolean {
  return TRUST_QUESTION_RE.test(rows.join('\n'));
}

const POINTER_LINE_RE = /^[❯›▶→]\s+\S/u;
const MENU_HINT_RE =
  /\benter(?:\/esc)? (?:to )?(?:select|confirm|continue|submit)\b|↑\/↓\s*(?:to\s+)?navigate|use arrow keys/iu;
const CURSOR_MENU_HINT_RE = /↑\/?↓\s+(?:to\s+)?navigate\b.*\benter\b/iu;

function isOptionMenu(tail: readonly string[]): boolean {
  const isNumbered =
    tail.some((line) => /^[❯›>▶→]\s*\d+\.\s+\S/u.test(line)) &&
    tail.some((line) => /^(?:[❯›>▶→]\s*)?2\.\s+\S/u.test(line));
  return isNumbered
    ? tail.some((line) => MENU_HINT_RE.test(line))
    : tail.some((line) => POINTER_LINE_RE.test(line)) && tail.some((line) => CURSOR_MENU_HINT_RE.test(line));
}

/** A list of agents to mention, which has columns, has the same mark. */
export const CLAUDE_SPINNER = /^[·✢✳✶∗✻✽*⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏]\s+\p{Lu}(?:(?!\s{3})[^…]){0,80}…/u;
/** Its own words and an error of its service, which it waits out. A narrow pane breaks the line anywhere. */
const CLAUDE_WAITING =
  /^[·✢✳✶∗✻✽*]\s+(?:Waiting\s+for\s+\d+\s+background\s+agents?|\w[^…]{0,80}\s+·\s+retrying\s+in\s+\d+[smh])\b/mu;
export const CLAUDE_TURN_SUMMARY = /^[·✢✳✶∗✻✽*]\s+\p{Lu}\S*\s+for\s+\d+[smh]/u;
/** What stands at the end of a turn that the user or an error has stopped. */
const CLAUDE_TURN_STOPPED = /^[∷⎿]\s+(?:Interrupted · |API Error: )/u;
/** A prompt, or what the agent says or does. */
const CLAUDE_ENTRY = /^[❯!●]\s/u;
const CLAUDE_IDLE_FOOTER_RE =
  /shift\+tab to cycle|\? for shortcuts|auto mode on|accept edits|plan mode|bypass permissions/i;
const INTERRUPT_HINT_RE = /esc to interrupt/i;
const MAX_FOOTER_LINES = 7;
const LINES_ABOVE_FRAME = 12;

function claudeScreenState(lines: readonly string[]): ScreenState | undefined {
  const frame = claudeInputFrame(lines);
  if (!frame)
    return DIALOG_FOOTER_RE.test(lines.at(-1) ?? '') || asksAboutProject(lines)
      ? 'needs_attention'
      : undefined;
  if (INTERRUPT_HINT_RE.test(frame.footer)) return 'running';
  const isTurnEnd = (line: string) => CLAUDE_TURN_SUMMARY.test(line) || CLAUDE_TURN_STOPPED.test(line);
  const lastEnd = frame.above.findLastIndex(isTurnEnd);
  const since = frame.above.slice(lastEnd + 1);
  if (since.some((line) => CLAUDE_SPINNER.test(line)) || CLAUDE_WAITING.test(since.join('\n')))
    return 'running';
  const isOver = lastEnd >= 0 && !since.some((line) => CLAUDE_ENTRY.test(line));
  const isIdle = CLAUDE_IDLE_FOOTER_RE.test(frame.footer) && !hidesHints(frame);
  return isOver || isIdle ? 'waiting_input' : undefined;
}

/** While a draft stands, the footer leaves out both "? for shortcuts" and "esc to interrupt". */
function hidesHints({ input, footer }: ClaudeFrame): boolean {
  return !IDLE_COMPOSER_RE.test(input) && !footer.includes('? for shortcuts');
}

export function showsClaudeInput(rows: readonly string[]): boolean {
  return claudeInputFrame(contentLines(rows)) !== undefined;
}

/** A dialog takes the place of the input box and says below how to leave it. */
const DIALOG_FOOTER_RE = /\besc to cancel$/i;
/** Claude Code 2.1.358 asks so, at its start, about MCP servers of the project and about files outside that it imports. */
const PROJECT_QUESTION_RE = /\b(?:enter to confirm|space to select) · esc to (?:disable|reject(?: all)?)$/i;

/** Whether to use what the project brings for its agent, and may run, is asked here. A narrow pane wraps the last line. */
export function asksAboutProject(rows: readonly string[]): boolean {
  return PROJECT_QUESTION_RE.test(contentLines(rows).slice(-2).join(' '));
}

function isClaudeQuestion(lines: readonly string[]): boolean {
  return (
    lines.some((line) => /^❯\s*\d+\.\s+\S/u.test(line)) &&
    lines.some((line) => /enter to select/i.test(line) && /↑\/↓\s+(?:to\s+)?navigate/iu.test(line))
  );
}

interface ClaudeFrame {
  above: string[];
  input: string;
  footer: string;
}

/** Claude Code's input box: two rules with the prompt glyph between them, and a footer below. */
function claudeInputFrame(lines: readonly string[]): ClaudeFrame | undefined {
  const isDivider = (line: string) => /^[─━]{3,}$/u.test(line);
  const bottom = lines.findLastIndex(isDivider);
  if (bottom < 2 || lines.length - bottom - 1 > MAX_FOOTER_LINES) return undefined;
  const top = lines.slice(0, bottom).findLastIndex(isDivider);
  const input = lines[top + 1];
  if (top < 0 || !input?.startsWith('❯')) return undefined;
  return {
    input,
    above: lines.slice(Math.max(0, top - LINES_ABOVE_FRAME), top),
    footer: lines.slice(bottom + 1).join(' '),
  };
}

const CODEX_WORKING_RE = /^[•◦]\s.*\besc to interrupt\)/iu;

/**
 * While an answer streams the working line is away, and only the footer below the input box tells. A line above another
 * box or prompt is left from before Ctrl+Z. Codex 0.177.3 draws its line at the very left; what it quotes is indented.
 */
function isCodexWorking(rows: readonly string[]): boolean {
  const isPrompt = (row: string) => row.trimStart().startsWith('›');
  const composer = rows.findLastIndex(isPrompt);
  if (composer < 0) return false;
  const above = rows.slice(rows.slice(0, composer).findLastIndex(isPrompt) + 1, composer);
  const footer = rows.slice(composer + 1);
  return (
    footer.some((line) => INTERRUPT_HINT_RE.test(line)) || above.some((line) => CODEX_WORKING_RE.test(line))
  );
}

const PI_WORKING_RE = /^(?:[─━]+\s+)?[⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏]\s+\p{Lu}/u;
/** So pi 1.10 shows what it does for its user alone, such as a command after "!", and does not report. */
const PI_USERS_WORK_RE = /^(?:[─━]+\s+)?[⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏]\s+\p{Lu}.*\(\S+ to(?: cancel\)|$)/u;

export function showsUsersWorkInPi(rows: readonly string[]): boolean {
  return rows.some((row) => PI_USERS_WORK_RE.test(row.trim()));
}

/** Whether the frame of its input box says so. A copy that is typed into the box is never as wide as the frame. */
export function isPiFrameWorking(rows: readonly string[]): boolean {
  const { top, bottom } = findInputFrame(rows) ?? { top: -1, bottom: -1 };
  return PI_WORKING_RE.test(rows[top] ?? '') && rows[top]?.length === rows[bottom]?.length;
}

const DIALOG_RE =
  /\?$|^[❯›>▶→]\s+\S|\b(?:y\/n|yes\/no|allow|approve|permission|confirm|trust|sign in|log in|press enter|press any key)\b/iu;

/** Whether the tail of the screen may be a question that the patterns above do not know. */
export function looksLikeDialog(rows: readonly string[]): boolean {
  return contentLines(rows)
    .slice(-TAIL_LINES)
    .some((line) => DIALOG_RE.test(line));
}

/** Rows that do not count as content: rules, key hints, the line with model and context. */
export function isFooterOrRuleLine(row: string): boolean {
  const line = row.trim();
  return (
    line === '' ||
    /^[─━═╌┄]{3,}$/u.test(line) ||
    /\? for shortcuts|shift\+tab to cycle|context left|esc to interrupt|← for agents/iu.test(line) ||
    (/^(?:gpt-|claude|gemini|o\d|auto\s*·)/iu.test(line) && line.includes('·'))
  );
}

/** What a tool shows in place of the rows of a request that have no room. */
export const FOLD_NOTE_RE = /^[\s│]*(?:[↑↓] \d+ more lines?\b|\[… \d+ lines?\])/u;

/** Two screens with the same signature show the same dialog. */
export function tailSignature(rows: readonly string[]): string {
  return contentLines(rows).slice(-TAIL_LINES).join('\n');
}

/** Tried on each line of the tail of a program that reports nothing about itself. */
export const COMPLETED_PATTERNS: readonly RegExp[] = [
  /\btask\s+(?:completed|finished|done)\b/i,
  /\bcompleted\s+successfully\b/i,
  /✓\s*(?:Done|Completed|Finished|All tasks complete)/iu,
  /✔\s*(?:Done|Completed|Finished)/iu,
  /Total cost:\s*\$/i,
  /已完成所有|任務完成|執行完畢/u,
];

/** Tried on the lines of such a tail together. */
export const WAITING_INPUT_PATTERNS: readonly RegExp[] = [
  /\bwaiting for (?:your )?(?:input|response|instructions)\b/i,
  /\bwhat would you like to do next/i,
  /\bhow can I help you/i,
  /\benter your prompt\b/i,
  /\btype a message\b/i,
  /^\s*(?:codex|claude|agy)>\s*$/im,
  /^\s*[❯›>]\s*$/mu,
];
