/*
 * Draws a card that lists the parts of a panel for the window's persona, and rings the part that
 * is hovered, focused or pinned. That one active part is derived from two states and feeds the
 * measuring, the ring and the marking in the list. Whether the overview is open is not kept here
 * but in `activePanelOverviewAtom`, so closing means setting that to null. The two ways on in the
 * footer close the overview first and then start a tour or open the chat.
 */
import { ArrowRight } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { getUiComponentsForPersona, getUiPanelDoc, textKeysOf } from '../../../shared/guide/uiCatalog';
import type { UiComponentDoc, UiPanelDoc } from '../../../shared/guide/uiDocs';
import { t } from '../../../shared/language';
import { Button, classNames } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import { PelmIcon } from '../../identity';
import type { WindowContext } from '../../state/context';
import { ComponentKeys } from '../ComponentKeys';
import { isFieldFocused, useEscape } from '../keys';
import { activePanelOverviewAtom, openGuide, startMicroTour } from '../layers';
import { GuideCard, Ring } from '../pointing/Spotlight';
import { useMeasuredTarget } from '../pointing/useMeasuredTarget';
import './hints.css';

interface OverviewProps {
  window: WindowContext;
  hub: HubLink;
}

/** Explains a panel and rings each of its parts on request. The window stays usable around it. */
export function PanelOverviewPopover({ panelId, ...props }: OverviewProps & { panelId: string }) {
  // A panel that the catalogue does not give for this persona draws nothing.
  const panel = getUiPanelDoc(panelId, props.window.persona);
  return panel && <Overview {...props} panel={panel} />;
}

function Overview({ window, hub, panel }: OverviewProps & { panel: UiPanelDoc }) {
  const { store, persona } = window;
  const [pinned, setPinned] = useState<UiComponentDoc | null>(null);
  const [hovered, setHovered] = useState<UiComponentDoc | null>(null);
  // Hovering wins over the pin: with A pinned and the pointer on B the ring is on B, and it
  // returns to A when the pointer leaves.
  const active = hovered ?? pinned;
  const target = useMeasuredTarget(hub, active, 'overview');
  const components = getUiComponentsForPersona(panel, persona);
  const { title, text } = textKeysOf(panel, persona);

  const close = () => store.set(activePanelOverviewAtom, null);
  // With no second argument, an Escape that closes the overview is kept from whatever has the
  // focus, a terminal included.
  useEscape(close);
  const card = useRef<HTMLDivElement>(null);
  // It stands at the far end of the Tab order, and keys typed in the hub page do not reach the window.
  useEffect(() => {
    // Somebody who is typing in a field keeps the focus. No cleanup is registered then, as there
    // is nothing to give back.
    if (isFieldFocused()) return;
    // Has to be read before the card takes the focus, or it would be the card itself.
    const opener = document.activeElement;
    card.current?.focus();
    // When the focused card is removed, the focus falls to the body, and only then does it go back
    // to the opener. If the user has moved on to another element, it stays there.
    return () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus();
    };
  }, []);

  // The card's `tabIndex` of -1 lets the effect above focus it without making it a Tab stop.
  // `of-hub` is set as soon as one listed part has an `iframeSelector`.
  return (
    <div className="overview-layer">
      {target && (
        <Ring
          target={target}
          look="hint"
          data-testid="panel-overview-highlight-ring"
          data-component-id={active?.id}
        />
      )}
      <GuideCard
        ref={card}
        className={classNames('overview-card', components.some((one) => one.iframeSelector) && 'of-hub')}
        role="dialog"
        aria-label={t(title)}
        tabIndex={-1}
        data-testid="panel-overview-popover"
        data-panel-id={panel.id}
        glyph="doc-library"
        badge={t('guides.panelOverview.badge')}
        head={t('guides.panelOverview.count', { count: components.length })}
        closeLabel={t('guides.actions.done')}
        closeTestId="panel-overview-close-btn"
        onClose={close}
        lead={
          <div className="overview-summary">
            <h3>{t(title)}</h3>
            <p>{t(text)}</p>
            <small>{t('guides.panelOverview.hoverHint')}</small>
          </div>
        }
        footerStart={<WaysOn window={window} panel={panel} close={close} />}
        footer={
          <Button look="primary" size="small" data-testid="panel-overview-done-btn" onClick={close}>
            {t('guides.actions.done')}
          </Button>
        }
      >
        <div data-testid="panel-overview-list">
          {components.map((component) => {
            const keys = textKeysOf(component, persona);
            const enter = () => setHovered(component);
            // Clears the hover only if it still belongs to this part. With the focus on A and the
            // pointer moved to B, a later blur of A must not take the ring from B.
            const leave = () => setHovered((one) => (one === component ? null : one));
            // A click on the pinned part unpins it, and a click on another moves the pin. After
            // unpinning, the ring stays for as long as the pointer or the focus is on the item,
            // since `hovered` still holds it.
            return (
              <button
                key={component.id}
                type="button"
                className={classNames('overview-item', component === active && 'active')}
                aria-pressed={component === pinned}
                data-testid={`panel-overview-component-${component.id}`}
                onPointerEnter={enter}
                onFocus={enter}
                onPointerLeave={leave}
                onBlur={leave}
                onClick={() => setPinned(component === pinned ? null : component)}
              >
                <b>{t(keys.title)}</b>
                <ComponentKeys component={component} />
                <small>{t(keys.text)}</small>
              </button>
            );
          })}
        </div>
      </GuideCard>
    </div>
  );
}

function WaysOn({ window, panel, close }: { window: WindowContext; panel: UiPanelDoc; close: () => void }) {
  // `startMicroTour` clears the tours dialog and the highlight but not the overview, which would
  // otherwise stay open over the tour.
  const walk = () => {
    close();
    startMicroTour(window.store, panel.relatedTourId, panel.relatedTourStartStep);
  };
  // The seed tells the chat which panel and tour the question is about. `openGuide` leaves the
  // overview open too, hence the `close` here.
  const ask = () => {
    close();
    openGuide(window.store, { panelId: panel.id, tourId: panel.relatedTourId });
  };
  return (
    <>
      <Button size="small" data-testid="panel-overview-walkthrough-btn" onClick={walk}>
        {t('guides.currentPanel.startTour')}
        <ArrowRight />
      </Button>
      <Button
        look="plain"
        size="small"
        icon={<PelmIcon name="pelm-mascot" />}
        tooltip={t('guides.chat.askHint')}
        data-testid="panel-overview-ask-guide-btn"
        onClick={ask}
      >
        {t('guides.chat.askBtn')}
      </Button>
    </>
  );
}
