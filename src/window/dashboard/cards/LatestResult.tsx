/*
 * Shows an agent's last report, as a model's summary when one has been made and as the agent's
 * excerpt otherwise, with a closing line that names the source. LatestResult gets the summary and
 * the state of its making from useSummary, and offers the full text in a disclosure where there is
 * one. Artifacts lists what the result points to and opens it through the core, with an error
 * state of its own that leaves the rest of the card alone.
 */
import { File, GitPullRequest, Sparkles } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import type {
  AgentDashboardRow,
  DashboardArtifact,
  DashboardResult,
} from '../../../shared/terminals/dashboard';
import type { ResultSummary } from '../../../shared/terminals/results';
import { Button, CardPart, Disclosure, Excerpt, Message, Working } from '../../../ui';
import { useDashboard } from '../services';
import { useSummary } from '../summaries/useSummary';
import { hasMeaningfulNote, timeOfDay } from './cardTexts';

interface LatestResultProps {
  row: AgentDashboardRow;
  result: DashboardResult;
}

/** What the agent reported last, in its own words or in the model's, and always with whose they are. */
export function LatestResult({ row, result }: LatestResultProps) {
  const { made, progress, isOffered, mustWait, start } = useSummary(row, 'reply');
  const summary = made?.summary;
  // This text stands beside the reviewer's name as well, so a summary of a partial result still
  // says that its evidence is partial.
  const evidence = result.partial ? t('dashboard.partialEvidence') : t('dashboard.agentReported');
  return (
    <CardPart data-testid="dashboard-result">
      <div className="dashboard-line agent-card-result-line">
        <h4>{t('dashboard.latestResult')}</h4>
        <div className="dashboard-actions">
          {isOffered && (
            <Button look="plain" size="small" icon={<Sparkles />} disabled={mustWait} onClick={start}>
              {t('dashboard.summarizeNow')}
            </Button>
          )}
          <time className="dashboard-note" dateTime={result.capturedAt}>
            {timeOfDay(result.capturedAt)}
          </time>
        </div>
      </div>
      {progress && <Working>{progress}</Working>}
      {summary ? (
        <Summary summary={summary} hasQuestion={!!row.question} />
      ) : (
        <p className="agent-card-excerpt">{result.excerpt}</p>
      )}
      <Artifacts row={row} result={result} />
      <p className="dashboard-note">
        {summary ? `${t('dashboard.aiSummaryBy', { reviewer: summary.reviewer })} · ${evidence}` : evidence}
      </p>
      {result.fullText && (
        <Disclosure title={t('dashboard.rawReport')}>
          <Excerpt>{result.fullText}</Excerpt>
        </Disclosure>
      )}
    </CardPart>
  );
}

/**
 * The needsUser note is left out when the row carries a question, since showing that is up to the
 * follow-up. Notes such as "None." are dropped by hasMeaningfulNote.
 */
function Summary({ summary, hasQuestion }: { summary: ResultSummary; hasQuestion: boolean }) {
  const { progress, needsUser, unverified } = summary;
  // The text of a highlight is also its React key, so duplicates have to go. The Set keeps the
  // first of each in order: ['a', 'b', 'a'] becomes ['a', 'b'].
  const highlights = [...new Set(summary.highlights)];
  return (
    <>
      <p>{progress}</p>
      {highlights.length > 0 && (
        <ul className="agent-card-highlights">
          {highlights.map((highlight) => (
            <li key={highlight}>{highlight}</li>
          ))}
        </ul>
      )}
      {!hasQuestion && hasMeaningfulNote(needsUser) && (
        <p className="agent-card-decision">{t('dashboard.needsDecision', { text: needsUser })}</p>
      )}
      {hasMeaningfulNote(unverified) && <p className="agent-card-unverified">{unverified}</p>}
    </>
  );
}

function Artifacts({ row, result }: LatestResultProps) {
  const { core } = useDashboard().window;
  // One message serves the whole list. Opening any artifact clears it first, so an old failure
  // does not seem to belong to the new attempt.
  const [error, setError] = useState('');
  const open = async ({ kind, value }: DashboardArtifact) => {
    setError('');
    // The core gets the session and result ids along with the artifact's kind and value. A
    // rejected call becomes undefined and is handled below like a refusal.
    const answer = await core
      .openDashboardArtifact(row.sessionId, result.id, kind, value)
      .catch(() => undefined);
    // A refusal with the error 'Gone' shows 'Gone'. A rejected call, or a refusal whose error is
    // missing or empty, shows the general text instead.
    if (!answer?.ok) setError(answer?.error || t('dashboard.artifactUnavailable'));
  };
  return (
    <>
      {result.artifacts.length > 0 && (
        <ul className="agent-card-artifacts">
          {result.artifacts.map((artifact) => (
            <li key={`${artifact.kind}:${artifact.value}`}>
              <Artifact artifact={artifact} onOpen={() => open(artifact)} />
            </li>
          ))}
        </ul>
      )}
      {error && <Message tone="err">{error}</Message>}
    </>
  );
}

function Artifact({ artifact, onOpen }: { artifact: DashboardArtifact; onOpen: () => void }) {
  // Kinds other than 'pull' get the file icon and their bare label. A pull request's label is
  // followed by a note that it was reported.
  const isPull = artifact.kind === 'pull';
  const content = (
    <>
      {isPull ? <GitPullRequest aria-hidden="true" /> : <File aria-hidden="true" />}
      {isPull ? `${artifact.label} · ${t('dashboard.reportedPR')}` : artifact.label}
    </>
  );
  // An artifact that cannot be opened keeps its icon and label but is plain text, so nothing on it
  // can be clicked or focused.
  if (!artifact.openable) return <span className="dashboard-note">{content}</span>;
  return (
    <button
      type="button"
      className="dashboard-link"
      data-testid="dashboard-artifact"
      data-outside-text
      onClick={onOpen}
    >
      {content}
    </button>
  );
}
