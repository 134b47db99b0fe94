/*
 * Builds what the Autopilot works with: access to the models, the settings, the report and the
 * windows. Both kinds of model call take the same path: ask the gateway, log one line with the
 * length of the user's text, and cut the answer down to a reply that names its reviewer. The
 * configuration is read from the settings at each request, so a changed setting counts from the
 * next one on.
 */
import { dirname } from 'node:path';
import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { Settings } from '../../../shared/settings/records';
import type { WindowEventsOut } from '../../app/requests';
import type {
  CompleteTextRequest,
  CompleteTextResult,
  ToolLoopRequest,
  ToolLoopResult,
} from '../../models/calls/records';
import type { TerminalModels } from '../modelGateway';
import type { AutopilotLog } from './autopilotLog';

/**
 * As `readAutopilotConfig` fills it, each field has a value, and `maxAnswers` is a whole number of
 * at least 0.
 */
export interface AutopilotConfig {
  allowAutoDeny: boolean;
  requireOsSandbox: boolean;
  tier: string;
  maxAnswers: number;
}

/**
 * A model's failure comes as `ok: false` with `error`, so `ok` has to be looked at before `text`.
 */
export interface ReviewerReply {
  ok: boolean;
  text?: string;
  error?: string;
  /** Provider and model, joined by "/". */
  reviewer: string;
  latencyMs: number;
}

export type ToolLoopReply = ReviewerReply &
  Pick<ToolLoopResult, 'steps' | 'finishedByTool' | 'toolsUnsupported'>;

/** What the Autopilot is given to work with. */
export interface AutopilotServices {
  getConfig(): AutopilotConfig;
  complete(request: CompleteTextRequest): Promise<ReviewerReply>;
  runToolLoop(request: ToolLoopRequest): Promise<ToolLoopReply>;
  record(entry: AutopilotEntry): void;
  /** Where it may keep what has to outlast the application; without a folder nothing does. */
  dataFolder: string | undefined;
  onDecisionCreated(decision: UserDecision): void;
}

export interface AutopilotServicesParts {
  models: TerminalModels;
  getSettings(): Settings;
  log: Pick<AutopilotLog, 'append' | 'getPath'>;
  windows: Pick<WindowEventsOut, 'broadcastToAllWindows'>;
  onDecisionCreated(decision: UserDecision): void;
}

export function autopilotServices(parts: AutopilotServicesParts): AutopilotServices {
  const { models, getSettings, log, windows, onDecisionCreated } = parts;
  return {
    getConfig: () => readAutopilotConfig(getSettings()),
    complete: async (request) => {
      // A call that rejects skips the log line and reaches the caller; only an answer with `ok:
      // false` is logged as an error.
      const answer = await models.completeText(request);
      const sent = `sent ${request.userText.length} chars to ${reviewerOf(answer)}`;
      logAnswer(`${sent} tier=${request.tier}`, answer, `reply in ${answer.latencyMs}ms`);
      return replyOf(answer);
    },
    runToolLoop: async (request) => {
      const answer = await models.runToolLoop(request);
      const { steps, finishedByTool, toolsUnsupported } = answer;
      const size = `${request.userText.length} chars, maxSteps=${request.maxSteps}`;
      const sent = `tool-loop (${size}) via ${reviewerOf(answer)} tier=${request.tier}`;
      // Without a step count the log says 1, while the reply below keeps it undefined.
      logAnswer(sent, answer, `ok in ${answer.latencyMs}ms (steps=${steps ?? 1})`);
      return { ...replyOf(answer), steps, finishedByTool, toolsUnsupported };
    },
    record: (entry) => recordEntry(entry, log, windows),
    dataFolder: dirname(log.getPath()),
    onDecisionCreated,
  };
}

/**
 * The report comes before the windows. `AutopilotLog.append` catches its own write errors, so the
 * windows hear of an entry even when the file could not be written.
 */
export function recordEntry(
  entry: AutopilotEntry,
  log: Pick<AutopilotLog, 'append'>,
  windows: AutopilotServicesParts['windows'],
): void {
  const { kind, outcome, sessionId, reviewer, reason } = entry;
  console.log(`[Autopilot] ${kind} ${outcome} session=${sessionId} reviewer=${reviewer}: ${reason}`);
  log.append(entry);
  windows.broadcastToAllWindows('onAutopilotEntry', entry);
}

/**
 * Nothing but a real `true` turns a switch on; the string "true" leaves it off.
 */
export function readAutopilotConfig(settings: Settings): AutopilotConfig {
  const setting = (name: string) => settingAt(settings, 'experimental', name);
  // NaN stands for a setting that is missing or null, since `Number(null)` would give 0 and allow
  // no answers. It ends as 3, like text that is no number; 2.7 becomes 2 and -4 becomes 0.
  const maxAnswers = Number(setting('autopilot_max_answers') ?? Number.NaN);
  return {
    allowAutoDeny: setting('autopilot_allow_auto_deny') === true,
    requireOsSandbox: setting('autopilot_require_os_sandbox') === true,
    tier: String(setting('autopilot_tier') || 'medium'),
    maxAnswers: Number.isFinite(maxAnswers) ? Math.max(0, Math.floor(maxAnswers)) : 3,
  };
}

const reviewerOf = ({ provider, model }: CompleteTextResult) => `${provider}/${model}`;

function replyOf(answer: CompleteTextResult): ReviewerReply {
  const { ok, text, error, latencyMs } = answer;
  return { ok, text, error, latencyMs, reviewer: reviewerOf(answer) };
}

/**
 * `success` is the end of the line for a good answer, for example "sent 120 chars to p/m
 * tier=medium -> reply in 800ms"; a failed one ends in its error instead.
 */
function logAnswer(sent: string, answer: CompleteTextResult, success: string): void {
  console.log(`[Autopilot] ${sent} -> ${answer.ok ? success : `error: ${answer.error}`}`);
}
