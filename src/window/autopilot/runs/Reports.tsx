/*
 * Sets the history, the report of one run and, if opened, the chat about it side by side. A click
 * on a history entry writes selectedReportIdAtom, and the page reads the run to show from
 * selectedRunAtom. That one run feeds all three parts, so the marked entry, the report and the
 * chat agree.
 */
import { useAtomValue, useSetAtom } from 'jotai';
import { Trash2 } from 'lucide-react';
import { memo } from 'react';
import { t } from '../../../shared/language';
import {
  AutopilotGoalBadge,
  classNames,
  EmptyNote,
  goalColorVariables,
  IconButton,
  tooltip,
} from '../../../ui';
import { AutopilotGoalChatPane } from '../chat/AutopilotGoalChatPane';
import { useAutopilot } from '../state/context';
import { chatOpenAtom, selectedReportIdAtom, selectedRunAtom } from '../state/dialog';
import { goalRunsAtom, hasFinishedRunsAtom } from '../state/lists';
import { handleClearAutopilotGoalHistory } from '../state/requests';
import { Report } from './Report';
import './Reports.css';
import { RunDuration, type RunProps, RunStatus } from './runMarks';

/** All runs, the report of the chosen one, and the chat about it. */
export function Reports() {
  const run = useAtomValue(selectedRunAtom);
  // The hook stands in the condition, not in a branch, so it runs on every render. Without a run
  // there is no chat, even if chatOpenAtom says open; the layout class follows the same value.
  const chatRun = useAtomValue(chatOpenAtom) ? run : undefined;
  // The key on the report's container mounts it anew for another run, so local state such as a
  // copied mark or the number of commands drawn does not carry over. The history lies outside that
  // key and is kept.
  return (
    <div className={classNames('reports', chatRun && 'reports--with-chat')}>
      <History selectedId={run?.id} />
      <div
        key={run?.id}
        className="report"
        style={run && goalColorVariables(run.colorKey)}
        data-testid="autopilot-report-canvas"
      >
        {run ? <Report run={run} /> : <EmptyNote>{t('autopilot.reports.selectPrompt')}</EmptyNote>}
      </div>
      {chatRun && <AutopilotGoalChatPane run={chatRun} />}
    </div>
  );
}

/**
 * Takes the id of the run on show. The button to clear the history appears only when there are
 * finished runs, so a list of running ones has none.
 */
function History({ selectedId }: { selectedId?: string }) {
  const window = useAutopilot();
  const runs = useAtomValue(goalRunsAtom);
  const hasFinishedRuns = useAtomValue(hasFinishedRunsAtom);
  return (
    <nav className="history" aria-label={t('autopilot.reports.history')}>
      <header className="autopilot-bar">
        <h3 className="autopilot-heading autopilot-grow">{t('autopilot.reports.history')}</h3>
        {hasFinishedRuns && (
          <IconButton
            label={t('autopilot.reports.clearHistory')}
            icon={<Trash2 />}
            onClick={() => handleClearAutopilotGoalHistory(window)}
          />
        )}
      </header>
      <div className="history-list">
        {runs.length === 0 && <EmptyNote>{t('autopilot.reports.empty')}</EmptyNote>}
        {runs.map((run) => (
          <HistoryEntry key={run.id} run={run} isSelected={run.id === selectedId} />
        ))}
      </div>
    </nav>
  );
}

/**
 * With memo, choosing another run redraws only the entry that loses the mark and the one that
 * gains it, provided the runs keep their objects.
 */
const HistoryEntry = memo(function HistoryEntry({ run, isSelected }: RunProps & { isSelected: boolean }) {
  // Only the setter is taken, so an entry does not subscribe to the selection and learns of it
  // through isSelected alone.
  const select = useSetAtom(selectedReportIdAtom);
  // The selected entry also carries data-autofocus; on the others undefined removes the attribute,
  // whereas aria-current may properly be written as false.
  return (
    <button
      type="button"
      className="history-entry"
      style={goalColorVariables(run.colorKey)}
      aria-current={isSelected}
      data-autofocus={isSelected || undefined}
      data-testid={`autopilot-report-item-${run.tag}`}
      onClick={() => select(run.id)}
    >
      <span className="history-marks">
        <AutopilotGoalBadge tag={run.tag} colorKey={run.colorKey} />
        <RunStatus run={run} />
      </span>
      <b className="autopilot-name" {...tooltip(run.projectName)}>
        {run.projectName}
      </b>
      <span className="history-goal" data-outside-text>
        {run.goal}
      </span>
      <span className="autopilot-note">
        <RunDuration run={run} /> · {t('autopilot.reports.cmdCount', { count: run.commands.length })}
      </span>
    </button>
  );
});
