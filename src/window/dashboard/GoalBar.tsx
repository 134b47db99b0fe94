/*
 * Shows how many goal runs are active, how many decisions are pending, and one line for each run.
 * Both numbers come from atoms of the frame, and the buttons open the Autopilot dialog through the
 * frame's actions, so no state is kept here.
 */
import { useAtomValue } from 'jotai';
import { Target } from 'lucide-react';
import { t } from '../../shared/language';
import { AutopilotGoalBadge, Button, classNames } from '../../ui';
import { useFrameActions } from '../frame/actions';
import {
  type ActiveGoalRun,
  activeAutopilotGoalRunsAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../frame/cells';

/** The goals that the Autopilot works towards, and the ways to its dialog. */
export function GoalBar() {
  const { openAutopilot } = useFrameActions();
  const runs = useAtomValue(activeAutopilotGoalRunsAtom);
  // Counted apart from the runs, so pending decisions are still shown when no goal is active.
  const decisions = useAtomValue(totalPendingAutopilotDecisionsAtom);
  // Being off changes the look and the state text alone. The bar and its buttons stay, so a first
  // goal can be set from here.
  const isOff = runs.length === 0;
  // The first argument of openAutopilot is a run's id and the second a part of the dialog, so the
  // activity link passes undefined to reach 'report' without choosing a run. The arrow functions
  // matter: given directly as onClick, openAutopilot would receive the click event as the id.
  return (
    <section
      className={classNames('goal-bar', isOff && 'goal-bar--off')}
      aria-label={t('dashboard.autopilotGoalTitle')}
      data-testid="dashboard-autopilot-goal"
    >
      <header className="dashboard-line">
        <h2>{t('dashboard.autopilotGoalTitle')}</h2>
        <span className="goal-bar-state">
          {isOff
            ? t('dashboard.autopilotNoActiveGoals')
            : t('dashboard.autopilotActiveGoalsSummary', { count: runs.length })}
          {decisions > 0 && (
            <>
              {' · '}
              <b>{t('autopilot.decision.pendingCount', { count: decisions })}</b>
            </>
          )}
        </span>
        <div className="dashboard-actions">
          <button type="button" className="dashboard-link" onClick={() => openAutopilot(undefined, 'report')}>
            {t('dashboard.openActivity')}
          </button>
          <Button size="small" icon={<Target />} onClick={() => openAutopilot()}>
            {t('dashboard.autopilotGoalConfigure')}
          </Button>
        </div>
      </header>
      {runs.map((run) => (
        <GoalLine key={run.id} run={run} />
      ))}
      <p className="dashboard-note">{t('dashboard.autopilotGoalHint')}</p>
    </section>
  );
}

/**
 * One active run with its badge, project and goal. The badge opens the dialog at this very run,
 * unlike the buttons of the bar, which name none. The goal text is also written out beside it,
 * because the badge is compact.
 */
function GoalLine({ run }: { run: ActiveGoalRun }) {
  const { openAutopilot } = useFrameActions();
  // Translated separately from the goal text, so that the number of agents stays outside the span
  // that may be cut short.
  const agents = t('dashboard.autopilotParticipantCount', { count: run.participantCount });
  return (
    <div className="goal-bar-run">
      <AutopilotGoalBadge
        compact
        tag={run.tag}
        colorKey={run.colorKey}
        goalText={run.goalText}
        onClick={() => openAutopilot(run.id)}
      />
      <b>{run.projectName}</b>
      <p>
        <span className="dashboard-cut">{run.goalText}</span>
        {` (${agents})`}
      </p>
    </div>
  );
}
