import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { TickBox } from '../../../ui';
import { useDashboard } from '../services';
import type { SummaryScope } from './consent';
import { consentAtom, summaryModelAtom } from './summaries';

/** The user's leave to send texts to the model that is named; another model has to ask anew. */
export function ConsentSwitches() {
  const { summaries } = useDashboard();
  const model = useAtomValue(summaryModelAtom);
  const consent = useAtomValue(consentAtom);
  if (!model) return null;
  const tickBox = (scope: SummaryScope, label: string) => (
    <TickBox
      checked={consent[scope] === model}
      onChange={(isTicked) => summaries.toggleAutoSummary(scope, isTicked)}
    >
      {label}
    </TickBox>
  );
  return (
    <div className="dashboard-consents">
      {tickBox('reply', t('dashboard.autoSummary', { model }))}
      {tickBox('task', t('dashboard.autoTaskRecap', { model }))}
    </div>
  );
}
