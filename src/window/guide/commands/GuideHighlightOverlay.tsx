/*
 * Draws the ring around the control that the guide points at, with a callout beside it. A
 * `Highlighting` made for the request finds and measures the control and hands each result to the
 * `shown` state; while that is null, nothing is drawn although the search goes on. Dismissing sets
 * `guideHighlightAtom` to null, which takes the overlay off the screen, and the effect's cleanup
 * then stops the search.
 */
import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { getUiComponentDoc, textKeysOf } from '../../../shared/guide/uiCatalog';
import { t } from '../../../shared/language';
import { Button } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { ComponentKeys } from '../ComponentKeys';
import { isRunningAtom } from '../chat/cells';
import { useEscape, useLayerKeys } from '../keys';
import { type GuideHighlightRequest, guideHighlightAtom, handleGuideStepDone } from '../layers';
import { sameMeasuredTarget } from '../pointing/geometry';
import { GuideCard, Ring, useCardPlace } from '../pointing/Spotlight';
import { TopLayer } from '../pointing/TopLayer';
import './GuideHighlightOverlay.css';
import { type Highlighted, Highlighting } from './highlighting';

const CARD_WIDTH = 340;

interface OverlayProps {
  window: WindowContext;
  hub: HubLink;
  request: GuideHighlightRequest;
}

/** The ring and the callout of one highlight. The control can be used through them. */
export function GuideHighlightOverlay({ window, hub, request }: OverlayProps) {
  const [shown, setShown] = useState<Highlighted | null>(null);
  // The initializer makes one `Highlighting` for the life of this component, so later props do not
  // reach it. A new request needs a new mount, which the key set by the parent provides.
  const [highlighting] = useState(
    () =>
      new Highlighting(window, hub, request, (next) =>
        setShown((held) => (isSame(held, next) ? held : next)),
      ),
  );
  useEffect(() => {
    highlighting.start();
    return () => highlighting.stop();
  }, [highlighting]);

  // One that cannot be seen ends too, but leaves the key to whom it was meant for.
  useLayerKeys(({ key }) => !shown && key === 'Escape' && window.store.set(guideHighlightAtom, null));

  // Stands after the hooks, which have to run while the control is still being looked for.
  if (!shown) return null;
  return (
    <TopLayer kind="highlight" onPlaced={(_, hasChanged) => hasChanged && highlighting.measureSoon()}>
      <div popover="manual" role="presentation" className="pi-highlight-root" data-top-layer-guide="true">
        <Ring
          target={shown.target}
          look="highlight"
          data-testid="pi-live-highlight-ring"
          data-component-id={request.componentId}
        />
        <Callout window={window} request={request} {...shown} />
      </div>
    </TopLayer>
  );
}

/**
 * Of the meta only the label is compared; a different section alone does not replace what is held.
 */
const isSame = (one: Highlighted | null, other: Highlighted | null) =>
  sameMeasuredTarget(one?.target ?? null, other?.target ?? null) && one?.meta?.label === other?.meta?.label;

function Callout({ window, request, target, meta }: Omit<OverlayProps, 'hub'> & Highlighted) {
  const { store, persona } = window;
  const { componentId } = request;
  const component = getUiComponentDoc(componentId, persona);
  // Null for a live control, which has no entry in the catalog and is described by what was read
  // from the page.
  const keys = component && textKeysOf(component, persona);
  const name = keys ? t(keys.title) : meta?.label || componentId;
  // The guide's own message wins, then the catalog text. A live control labelled "Save" in the
  // section "Editor" gets "Editor · Save"; without a section there is no paragraph.
  const description = request.message || (keys ? t(keys.text) : meta?.section && `${meta.section} · ${name}`);
  // Ends the highlight without reporting the step as done; that is left to the second button.
  const dismiss = () => store.set(guideHighlightAtom, null);
  useEscape(dismiss);
  // The ring comes before the answer, and the guide takes no step until it has given that.
  const isAnswering = useAtomValue(isRunningAtom);
  return (
    <GuideCard
      {...useCardPlace(target, CARD_WIDTH)}
      role="status"
      aria-live="polite"
      data-testid="pi-live-highlight-callout"
      data-component-id={componentId}
      data-top-layer-guide="true"
      glyph="pelm-wave"
      badge={t('guides.highlight.badge')}
      head={<code>{componentId}</code>}
      closeLabel={t('guides.actions.gotIt')}
      closeTestId="pi-live-highlight-dismiss"
      onClose={dismiss}
      footerStart={<ComponentKeys component={component} />}
      footer={
        <>
          <Button look="plain" size="small" onClick={dismiss}>
            {t('guides.actions.gotIt')}
          </Button>
          <Button
            size="small"
            disabled={isAnswering}
            data-testid="guide-highlight-done-next"
            onClick={() => handleGuideStepDone(store, componentId)}
          >
            {t('guides.chat.doneNext')}
          </Button>
        </>
      }
    >
      <h3>{request.title || name}</h3>
      {description && <p>{description}</p>}
    </GuideCard>
  );
}
