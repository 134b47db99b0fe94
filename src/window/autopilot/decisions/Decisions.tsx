import { useAtom, useAtomValue } from 'jotai';
import { type MouseEvent, useEffect, useRef } from 'react';
import { t } from '../../../shared/language';
import { Excerpt, Message, useWhenGone } from '../../../ui';
import { showNotificationDrawerAtom, totalPendingAutopilotDecisionsAtom } from '../../frame/cells';
import { isFocusLost } from '../../frame/focus';
import { activeSessionIdAtom } from '../../state/cells';
import { useAutopilot } from '../state/context';
import { isAutopilotOpenAtom } from '../state/dialog';
import { decisionsAtom, goalDecisionsAtom } from '../state/lists';
import { useOpenTerminal } from '../state/useOpenTerminal';
import { AutopilotDecisionCard } from './AutopilotDecisionCard';
import { AutopilotGoalDecisionCard } from './AutopilotGoalDecisionCard';
import { type CardPlace, lostAnswerAtom } from './answers';
import './Decisions.css';

/** What one run waits for, under its card in the dialog. */
export function RunDecisions({ goalRunId }: { goalRunId: string }) {
  return (
    <div className="decisions-in-dialog" onClickCapture={dropSecondClick}>
      <Cards place="dialog" goalRunId={goalRunId} />
    </div>
  );
}

/** All that waits for the user, in the alerts drawer. */
export function AllDecisions() {
  const count = useAtomValue(totalPendingAutopilotDecisionsAtom);
  useTerminalAfterLast(count);
  return (
    <>
      <LostAnswer place="drawer" />
      {count > 0 && (
        <section
          className="decisions-in-drawer"
          data-testid="drawer-autopilot-decisions"
          onClickCapture={dropSecondClick}
        >
          <h3>{t('autopilot.decision.drawerTitle', { count })}</h3>
          <Cards place="drawer" />
        </section>
      )}
    </>
  );
}

/** After the first half of a double click, the next card may stand under the pointer. */
function dropSecondClick(event: MouseEvent): void {
  if (event.detail < 2) return;
  event.preventDefault();
  event.stopPropagation();
}

/** When the last card has taken the focus with it, the keyboard returns to the terminal. */
function useTerminalAfterLast(count: number): void {
  const { store, widgets } = useAutopilot();
  const before = useRef(count);
  useEffect(() => {
    const sessionId = store.get(activeSessionIdAtom);
    if (before.current > 0 && count === 0 && sessionId && isFocusLost()) widgets.focus(sessionId);
    before.current = count;
  }, [count, store, widgets]);
}

function Cards({ place, goalRunId }: { place: CardPlace; goalRunId?: string }) {
  const openTerminal = useOpenTerminal(place === 'dialog' ? isAutopilotOpenAtom : showNotificationDrawerAtom);
  const isShown = (decision: { goalRunId?: string }) => !goalRunId || decision.goalRunId === goalRunId;
  const ofGoals = useAtomValue(goalDecisionsAtom).filter(isShown);
  const ofAgents = useAtomValue(decisionsAtom).filter(isShown);
  return (
    <>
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
    </>
  );
}

/** Says that an answer came too late, and keeps what was typed for it, until its place is closed. */
export function LostAnswer({ place, className }: { place: CardPlace; className?: string }) {
  const [lost, setLost] = useAtom(lostAnswerAtom);
  const dismiss = () => setLost((known) => (known?.place === place ? null : known));
  useWhenGone(dismiss);
  if (lost?.place !== place) return null;
  return (
    <Message tone="err" className={className} onDismiss={dismiss}>
      {lost.error}
      {lost.text && <Excerpt className="decision-lost-text">{lost.text}</Excerpt>}
    </Message>
  );
}
