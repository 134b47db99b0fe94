/*
 * Renders a page with two panels: terminal statuses in each form they are drawn in, and the marks
 * of agents and goal runs. The rows come from the two lists below and from the shared colour
 * palette, so a colour added to the palette appears here by itself.
 */
import { createRoot } from 'react-dom/client';
import { AUTOPILOT_COLOR_PALETTE } from '../../shared/autopilot/colors';
import type { AgentType, PtyStatus } from '../../shared/terminals/records';
import { AgentMark, AgentPill, AutopilotGoalBadge, StatusGlyph, TerminalStatus } from '..';
import './gallery.css';

/**
 * The type checks that each entry is a valid status, not that the list is complete: a new status
 * has to be added by hand. Each gives three cells, for the glyph, the full and the compact form,
 * matching the three grid columns.
 */
const STATUSES: PtyStatus[] = [
  'starting',
  'running',
  'waiting_permission',
  'needs_attention',
  'waiting_input',
  'completed',
  'unknown',
  'agent_exited',
  'exited',
];
const AGENTS: AgentType[] = ['pi', 'codex', 'claude', 'agy', 'shell'];

// Badges are numbered from their place in the palette, so index 2 becomes "G3", the one drawn with
// a pending count.
createRoot(document.getElementById('root') as HTMLElement).render(
  <main className="gallery" style={{ gridTemplate: '357px 94px / 556px' }}>
    <section className="gallery-panel">
      <h2>States: shape first, then motion, then colour</h2>
      <div
        style={{ display: 'grid', gridTemplateColumns: '40px 146px 30px', rowGap: 11, alignItems: 'center' }}
      >
        {STATUSES.map((status) => [
          <StatusGlyph key={status} status={status} size={20} />,
          <span key={`${status}-full`}>
            <TerminalStatus status={status} />
          </span>,
          <TerminalStatus key={`${status}-compact`} status={status} compact />,
        ])}
      </div>
    </section>
    <section className="gallery-panel">
      <h2>Agents and goal runs</h2>
      <div className="gallery-row" style={{ gap: 8, marginBottom: 9 }}>
        {AGENTS.map((agent) => (
          <span key={agent} className="gallery-row" style={{ marginRight: 11, gap: 7 }}>
            <AgentMark agent={agent} />
            <AgentPill agent={agent} />
          </span>
        ))}
      </div>
      <div className="gallery-row" style={{ gap: 8 }}>
        {AUTOPILOT_COLOR_PALETTE.map(({ key }, index) => (
          <AutopilotGoalBadge
            key={key}
            tag={`G${index + 1}`}
            colorKey={key}
            compact
            pendingCount={index === 2 ? 1 : 0}
          />
        ))}
        <AutopilotGoalBadge tag="G1" colorKey="indigo" participantState="working" />
      </div>
    </section>
  </main>,
);
