import type { ReactNode } from 'react';
import './Empty.css';

interface EmptyStageProps {
  heading: ReactNode;
  /** One sentence. */
  children?: ReactNode;
  /** One large primary button. */
  action?: ReactNode;
}

/** A whole stage without content: the winking terminal, what is missing, and the way to it. */
export function EmptyStage({ heading, children, action }: EmptyStageProps) {
  return (
    <div className="ui-empty-stage">
      <WinkingTerminal />
      <h2>{heading}</h2>
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}

/** A list without entries: one muted sentence. */
export function EmptyNote({ children }: { children: ReactNode }) {
  return <div className="ui-empty-note">{children}</div>;
}

/** Prompt and cursor as eyes. */
function WinkingTerminal() {
  return (
    <svg width="112" height="80" viewBox="0 0 112 80" aria-hidden="true" className="ui-winking-terminal">
      <rect x="0.5" y="0.5" width="111" height="79" rx="7.5" className="ui-winking-frame" />
      <path d="M1 17h110" className="ui-winking-bar" />
      <circle cx="10.5" cy="9" r="2" />
      <circle cx="18" cy="9" r="2" />
      <circle cx="25.5" cy="9" r="2" />
      <path d="m36.5 32.5 9.5 7.5-9.5 7.5M46.5 58.5c5 5 14 5 19 0" className="ui-winking-face" />
      <rect x="65" y="31" width="9" height="18" className="ui-winking-cursor" />
    </svg>
  );
}
