import type { AgentType } from '../../../shared/terminals/records';
import { RESULT_MAX_CHARS } from '../../../shared/terminals/results';
import { withoutSpace } from '../monitor/screen/composer';
import { cleanTerminalText, dedent, printableText } from './terminalText';

/** Rows of a terminal's result window. */
export const RESULT_MAX_ROWS = 240;

export type ReplyQuality = 'detected' | 'excerpt';

export interface ScreenReply {
  fullText: string;
  /** "excerpt": only what follows the last prompt, or the tail of the screen. */
  quality: ReplyQuality;
  /** The beginning of the reply may be missing. */
  partial: boolean;
}

export interface LastReply {
  /** The end of the reply, at most `RESULT_MAX_CHARS` long. */
  text: string;
  quality: ReplyQuality;
  truncated: boolean;
}

/** The reply to one known prompt. */
export interface PromptReply {
  fullText: string;
  partial: boolean;
}

const COMPOSER_MAX_ROWS = 12;
const WORKING_WINDOW = 24;
const PI_FOOTER_ROWS = 3;

const PROMPT_ROW = /^[❯›>](?:\s|$)/u;
/** A tool, status or step line; pi ends the output of a tool with the time that it took. */
const ACTIVITY_ROW = /^[○●•▸▹▶◆◇✓✔✗✘⏺]\s|^ Took \d+\.\ds$/u;
const WORKING_ROW = /esc to interrupt|[✢✳✶✻✽].*…|\bRunning .+ · \d+s|[⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏] Working/u;
const TOOL_CALL_ROW =
  /^[●•]\s+(?:(?:Bash|Read|Write|Edit|Update|Glob|Grep|Task)\(|Ran |Explored\b|Called |Running )|^ {2}(?:Ran|Read) \d+ /u;
const RULE_ROW = /^\s*[─━═]{3,}\s*$/u;
const RULE_OR_BLANK_ROW = /^[\s─━═]*$/u;
const ELISION_NOTE = /(?:…|\.\.\.)\s*\+?\d+ (?:lines|tokens)\b/iu;

const REPLY_MARKERS: Partial<Record<AgentType, RegExp>> = {
  claude: /^(?:●|∷(?= API Error))\s+(?=\S)/u,
  codex: /^•\s+(?=\S)/u,
};

const HINT_ROW = /\? for shortcuts|shift\+tab to cycle|context left|esc to interrupt/i;
/** What the tools draw between a reply and the input box, and where the user has stopped one. */
const STATUS_ROWS: Partial<Record<AgentType, RegExp>> = {
  claude: /^\s*[✻✢✽✳✶].*for\s+\d|^\s+[◐◑◒◓○●]\s.*·\s+\/\w+$|^\s*[∷⎿]\s+Interrupted ·|^\s{4,}ctrl\+\w to /u,
  codex: /^[\s─━═▸]*Worked for <?\d|^■ Conversation interrupted/u,
};

export function isClosingRow(row: string): boolean {
  return Object.values(STATUS_ROWS).some((pattern) => pattern.test(row));
}

/** Cuts the latest reply out of the screen. An unsent draft may push the input box far up. */
export function extractScreenReply(
  rows: readonly string[],
  agentType: AgentType,
  hasUnsentDraft = false,
): ScreenReply {
  const screen = cutComposer(readLines(rows, agentType), hasUnsentDraft);
  const prompt = screen.findLastIndex((line) => PROMPT_ROW.test(line) && line.length > 1);
  const body = prompt < 0 ? screen : screen.slice(prompt + 1 + countContinuations(screen.slice(prompt + 1)));
  const detected = cutToReply(body, agentType, prompt >= 0);
  const lines = dropTrailingNoise(detected ?? body, agentType);
  return {
    fullText: cleanTerminalText(dedent(lines)).trim(),
    quality: detected ? 'detected' : 'excerpt',
    partial: !detected || prompt < 0,
  };
}

export function extractLastReply(
  rows: readonly string[],
  agentType: AgentType,
  hasUnsentDraft = false,
): LastReply {
  const { fullText, quality, partial } = extractScreenReply(rows, agentType, hasUnsentDraft);
  return {
    text: fullText.slice(-RESULT_MAX_CHARS),
    quality,
    truncated: fullText.length > RESULT_MAX_CHARS || (partial && rows.length >= RESULT_MAX_ROWS),
  };
}

function readLines(rows: readonly string[], agentType: AgentType): string[] {
  const lines = rows.map((row) => printableText(row).trimEnd());
  return agentType === 'pi' ? cutPiInput(lines) : lines;
}

/** pi's input box has no prompt glyph: it is what stands between the two lowest rules. */
function cutPiInput(lines: string[]): string[] {
  const bottom = lines.findLastIndex((line) => RULE_ROW.test(line));
  const top = lines.slice(0, Math.max(0, bottom)).findLastIndex((line) => RULE_ROW.test(line));
  const rowsBelow = lines.slice(bottom + 1).filter((line) => line !== '').length;
  return top >= 0 && rowsBelow <= PI_FOOTER_ROWS ? lines.slice(0, top) : lines;
}

function cutComposer(lines: string[], hasUnsentDraft: boolean): string[] {
  const composer = lines.findLastIndex((line, index) => index > 0 && PROMPT_ROW.test(line));
  const rowsBelow = lines.slice(composer + 1).filter((line) => line !== '').length;
  return composer > 0 && (hasUnsentDraft || rowsBelow <= COMPOSER_MAX_ROWS)
    ? lines.slice(0, composer)
    : lines;
}

/** Rows directly below a prompt that go on with its text. */
function countContinuations(lines: readonly string[]): number {
  const end = lines.findIndex((line) => !/^\s+\S/.test(line));
  return end < 0 ? lines.length : end;
}

/** The lines from the reply's mark on, or nothing when no boundary shows. */
function cutToReply(lines: string[], agentType: AgentType, followsPrompt: boolean): string[] | undefined {
  const marker = REPLY_MARKERS[agentType];
  if (marker) {
    const [first, ...rest] = lines.slice(lines.findLastIndex((line) => marker.test(line)));
    return first !== undefined && marker.test(first) ? [first.replace(marker, ''), ...rest] : undefined;
  }
  const activity = lines.findLastIndex((line) => ACTIVITY_ROW.test(line));
  const below = lines.slice(activity + 1);
  const hasBoundary = followsPrompt || (agentType === 'pi' && activity >= 0);
  return hasBoundary && below.some((line) => !RULE_OR_BLANK_ROW.test(line)) ? below : undefined;
}

function dropTrailingNoise(lines: readonly string[], agentType: AgentType): string[] {
  const isNoise = (line: string) =>
    line === '' ||
    RULE_ROW.test(line) ||
    HINT_ROW.test(line) ||
    (STATUS_ROWS[agentType]?.test(line) ?? false);
  return lines.slice(0, lines.findLastIndex((line) => !isNoise(line)) + 1);
}

/** Whether the bottom of the screen says that the agent works. */
export function showsWork(rows: readonly string[]): boolean {
  return rows.slice(-WORKING_WINDOW).some((row) => WORKING_ROW.test(row));
}

/** The reply to a prompt that was typed; nothing while the agent works or when another turn was the latest. */
export function replyFollowingPrompt(
  rows: readonly string[],
  agentType: AgentType,
  prompt: string,
): PromptReply | undefined {
  const lines = readLines(rows, agentType);
  if (showsWork(lines)) return undefined;
  const body = findBodyAfterEcho(lines, agentType, prompt);
  if (!body?.some((line) => line !== '')) return undefined;
  return REPLY_MARKERS[agentType] ? markedReply(body, agentType) : unmarkedReply(body);
}

/** All that the agent has shown since that prompt; nothing when it was not the latest. */
export function rowsFollowingPrompt(
  rows: readonly string[],
  agentType: AgentType,
  prompt: string,
): string[] | undefined {
  return findBodyAfterEcho(readLines(rows, agentType), agentType, prompt);
}

const COMPOSER_FOOTER = /shortcuts|context left|shift\+tab|model .*·|\S · [~/]/u;

/** The lines above the input box. */
function cutToTurn(lines: string[]): string[] {
  const last = lines.findLastIndex((line) => PROMPT_ROW.test(line));
  const isComposer =
    last >= 0 &&
    (lines[last]?.trim().length === 1 ||
      lines.slice(last + 1).every((line) => RULE_OR_BLANK_ROW.test(line) || COMPOSER_FOOTER.test(line)));
  return isComposer ? lines.slice(0, last) : lines;
}

/** White space does not count: the tool wraps the prompt as it likes. */
function findBodyAfterEcho(screen: string[], agentType: AgentType, prompt: string): string[] | undefined {
  const lines = cutToTurn(screen);
  const expected = withoutSpace(prompt);
  // pi draws no glyph before a prompt; one on its screen belongs to what it quotes.
  const isUnmarked = agentType === 'pi';
  const begins = (line: string) => line !== '' && expected.startsWith(withoutSpace(line));
  const start = lines.findLastIndex((line) => (isUnmarked ? begins(line) : PROMPT_ROW.test(line)));
  if (start < 0) return undefined;
  let echo = withoutSpace(lines[start]?.slice(isUnmarked ? 0 : 1) ?? '');
  let end = start + 1;
  while (echo.length < expected.length && end < lines.length && expected.startsWith(echo)) {
    echo += withoutSpace(lines[end] ?? '');
    end++;
  }
  return echo === expected ? lines.slice(end) : undefined;
}

function unmarkedReply(body: readonly string[]): PromptReply | undefined {
  const below = body.slice(body.findLastIndex((line) => ACTIVITY_ROW.test(line)) + 1);
  const fullText = cleanTerminalText(dedent(below)).trim();
  return fullText === '' ? undefined : { fullText, partial: true };
}

/** Several marked paragraphs after the last tool call make one reply. */
function markedReply(body: readonly string[], agentType: AgentType): PromptReply | undefined {
  const reply = extractScreenReply(body, agentType);
  const marker = REPLY_MARKERS[agentType];
  if (reply.quality !== 'detected' || !marker) return undefined;
  const prose = body.slice(body.findLastIndex((line) => TOOL_CALL_ROW.test(line)) + 1);
  const first = prose.findIndex((line) => marker.test(line));
  if (first < 0) return undefined;
  const last = prose.findLastIndex((line) => marker.test(line));
  const earlier = prose.slice(first, last).map((line) => line.replace(/^[●•]\s+/u, ''));
  const prefix = cleanTerminalText(dedent(earlier)).trim();
  return {
    fullText: prefix === '' ? reply.fullText : `${prefix}\n\n${reply.fullText}`,
    partial: body.some((line) => ELISION_NOTE.test(line)),
  };
}
