export interface AttentionVerdict {
  blocked: boolean;
  summary: string;
}

/** Asks a model whether the program on this screen waits for the user's answer. */
export type AttentionAdvisor = (rows: readonly string[]) => Promise<AttentionVerdict | undefined>;
