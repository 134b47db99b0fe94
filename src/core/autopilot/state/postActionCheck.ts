import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';

/** What an action leaves behind for the look, a little later, whether it has had an effect. */
export interface PostActionCheck {
  /** The terminal's `inputSeq` at the action: any newer input voids the check. */
  seq: number;
  kind: AutopilotEntry['kind'];
  decision: 'approve' | 'deny' | 'answer' | 'keys' | 'clarification';
  /** Of a permission: its question, and the signature of its request. */
  question?: string;
  requestSig?: string;
  typedAnswer?: string;
  /** One line, for the recovery's model and for the user. */
  actionSummary: string;
  baselineWorkSeq: number;
  instructionId?: string;
  clarificationId?: string;
  /** The participant's epoch after the action was reported. */
  fsmEpoch?: number;
}
