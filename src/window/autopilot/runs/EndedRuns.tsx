/*
 * Shows a line with a button to the report for each run that is no longer running and has ended
 * since this component was mounted.
 */
import { useAtomValue } from 'jotai';
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../../shared/language';
import { AutopilotGoalBadge, Button } from '../../../ui';
import { useAutopilot } from '../state/context';
import { showReport } from '../state/dialog';
import { goalRunsAtom } from '../state/lists';
import './ActiveRuns.css';
import { RunStatus } from './runMarks';

/** Goals that have ended before the user's eyes: without a word, only their card would be gone. */
export function EndedRuns() {
  const { store } = useAutopilot();
  // Date.now is passed, not called, so React calls it once for the first render and keeps that
  // moment. Mounting again sets a new moment and drops the earlier lines.
  const [openedAt] = useState(Date.now);
  // A date that cannot be parsed gives NaN, and no comparison with NaN holds, so such a run is
  // left out.
  const ended = useAtomValue(goalRunsAtom).filter(
    ({ status, endedAt = '' }) => status !== 'running' && Date.parse(endedAt) >= openedAt,
  );
  return ended.map((run) => (
    <div
      key={run.id}
      role="status"
      className="ended-run autopilot-line"
      data-testid={`ended-goal-${run.tag}`}
    >
      <AutopilotGoalBadge tag={run.tag} colorKey={run.colorKey} />
      <RunStatus run={run} />
      <span className="autopilot-name">{run.goal}</span>
      <Button size="small" icon={<FileText />} onClick={() => showReport(store, run.id)}>
        {say('Open report')}
      </Button>
    </div>
  ));
}
