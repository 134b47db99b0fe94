/*
 * Draws a help button that passes its `panelId` to `handleOpenPanelOverview` from the frame's
 * context, so it throws when drawn where no `FrameActionsProvider` lies above it.
 */
import { CircleHelp } from 'lucide-react';
import { t } from '../../shared/language';
import { IconButton } from '../../ui';
import { useFrameActions } from './actions';

/** Explains the panel in whose heading it stands. */
export function PanelGuideButton({ panelId, testId }: { panelId: string; testId: string }) {
  const { handleOpenPanelOverview } = useFrameActions();
  return (
    <IconButton
      label={t('guides.panelBtn.title')}
      icon={<CircleHelp />}
      data-testid={testId}
      onClick={() => handleOpenPanelOverview(panelId)}
    />
  );
}
