/** An instruction that an agent was given. */
export interface ContextInstruction {
  id: string;
  at: string;
  source: 'autopilot' | 'user' | 'handover';
  /** "unknown_user_input": the user has submitted something whose text is not kept. */
  kind: 'work' | 'clarification' | 'unknown_user_input';
  /** The beginning of what was said. */
  text: string;
  delivery: 'prepared' | 'sent' | 'confirmed' | 'uncertain' | 'superseded' | 'cancelled';
  generation: string;
  inputRevision: number;
}

/** What one turn of an agent has brought. */
export interface ContextResult {
  id: string;
  at: string;
  generation: string;
  outcome: 'completed' | 'partial' | 'question' | 'cancelled';
  summary: string;
  /** The line that shows a passed check. */
  evidence?: string;
  checks?: VerificationCheck[];
  verified: boolean;
}

/** A check that an agent's text tells of. */
export interface VerificationCheck {
  /** Such as "unit" or "build"; "general" when the text does not say. */
  scope: string;
  status: 'passed' | 'failed' | 'skipped';
  passedCount?: number;
  totalCount?: number;
  evidence: string;
}
