/*
 * Draws the card of one agent from its session, its live row and its Autopilot entry. AgentCard
 * looks up the active goal once and hands it to the parts together with its own props. The row may
 * be absent: then Identity and Facts fall back to the session or to placeholder texts, and the
 * follow-up and the result are left out. The buttons lead to the terminal or the Autopilot through
 * the frame actions, and the task recap comes from useSummary.
 */
import { useAtomValue } from 'jotai';
import { Pencil, Sparkles, SquareTerminal, Timer } from 'lucide-react';
import { memo } from 'react';
import { agentProfileOf } from '../../../shared/agents/profiles';
import type { AutopilotEntry } from '../../../shared/autopilot/goalRuns';
import { t } from '../../../shared/language';
import type { AgentDashboardRow } from '../../../shared/terminals/dashboard';
import type { WorkspaceSession } from '../../../shared/workspace';
import {
  AgentMark,
  AutopilotGoalBadge,
  Card,
  CardPart,
  classNames,
  Disclosure,
  IconButton,
  TerminalStatus,
  tooltip,
  Working,
} from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import { type SessionGoal, sessionActiveGoalMapAtom } from '../../frame/cells';
import { hasLoadErrorAtom, showsTerminalPrompt } from '../liveRows';
import { useSummary } from '../summaries/useSummary';
import './AgentCard.css';
import { activityLabel, elapsed, hasExited, timeOfDay } from './cardTexts';
import { FollowUp } from './FollowUp';
import { cardId } from './findCard';
import { LatestResult } from './LatestResult';

interface AgentCardProps {
  session: WorkspaceSession;
  /** Absent until the core has said something of this agent. */
  row: AgentDashboardRow | undefined;
  /**
   * Undefined when the activity map holds nothing for this session.
   */
  entry: AutopilotEntry | undefined;
}

interface PartProps extends AgentCardProps {
  goal: SessionGoal | undefined;
}

/** One agent: who it is, what it needs, what it reported last and what it works on. */
export const AgentCard = memo(function AgentCard(props: AgentCardProps) {
  const { session, row } = props;
  // memo skips a render while session, row and entry keep their identity. The two atoms read here
  // re-render the card on their own, so a changed goal or a load error still reaches it.
  const goal = useAtomValue(sessionActiveGoalMapAtom).get(session.id);
  const isDisconnected = useAtomValue(hasLoadErrorAtom);
  return (
    <Card
      id={cardId(session.id)}
      className={classNames('agent-card', isDisconnected && 'agent-card--disconnected')}
      aria-label={session.title}
      tabIndex={-1}
      data-testid="dashboard-agent"
    >
      <Identity {...props} goal={goal} />
      {row && <FollowUp title={session.title} row={row} />}
      {row?.result && <LatestResult row={row} result={row.result} />}
      <CardPart className="agent-card-foot">
        <Facts {...props} goal={goal} />
        <Activity {...props} goal={goal} />
      </CardPart>
    </Card>
  );
});

function Identity({ session, row, goal }: PartProps) {
  const { openSession, openAutopilot } = useFrameActions();
  // The type that the row reports wins over the one in the session, which serves until a row
  // arrives.
  const agent = row?.agentType ?? session.agentType;
  const model = row?.launchModel
    ? t('dashboard.launchModel', { model: row.launchModel })
    : t('dashboard.unknownModel');
  const description = `${agentProfileOf(agent).name} · ${model}`;
  // FollowUp shows its own terminal button under these same two conditions, so the header leaves
  // its button out then. Change both places together, or a card ends up with two such buttons or
  // with none. Without a row there is no FollowUp, this value is undefined and the header keeps
  // its button.
  const hasButtonBelow = row && (showsTerminalPrompt(row) || hasExited(row));
  return (
    <CardPart className="agent-card-identity">
      <div className="dashboard-line">
        <AgentMark agent={agent} />
        <h3 className="dashboard-cut" {...tooltip(session.title)}>
          {session.title}
        </h3>
        {goal && (
          <AutopilotGoalBadge
            compact
            tag={goal.tag}
            colorKey={goal.colorKey}
            goalText={goal.goalText}
            participantState={goal.participantState}
            onClick={() => openAutopilot(goal.id)}
          />
        )}
        <div className="dashboard-actions">
          <TerminalStatus status={row?.status ?? 'unknown'} />
          {!hasButtonBelow && (
            <IconButton
              label={t('dashboard.openTerminal')}
              icon={<SquareTerminal />}
              onClick={() => openSession(session.id)}
            />
          )}
        </div>
      </div>
      <div className="agent-card-launch dashboard-note">
        <span className="dashboard-cut" {...tooltip(description)}>
          {description}
        </span>
        {row && (
          <span className="agent-card-time" {...tooltip(t('dashboard.runningTime'))}>
            <Timer aria-hidden="true" />
            {elapsed(row.runningMs)}
          </span>
        )}
      </div>
    </CardPart>
  );
}

function Facts({ row, goal }: PartProps) {
  // The edit button passes goal?.id, so for an agent without an active goal the Autopilot is
  // opened with undefined.
  const { openAutopilot } = useFrameActions();
  const recap = useSummary(row, 'task');
  // The first text that is not empty wins: the recap, the preview, the work, then the placeholder.
  // With || an empty string falls through too, so a recap of '' and a preview of 'Fix tests' show
  // 'Fix tests'. The tooltip prefers the preview, so hovering over a recap reveals the task text
  // behind it.
  const task = recap.made?.taskRecap || row?.task?.preview || row?.work || t('dashboard.taskUnknown');
  return (
    <dl className="agent-card-facts">
      <div data-testid="dashboard-task">
        <dt>{t('dashboard.task')}</dt>
        <dd>
          <p {...tooltip(row?.task?.preview || task)}>{task}</p>
          {recap.isOffered && (
            <IconButton
              label={t('dashboard.summarizeTask')}
              icon={<Sparkles />}
              disabled={recap.mustWait}
              onClick={recap.start}
            />
          )}
          {recap.progress && <Working>{recap.progress}</Working>}
        </dd>
      </div>
      <div>
        <dt>{t('dashboard.goal')}</dt>
        <dd>
          <p {...tooltip(goal?.goalText)}>{goal?.goalText || t('dashboard.goalUnset')}</p>
          <IconButton
            label={t('dashboard.editGoals')}
            icon={<Pencil />}
            onClick={() => openAutopilot(goal?.id)}
          />
        </dd>
      </div>
    </dl>
  );
}

function Activity({ row, entry, goal }: PartProps) {
  const { openAutopilot } = useFrameActions();
  const label = activityLabel(row?.autopilotDelivery, entry?.outcome);
  // A delivery or outcome without a label hides the whole disclosure, including the reason,
  // request and answer of an existing entry.
  if (!label) return null;
  return (
    <Disclosure title={`${t('dashboard.autopilotActivity')} · ${label}`} className="agent-card-activity">
      {entry && <p>{[timeOfDay(entry.at), entry.reason].filter(Boolean).join(' · ')}</p>}
      {entry?.request && <p>{entry.request}</p>}
      {entry?.answer && <p>{entry.answer}</p>}
      <button type="button" className="dashboard-link" onClick={() => openAutopilot(goal?.id, 'report')}>
        {t('dashboard.openActivity')}
      </button>
    </Disclosure>
  );
}
