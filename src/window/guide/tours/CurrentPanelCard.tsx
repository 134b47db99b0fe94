/*
 * Shows the hint that `currentPanelHintIdAtom` names and offers two ways on from it: a closer look
 * at the panel, or the related tour. Both buttons first ask the tours dialog to close and then
 * start the next layer of the guide. With no current hint the card renders nothing.
 */
import { useAtomValue } from 'jotai';
import { ArrowRight } from 'lucide-react';
import { getUiPanelDoc, resolvePanelIdFromString } from '../../../shared/guide/uiCatalog';
import { t } from '../../../shared/language';
import { Button, Card, CardPart, Tag } from '../../../ui';
import { PelmIcon } from '../../identity';
import type { WindowContext } from '../../state/context';
import { CONTEXTUAL_HINTS, hintTexts } from '../hints/contextualHints';
import { currentPanelHintIdAtom } from '../hints/hintChoice';
import { handleOpenPanelOverview, handleShowPanelGuide, startMicroTour } from '../layers';
import { closeToursDialog } from './toursDialog';

/** The hint of the place under the tours dialog, with the ways to learn more of it. */
export function CurrentPanelCard({ window }: { window: WindowContext }) {
  const { store, persona } = window;
  const hintId = useAtomValue(currentPanelHintIdAtom);
  // Stands below the hook, so that hook runs in every render, with or without a hint.
  if (!hintId) return null;
  const hint = CONTEXTUAL_HINTS[hintId];
  const { title, body } = hintTexts(hint, persona);
  // Not every hint needs to have a panel document. Whether one is found decides the button's icon,
  // its label and what `show` opens.
  const panel = getUiPanelDoc(resolvePanelIdFromString(hintId) ?? '', persona);

  // With a document the panel's overview opens by the panel's id; without one the guide falls back
  // to the hint itself, by the hint's id.
  const show = () => {
    closeToursDialog(window);
    if (panel) handleOpenPanelOverview(window, panel.id);
    else handleShowPanelGuide(store, hintId);
  };
  // The tour begins at the step the hint names, not necessarily at its first.
  const walk = () => {
    closeToursDialog(window);
    startMicroTour(store, hint.relatedTourId, hint.relatedTourStartStep);
  };
  return (
    <Card data-testid="guides-current-panel-card" data-panel-hint={hintId}>
      <CardPart className="tours-current">
        <PelmIcon name="pelm-thinking" size={15} />
        <h3>{title}</h3>
        <Tag tone="accent">{t('guides.currentPanel.badge')}</Tag>
        <p>{body}</p>
        <div>
          <Button
            size="small"
            icon={<PelmIcon name={panel ? 'doc-library' : 'pelm-thinking'} />}
            data-testid="guides-current-panel-show-tip"
            onClick={show}
          >
            {t(panel ? 'guides.panelOverview.openBtn' : 'guides.currentPanel.showTip')}
          </Button>
          <Button size="small" data-testid="guides-current-panel-start-tour" onClick={walk}>
            {t('guides.currentPanel.startTour')}
            <ArrowRight />
          </Button>
        </div>
      </CardPart>
    </Card>
  );
}
