import type { AgentType, PtyStatus } from '../../../../shared/terminals/records';
import type { DetectedStatus } from '../detectedStatus';
import { COMPLETED_PATTERNS, WAITING_INPUT_PATTERNS } from './screenState';

const TAIL_LINES = 12;
const SNIPPET_LINES = 4;
/** A shell's prompt, such as "ada@desk:~/app$" or PowerShell's "PS C:\app>". A percentage is none, nor is "</html>". */
const SHELL_PROMPT_RE = /(?:[$#❯➜]|[^\d\s]%|\bPS \S+:\\[^<>"|]*>+)$/u;

export interface QuietProgram {
  agentType: AgentType;
  status: PtyStatus;
  rows: readonly string[];
  /** It wrote more than a few characters since it was last found waiting. */
  hadSignificantOutput: boolean;
  /** The completion line that counted last; it does not count again. */
  lastCompletedSignature: string;
}

export type QuietVerdict = DetectedStatus & { completedLine?: string };

/** Guesses what a program that tells nothing about itself is doing once it has gone quiet. */
export function judgeQuietProgram(program: QuietProgram): QuietVerdict | undefined {
  const { agentType, status, lastCompletedSignature } = program;
  if (status === 'needs_attention') return undefined;
  const tail = program.rows
    .map((row) => row.trim())
    .filter((line) => line !== '')
    .slice(-TAIL_LINES);
  const snippet = tail.slice(-SNIPPET_LINES).join(' | ');
  const isAgent = agentType !== 'shell';

  if (status === 'running' && isAgent) {
    const completedLine = tail.find((line) => COMPLETED_PATTERNS.some((pattern) => pattern.test(line)));
    if (completedLine !== undefined && completedLine !== lastCompletedSignature)
      return { status: 'completed', reason: 'Agent finished task', snippet, completedLine };
  }
  if (status === 'completed') return undefined;

  const waiting = { status: 'waiting_input', snippet: snippet || 'Ready for input' } as const;
  const tailText = tail.join('\n');
  const isAtShellPrompt = !isAgent && SHELL_PROMPT_RE.test(tailText);
  if (isAtShellPrompt || WAITING_INPUT_PATTERNS.some((pattern) => pattern.test(tailText)))
    return { ...waiting, reason: 'Agent is ready for user input' };
  if (program.hadSignificantOutput && isAgent)
    return { ...waiting, reason: 'Agent output settled — ready for input' };
  return undefined;
}
