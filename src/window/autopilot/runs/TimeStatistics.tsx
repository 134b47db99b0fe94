/*
 * Shows a run's totals as four figures, followed by a table with one row for each participant. The
 * times arrive already measured in the run and its participants, so this code only formats them
 * and adds nothing up. Words from a stored run pass through nameOf and factsOf, which keep an
 * unknown one readable. Headings and cells are matched by their position alone.
 */
import { Clock } from 'lucide-react';
import type { ReactNode } from 'react';
import type { GoalParticipant, HealthCheck } from '../../../shared/autopilot/goalRuns';
import { t } from '../../../shared/language';
import { PARTICIPANT_STATE_KEY, Tag } from '../../../ui';
import { factsOf, nameOf, type WordFacts } from '../marks';
import { formatDuration, formatSeconds } from '../times';
import { RunDuration, type RunProps } from './runMarks';
import { Section } from './Section';

/**
 * Each word is the end of a label key: "Agent" becomes autopilot.reports.colAgent. The order must
 * match the cells in Row, since nothing else ties a heading to its column; a new column needs a
 * change in both places and a label.
 */
const COLUMNS = ['Agent', 'Worktree', 'State', 'Working', 'Autopilot', 'UserWait', 'Idle', 'Dispatches'];

/**
 * The type demands an entry for each known status. A stored status outside it still gets a tag,
 * with the raw word as its name and no tone.
 */
const VERDICTS: Record<HealthCheck['status'], WordFacts> = {
  working: { labelKey: 'autopilot.reports.watchdogWorking', tone: 'ok' },
  actually_idle: { labelKey: 'autopilot.reports.watchdogActuallyIdle', tone: 'run' },
  blocked_prompt: { labelKey: 'autopilot.reports.watchdogBlockedPrompt', tone: 'ask' },
  stalled: { labelKey: 'autopilot.reports.watchdogStalled', tone: 'ask' },
};

/** Where a run's time went. */
export function TimeStatistics({ run }: RunProps) {
  return (
    <Section name="time-stats" icon={<Clock />} title={t('autopilot.reports.timeStatsTitle')}>
      <dl className="report-figures">
        <Figure label={t('autopilot.reports.kpiTotalTime')}>
          <RunDuration run={run} />
        </Figure>
        <Figure label={t('autopilot.reports.kpiReviewerCalls')}>{run.reviewerCalls}</Figure>
        <Figure label={t('autopilot.reports.kpiReviewerTime')}>{formatSeconds(run.reviewerLatencyMs)}</Figure>
        <Figure label={t('autopilot.reports.kpiCommands')}>{run.commands.length}</Figure>
      </dl>
      <div className="report-times">
        <table>
          <thead>
            <tr>
              {COLUMNS.map((column) => (
                <th key={column}>{t(`autopilot.reports.col${column}`)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {run.participants.map((participant) => (
              <Row key={participant.sessionId} participant={participant} />
            ))}
          </tbody>
        </table>
      </div>
    </Section>
  );
}

/**
 * Takes children and not a plain value, so that a component such as RunDuration can stand where
 * the other figures have a number or text. A figure of 0 is shown as 0.
 */
function Figure({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt className="autopilot-note">{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

function Row({ participant }: { participant: GoalParticipant }) {
  const { title, agentType, worktreeLabel, state, healthCheck } = participant;
  // Stays undefined for a participant without a health check, and then the cell shows the state
  // alone. A verdict therefore implies a health check, which is why its summary can be read below
  // without another test.
  const verdict = healthCheck && factsOf(VERDICTS, healthCheck.status);
  // The state goes through nameOf because an older run may hold a word without a label; it is then
  // shown as stored. A missing worktree becomes a dash, so the later cells keep their columns.
  return (
    <tr>
      <td>
        <b>{title}</b> ({agentType})
      </td>
      <td>{worktreeLabel || '—'}</td>
      <td>
        <div>{nameOf(PARTICIPANT_STATE_KEY, state)}</div>
        {verdict && (
          <Tag tone={verdict.tone} tooltip={healthCheck.summary}>
            {`${t('autopilot.reports.watchdogLabel')}: ${verdict.name}`}
          </Tag>
        )}
      </td>
      <td>{formatDuration(participant.workingMs)}</td>
      <td>{formatDuration(participant.waitingAutopilotMs)}</td>
      <td>{formatDuration(participant.waitingUserMs)}</td>
      <td>{formatDuration(participant.idleMs)}</td>
      <td>{participant.dispatchCount}</td>
    </tr>
  );
}
