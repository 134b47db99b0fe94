import { CircleHelp } from 'lucide-react';
import { t } from '../../shared/language';
import { IconButton } from '../../ui';
import { useHub } from '../page/hubPage';

/** Asks the window's guide to explain a part of this page. A page of its own has no guide. */
export function PanelGuideButton({ id, panel, testId }: { id: string; panel: string; testId: string }) {
  const { window } = useHub();
  if (!window.isFramed) return null;
  return (
    <IconButton
      id={id}
      data-testid={testId}
      label={t('guides.panelBtn.title')}
      icon={<CircleHelp />}
      onClick={() => window.tell({ type: 'torvane:open-panel-guide', panel })}
    />
  );
}
