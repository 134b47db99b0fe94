/*
 * Draws one run from its head down to its commands. The parts take the run and decide by its
 * status what to say: a running one gets a stop button, a progress note and any failure of the
 * reviewer, an ended one a follow-up button and what its report holds. The report may be absent,
 * so the parts that read it treat that like an empty list. Whether the chat is open is shared with
 * the surrounding page through chatOpenAtom, while the mark for a copied prompt is local to
 * NextSteps.
 */
import { useAtom } from 'jotai';
import { Check, Copy, MessageSquare, Target, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { GoalReportNextStep } from '../../../shared/autopilot/goalRuns';
import { say, t } from '../../../shared/language';
import { AutopilotGoalBadge, Button, Tag, tooltip, Working } from '../../../ui';
import { handleStartFollowUpGoal } from '../composer/actions';
import { AgentTag, FreedomTags } from '../marks';
import { useAutopilot } from '../state/context';
import { chatOpenAtom } from '../state/dialog';
import { formatDateTime } from '../times';
import { CommandList } from './CommandList';
import { ReviewerFailure, type RunProps, RunStatus, StopButton } from './runMarks';
import { Section } from './Section';
import { TimeStatistics } from './TimeStatistics';

// biome-ignore-start lint/suspicious/noArrayIndexKey: a report is written once; its entries have only their place

const COPIED_MS = 1600;

/** One run as a document. While it runs, only times and commands have something to say. */
export function Report({ run }: RunProps) {
  return (
    <>
      <Head run={run} />
      <Section name="completed" icon={<Check />} title={t('autopilot.reports.completedTitle')}>
        <Completed run={run} />
      </Section>
      <Section name="blocks" icon={<TriangleAlert />} title={t('autopilot.reports.blocksTitle')}>
        <Blocks run={run} />
      </Section>
      <Section name="next-steps" icon={<Target />} title={t('autopilot.reports.nextStepsTitle')}>
        <NextSteps steps={run.report?.nextSteps ?? []} />
      </Section>
      <TimeStatistics run={run} />
      <CommandList commands={run.commands} />
    </>
  );
}

/**
 * Offers Stop while the run is running and a follow-up goal in every other status, stopped and
 * failed ones included.
 */
function Head({ run }: RunProps) {
  const window = useAutopilot();
  const [isChatOpen, setChatOpen] = useAtom(chatOpenAtom);
  // A run that was stopped later still carries the tier of its last passed gates.
  const tier = run.status === 'completed' && run.advancedState?.completionTier;
  // For a run that is not completed, tier is false and matches neither tag. The status reason
  // waits for endedAt because Blocks deals with it while the run is running.
  return (
    <header className="report-head">
      <div className="autopilot-line">
        <AutopilotGoalBadge tag={run.tag} colorKey={run.colorKey} />
        <h3 className="autopilot-name" {...tooltip(run.projectName)}>
          {run.projectName}
        </h3>
        <div className="autopilot-line autopilot-end">
          <Button
            size="small"
            className="report-chat-toggle"
            icon={<MessageSquare />}
            aria-pressed={isChatOpen}
            data-testid="autopilot-report-chat-toggle"
            onClick={() => setChatOpen(!isChatOpen)}
          >
            {t('autopilot.chat.toggle')}
          </Button>
          {run.status === 'running' ? (
            <StopButton run={run} />
          ) : (
            <Button
              look="primary"
              size="small"
              data-testid="autopilot-report-followup-btn"
              onClick={() => handleStartFollowUpGoal(window, run)}
            >
              {t('autopilot.reports.startFollowUpGoal')}
            </Button>
          )}
        </div>
      </div>
      <div className="autopilot-line">
        <RunStatus run={run} />
        {run.mode === 'advanced' && <Tag>ADVANCED</Tag>}
        {tier === 'sandbox_verified' && <Tag tone="ok">VERIFIED</Tag>}
        {tier === 'host_checked' && <Tag tone="ask">HOST-CHECKED</Tag>}
        <FreedomTags run={run} />
      </div>
      <p className="autopilot-goal">{run.goal}</p>
      <p className="autopilot-line autopilot-note report-dates">
        <span>{`${t('autopilot.reports.started')}: ${formatDateTime(run.startedAt)}`}</span>
        {run.endedAt && <span>{`${t('autopilot.reports.ended')}: ${formatDateTime(run.endedAt)}`}</span>}
      </p>
      {run.endedAt && run.statusReason && <p className="report-detail">{run.statusReason}</p>}
    </header>
  );
}

/**
 * The order of the checks matters: first a run still at work, then one whose report is being
 * written, and only then the report itself.
 */
function Completed({ run: { status, reportGenerating, report } }: RunProps) {
  if (status === 'running')
    return <p className="report-detail">{t('autopilot.reports.inProgressSummary')}</p>;
  // Without this step, an ended run would claim to have no completed items while its report is
  // still being written.
  if (reportGenerating) return <Working>{t('autopilot.reports.generating')}</Working>;
  // A missing report and an empty list both lead to the note about no completed items. With an
  // empty list the summary still stands above it.
  return (
    <>
      {report && <p className="autopilot-prose">{report.executiveSummary}</p>}
      {!report?.completed.length && (
        <p className="report-detail">{t('autopilot.reports.noCompletedItems')}</p>
      )}
      {report?.completed.map(({ title, verified, agentTitle, detail, evidence }, place) => (
        <div key={place} className="report-entry">
          <div className="autopilot-line">
            <b>{title}</b>
            <Tag
              tone={verified ? 'ok' : 'idle'}
              tooltip={
                verified
                  ? say("A check in the agent's own terminal confirms this.")
                  : say(
                      'The agent says so; no check in its terminal confirms it. Gates verify the goal as a whole, not single items.',
                    )
              }
            >
              {t(verified ? 'autopilot.reports.verified' : 'autopilot.reports.claimed')}
            </Tag>
            <AgentTag title={agentTitle} />
          </div>
          <p className="report-detail">{detail}</p>
          {evidence && <pre className="autopilot-quote">{evidence}</pre>}
        </div>
      ))}
    </>
  );
}

function Blocks({ run }: RunProps) {
  // While the run is running, a status reason is left to ReviewerFailure. Once the run has ended,
  // Head shows the reason, and this section lists the blocks of the report.
  if (run.status === 'running' && run.statusReason) return <ReviewerFailure run={run} />;
  const blocks = run.report?.blocks ?? [];
  if (blocks.length === 0) return <p className="report-detail">{t('autopilot.reports.noBlocks')}</p>;
  // Only "blocker" is drawn as an error; any other severity gets the milder tone. The same tone
  // colours the tag and, through data-edge, the entry.
  return blocks.map(({ title, severity, agentTitle, detail }, place) => {
    const tone = severity === 'blocker' ? 'err' : 'ask';
    return (
      <div key={place} className="report-entry" data-edge={tone}>
        <div className="autopilot-line">
          <b>{title}</b>
          <Tag tone={tone}>{severity.toUpperCase()}</Tag>
          <AgentTag title={agentTitle} />
        </div>
        <p className="report-detail">{detail}</p>
      </div>
    );
  });
}

/**
 * Lists the steps in the order of the report and offers to copy a step's prompt if it has one.
 */
function NextSteps({ steps }: { steps: GoalReportNextStep[] }) {
  // An object and not a bare number, so that copying the same step again counts as a change and
  // restarts the timer. Copied at 0 ms and again at 1000 ms, the mark stays until 2600 ms; with a
  // number it would go at 1600 ms.
  const [copied, setCopied] = useState<{ place: number } | null>(null);
  // The cleanup stops the old timer when another prompt is copied. Otherwise the first timer would
  // wipe the mark of the second step too early.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(null), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  // The mark is set only after the clipboard has taken the text. A refusal is swallowed by the
  // second handler, so it causes no unhandled rejection and the button just keeps its copy icon.
  const copy = (place: number, text: string) =>
    navigator.clipboard.writeText(text).then(
      () => setCopied({ place }),
      () => {},
    );
  // Has to stay below the hooks. The steps go from none to some when the report arrives, and an
  // earlier return would change the number of hooks between two renders, which React does not
  // allow.
  if (steps.length === 0) return <p className="report-detail">{t('autopilot.reports.noNextSteps')}</p>;
  // The place is compared with ===, so the first step, at place 0, is marked like the others, and
  // with nothing copied no step matches.
  return (
    <ol className="report-steps">
      {steps.map(({ action, targetAgentTitle, suggestedPrompt, rationale }, place) => (
        <li key={place} className="report-entry">
          <div className="autopilot-line">
            <b>{action}</b>
            <AgentTag title={targetAgentTitle} />
            {suggestedPrompt && (
              <Button
                look="plain"
                size="small"
                className="autopilot-end"
                icon={copied?.place === place ? <Check /> : <Copy />}
                onClick={() => copy(place, suggestedPrompt)}
              >
                {t(copied?.place === place ? 'autopilot.reports.copied' : 'autopilot.reports.copyPrompt')}
              </Button>
            )}
          </div>
          <p className="report-detail">{rationale}</p>
          {suggestedPrompt && <pre className="autopilot-quote">{suggestedPrompt}</pre>}
        </li>
      ))}
    </ol>
  );
}

// biome-ignore-end lint/suspicious/noArrayIndexKey: as above
