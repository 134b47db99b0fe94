import { useAtomValue, useSetAtom } from 'jotai';
import { useFrameActions } from '../../frame/actions';
import { showNotificationDrawerAtom } from '../../frame/cells';
import { isAutopilotOpenAtom } from '../state/dialog';
import { decisionsAtom, goalDecisionsAtom } from '../state/lists';
import { AutopilotDecisionCard } from './AutopilotDecisionCard';
import { AutopilotGoalDecisionCard } from './AutopilotGoalDecisionCard';
import './Decisions.css';

/** What waits for the user: in the dialog that of one run, in the alerts drawer all of it. */
export function Decisions({ goalRunId }: { goalRunId?: string }) {
  const { openSession } = useFrameActions();
  const place = goalRunId ? 'dialog' : 'drawer';
  const setPlaceOpen = useSetAtom(goalRunId ? isAutopilotOpenAtom : showNotificationDrawerAtom);
  const isShown = (decision: { goalRunId?: string }) => !goalRunId || decision.goalRunId === goalRunId;
  const ofGoals = useAtomValue(goalDecisionsAtom).filter(isShown);
  const ofAgents = useAtomValue(decisionsAtom).filter(isShown);
  const openTerminal = (sessionId: string) => {
    setPlaceOpen(false);
    openSession(sessionId);
  };
  return (
    <div className={`decisions-in-${place}`}>
      {ofGoals.map((decision) => (
        <AutopilotGoalDecisionCard key={decision.id} decision={decision} place={place} />
      ))}
      {ofAgents.map((decision) => (
        <AutopilotDecisionCard
          key={decision.id}
          decision={decision}
          place={place}
          onOpenTerminal={openTerminal}
        />
      ))}
    </div>
  );
}
