/*
 * Measures the control that a hint points at and draws a ring around it with a card beside it. The
 * outer component does the measuring and mounts the inner one only once there is a target, so the
 * inner hooks can count on having one. Closing the card, Escape, starting the tour and a click on
 * the control itself all lead to the same dismissal of this one hint, while the button that
 * disables hints changes the setting for all of them.
 */
import { useAtomValue } from 'jotai';
import { ArrowRight } from 'lucide-react';
import { useEffect } from 'react';
import { t } from '../../../shared/language';
import { Button } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { hasTerminalFocus } from '../../terminals/terminalFocus';
import { useEscape } from '../keys';
import { forcedPanelHintAtom, startMicroTour } from '../layers';
import type { MeasuredTarget } from '../pointing/geometry';
import { GuideCard, Ring, useCardPlace } from '../pointing/Spotlight';
import { useMeasuredTarget } from '../pointing/useMeasuredTarget';
import { handleDismissContextualHint, handleToggleContextualHints } from '../progress';
import { CONTEXTUAL_HINTS, type HintId, hintTexts } from './contextualHints';
import './hints.css';

/**
 * An upper limit: `useCardPlace` narrows the card when the window, less a margin on both sides, is
 * smaller than this.
 */
const CARD_WIDTH = 324;

interface HintProps {
  window: WindowContext;
  hintId: HintId;
}

/** A tip beside the control that it explains; nothing while that cannot be found. */
export function ContextualHintCoachMark({ hub, ...props }: HintProps & { hub: HubLink }) {
  const hint = CONTEXTUAL_HINTS[props.hintId];
  const target = useMeasuredTarget(hub, hint, 'hint', { hubOnly: hint.waitsForHub });
  return target && <ShownHint {...props} target={target} />;
}

function ShownHint({ window, hintId, target }: HintProps & { target: MeasuredTarget }) {
  const hint = CONTEXTUAL_HINTS[hintId];
  const { title, body } = hintTexts(hint, window.persona);
  // The button below a form is what the tip leads to.
  const place = useCardPlace(target, CARD_WIDTH, true);
  const dismiss = () => handleDismissContextualHint(window, hintId);
  // A running tour keeps hints away only while it lasts. Dismissing first keeps this hint from
  // being due again when the tour ends.
  const startTour = () => {
    dismiss();
    startMicroTour(window.store, hint.relatedTourId, hint.relatedTourStartStep);
  };
  // A hint that the user asked for keeps Escape to itself even while a terminal has the focus. One
  // that came up unasked also closes on Escape, but lets the key travel on to the focused
  // terminal.
  const isAskedFor = useAtomValue(forcedPanelHintAtom) === hintId;
  useEscape(dismiss, () => !isAskedFor && hasTerminalFocus());
  // Whoever uses the control needs no tip on it.
  useEffect(() => {
    // Made inside the effect because `dismiss` is a new function on each render; as a dependency
    // it would detach and attach the listener every time. A target without an element gets no
    // listener.
    const used = () => handleDismissContextualHint(window, hintId);
    target.el?.addEventListener('click', used);
    return () => target.el?.removeEventListener('click', used);
  }, [window, hintId, target.el]);

  return (
    <div className="hint-layer">
      <Ring target={target} look="hint" data-testid="guides-contextual-ring" />
      <GuideCard
        {...place}
        role="status"
        aria-live="polite"
        data-testid="guides-contextual-hint"
        data-hint-id={hintId}
        glyph="pelm-thinking"
        badge={t('guides.live.tipBadge')}
        closeLabel={t('guides.actions.gotIt')}
        onClose={dismiss}
        footerStart={
          <Button
            look="plain"
            size="small"
            data-testid="guides-hint-disable"
            onClick={() => handleToggleContextualHints(window, false)}
          >
            {t('guides.actions.disableHints')}
          </Button>
        }
        footer={
          <>
            <Button size="small" data-testid="guides-hint-start-tour" onClick={startTour}>
              {t('guides.live.badge')}
              <ArrowRight />
            </Button>
            <Button look="primary" size="small" data-testid="guides-hint-got-it" onClick={dismiss}>
              {t('guides.actions.gotIt')}
            </Button>
          </>
        }
      >
        <h3>{title}</h3>
        <p>{body}</p>
      </GuideCard>
    </div>
  );
}
