import type { AgentType, PtyStatus } from '../../../shared/terminals/records';
import type { DetectedStatus } from './detectedStatus';
import { asksForTrust, type ScreenState, TAIL_LINES } from './screen/screenState';
import type { Osc7501Report } from './signals/osc7501';

/** What the sources say at one moment. */
export interface StatusSources {
  agentType: AgentType;
  protocolState: PtyStatus | undefined;
  hookState: PtyStatus | undefined;
  protocolReport: Osc7501Report | undefined;
  screenState: ScreenState | undefined;
  rows: readonly string[];
}

/** The status of an agent that tells about itself, or whose screen can be read; nothing when neither says any. */
export function decideStatus(sources: StatusSources): DetectedStatus | undefined {
  const { screenState, protocolState, hookState } = sources;
  const status = weigh(protocolState ?? hookState, screenState);
  if (!status) return undefined;
  if (status === 'needs_attention' && screenState === 'needs_attention') {
    return asksForTrust(sources.rows.slice(-TAIL_LINES))
      ? { status, reason: 'Review workspace trust', snippet: 'Do you trust the contents of this project?' }
      : {
          status,
          reason: 'Agent is waiting for your selection',
          snippet: selectionSnippet(sources.agentType),
        };
  }
  if (protocolState) return reportedStatus(status, sources.protocolReport);
  const reason = hookState && !screenState ? 'Agent lifecycle hook' : 'Agent terminal controls';
  return { status, reason, snippet: status === 'needs_attention' ? reportText(sources.protocolReport) : '' };
}

/** The status that a report asks for, with the words for it. */
export function reportedStatus(status: PtyStatus, report: Osc7501Report | undefined): DetectedStatus {
  const needsAttention = status === 'needs_attention';
  const reason =
    (needsAttention && BLOCKED_REASONS.get(report?.kind ?? '')) || 'Agent lifecycle event (OSC 7501)';
  return { status, reason, snippet: needsAttention ? reportText(report) : '' };
}

const BLOCKED_REASONS = new Map([
  ['permission', 'Agent blocked on permission (OSC 7501)'],
  ['auth', 'Agent requires authentication (OSC 7501)'],
  ['question', 'Agent is asking a question (OSC 7501)'],
]);

/**
 * Work that the tool reports wins, then a dialog on the screen. A working line wins over an idle state: a prompt
 * that waited in the queue begins without any event.
 */
function weigh(told: PtyStatus | undefined, screen: ScreenState | undefined): PtyStatus | undefined {
  if (told === 'running' || screen === undefined) return told;
  if (screen === 'needs_attention' || told === undefined) return screen;
  const isIdle = told === 'waiting_input' || told === 'completed';
  return isIdle && screen === 'running' ? 'running' : told;
}

function selectionSnippet(agentType: AgentType): string {
  return agentType === 'claude' ? 'Select an option in Claude Code' : 'Select an option in terminal';
}

function reportText(report: Osc7501Report | undefined): string {
  return report?.message ?? report?.title ?? '';
}
