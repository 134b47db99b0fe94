/*
 * Draws one step's verdict as a box with a glyph chosen by state, a title, a status line with its
 * verdict in bold, and the buttons passed as children.
 */
import { CircleCheck, CircleDashed, OctagonX } from 'lucide-react';
import type { ReactNode } from 'react';
import { Spinner } from '../../ui';

export type GateState = 'pending' | 'testing' | 'pass' | 'fail';

interface GateBoxProps {
  state: GateState;
  title: string;
  /** Begins with its verdict, such as "PASS · ". */
  line: string;
  testId: string;
  children: ReactNode;
}

/** Whether a step is done, and the buttons that lead there. */
export function GateBox({ state, title, line, testId, children }: GateBoxProps) {
  // "PASS · Ready" splits at 4 into a bold "PASS" and " · Ready". Without a separator indexOf
  // gives -1, which becomes 0, and the whole line stays plain.
  const verdictEnd = Math.max(0, line.indexOf(' · '));
  return (
    <div className="setup-gate" data-state={state} data-testid={testId}>
      {GLYPHS[state]}
      <div>
        <h4>{title}</h4>
        <p role="status">
          <strong>{line.slice(0, verdictEnd)}</strong>
          {line.slice(verdictEnd)}
        </p>
      </div>
      {children}
    </div>
  );
}

const GLYPHS: Record<GateState, ReactNode> = {
  pending: <CircleDashed size={16} />,
  testing: <Spinner />,
  pass: <CircleCheck size={16} />,
  fail: <OctagonX size={16} />,
};
