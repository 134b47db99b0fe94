/*
 * Lets the user choose a model tier, preview the captured text and ask for a summary of it. State
 * is read from the atom of the `AgentResult` and changes go back through its methods, so the
 * component keeps none of its own. Provider and model come from the settings for the chosen tier,
 * and the user sees them before anything is sent.
 */
import { useAtomValue } from 'jotai';
import { Sparkles } from 'lucide-react';
import { isModelTier, MODEL_TIERS } from '../../shared/agents/modelTiers';
import { t } from '../../shared/language';
import type { ResultSnapshot, ResultSummary } from '../../shared/terminals/results';
import { Button, Choice, Disclosure, Excerpt, Message } from '../../ui';
import { modelProfilesAtom } from '../state/settings';
import type { AgentResult } from './agentResult';

/** Says what would go to which model, and shows what that model made of it. */
export function ActivitySummary({ result, snapshot }: { result: AgentResult; snapshot: ResultSnapshot }) {
  const { tier, work, summary, hasNewOutput } = useAtomValue(result.stateAtom);
  const profiles = useAtomValue(modelProfilesAtom);
  // Looked up anew on each render, so a changed profile shows at once in the note on what goes
  // where.
  const { provider, model } = profiles[tier];
  const offer = summary ? t('handover.refreshSummary') : t('handover.generateSummary');
  // While `work` is set, the choice is locked and the button shows as busy, so the tier cannot
  // change under a running summary. `isModelTier` narrows the plain string of the choice before it
  // is passed on.
  return (
    <>
      <Choice
        autoFocus
        label={t('handover.reviewer')}
        note={t('handover.summaryDisclosure', { provider, model })}
        value={tier}
        disabled={!!work}
        onChange={(chosen) => isModelTier(chosen) && result.chooseTier(chosen)}
      >
        {MODEL_TIERS.map((name) => (
          <option key={name} value={name}>
            {`${name} · ${profiles[name].provider} / ${profiles[name].model}`}
          </option>
        ))}
      </Choice>
      <Disclosure title={t('handover.contextPreview')}>
        <Excerpt>{snapshot.text}</Excerpt>
      </Disclosure>
      <div className="agent-result-model">
        <Button look="primary" icon={<Sparkles />} busy={!!work} onClick={() => result.summarize()}>
          {work ? t('handover.summarizing') : offer}
        </Button>
      </div>
      {summary && <Summary summary={summary} isStale={summary.stale || !!hasNewOutput} />}
    </>
  );
}

/**
 * `isStale` joins two causes: the summary is marked stale itself, or the agent has produced new
 * output since.
 */
function Summary({ summary, isStale }: { summary: ResultSummary; isStale: boolean }) {
  // The excerpts serve as React keys below, which must be unique. A `Set` keeps the first of each
  // in order, so `a, b, a` becomes `a, b`.
  const evidence = [...new Set(summary.evidence)];
  return (
    <section className="agent-result-summary">
      <dl>
        <dt>{t('handover.task')}</dt>
        <dd>{summary.task}</dd>
        <dt>{t('handover.progress')}</dt>
        <dd>{summary.progress}</dd>
        <dt>{t('handover.needsUser')}</dt>
        <dd>{summary.needsUser}</dd>
        <dt>{t('handover.unverified')}</dt>
        <dd>{summary.unverified}</dd>
      </dl>
      <p className="agent-result-note">
        {[t('handover.aiSummary'), summary.reviewer, summary.tier].join(' · ')}
      </p>
      {isStale && <Message tone="ask">{t('handover.stale')}</Message>}
      <Disclosure title={t('handover.evidence')}>
        {evidence.length === 0 && <p className="agent-result-note">{t('handover.noEvidence')}</p>}
        {evidence.map((excerpt) => (
          <blockquote key={excerpt}>{excerpt}</blockquote>
        ))}
      </Disclosure>
    </section>
  );
}
