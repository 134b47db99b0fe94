import type { AutopilotEntry } from '../../../../shared/autopilot/goalRuns';
import type { TerminalSnapshot } from '../../../terminals/monitor/screen/monitorViews';
import type { TerminalToolState } from '../../operating/toolState';
import type { SharedContext } from '../../state/records';
import type { Review, ReviewEnd, Reviewer } from '../review';

export interface AttentionReview extends Review {
  /** What the prompt says, in short; may be empty. */
  snippet: string;
  snapshot: TerminalSnapshot;
  screenSig: string;
  context: SharedContext;
  /** The question whether the folder is trusted: it comes before any work, and counts against no limit. */
  isTrustPrompt: boolean;
  kind: AutopilotEntry['kind'];
  /** The agent's turn has ended in an error. */
  isAfterError: boolean;
  tools: TerminalToolState;
  by: Reviewer;
}

/** Ends so that the same screen may be reviewed again. */
export function lookAgain({ s }: AttentionReview, end: ReviewEnd): ReviewEnd {
  s.lastAttentionSig = '';
  return end;
}
