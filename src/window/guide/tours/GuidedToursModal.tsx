/*
 * Draws a running tour over the live window: a veil that leaves the step's control in view, and a
 * card with the texts and buttons. A TourRun made at mount holds the current step and decides when
 * it changes; the components read its step atom and hand clicks and keys back to it. From the step
 * and the measured target each render works out whether a click on the control moves the tour on,
 * and that answer drives the guard, the cue, the click listener and the Tab order.
 */
import { useAtomValue } from 'jotai';
import { ArrowLeft, ArrowRight, BookOpen, Check, List, MousePointerClick } from 'lucide-react';
import { type RefObject, useEffect, useId, useLayoutEffect, useState } from 'react';
import { t } from '../../../shared/language';
import type { GuidedTourId } from '../../../shared/settings/onboarding';
import { Button, classNames, isDisabled } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import { useLayerKeys } from '../keys';
import type { MeasuredTarget } from '../pointing/geometry';
import { GuideCard, useCardPlace } from '../pointing/Spotlight';
import { useMeasuredTarget } from '../pointing/useMeasuredTarget';
import type { GuidedTourStep } from './definitions';
import './GuidedToursModal.css';
import { TourVeil } from './TourVeil';
import { answerTourKey } from './tourKeys';
import { TourRun } from './tourRun';

const CARD_WIDTH = 390;

interface GuidedToursModalProps {
  window: WindowContext;
  hub: HubLink;
  tourId: GuidedTourId;
  /**
   * Counted from 0. TourRun turns a negative index into 0 and one past the end into the last step,
   * so 99 in a tour of five steps opens the fifth.
   */
  initialStepIndex: number;
}

/** Plays a tour over the live window. */
export function GuidedToursModal({ window, hub, tourId, initialStepIndex }: GuidedToursModalProps) {
  // Only the first render's run is kept, so later prop values do not reach it; LaterTours changes
  // the key to begin another. The constructor also records the view to come back to, which must
  // happen before start() changes that view.
  const [run] = useState(() => new TourRun(window, hub, tourId, initialStepIndex));
  useLayoutEffect(() => {
    // Read before the card takes the focus, so that the cleanup can give it back to where the user
    // was.
    const focused = document.activeElement;
    run.start();
    return () => {
      // Drops the waiting advance and the hub subscription. A leave() that still waits for the
      // core then finds the state 'gone' and does not clear a tour that has started since.
      run.stop();
      if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    };
  }, [run]);

  const step = useAtomValue(run.stepAtom);
  const target = useMeasuredTarget(hub, step, 'tour', { key: step.id });
  const isInteractive = goesOnByClick(step, target);
  const control = isInteractive ? target?.el : undefined;
  // On a form step inside the hub, the frame becomes a Tab stop and the guard is left out. If the
  // target was not found in an iframe, this is undefined and the target is guarded like a control
  // that is only shown.
  const form = step.isForm && target?.fromIframe ? hub.shownFrame() : undefined;
  useEffect(() => {
    // The listener sits beside the control's own handlers, so the press still does its work; the
    // run moves on 180 ms later.
    control?.addEventListener('click', run.controlClicked);
    return () => control?.removeEventListener('click', run.controlClicked);
  }, [control, run]);

  const place = useCardPlace(target, CARD_WIDTH);
  useFocusOnCard(place.ref, step, target?.iframeSelector);
  useLayerKeys((event) => answerTourKey(event, run, control ?? form, place.ref.current));

  return (
    <div className="tour-layer" data-testid="live-guides-overlay">
      <TourVeil target={target} isGuarded={!isInteractive && !form} onClick={run.handleCloseCleanly} />
      <StepCard run={run} step={step} isInteractive={isInteractive} place={place} />
    </div>
  );
}

/** A click inside the hub page cannot be heard, only the dialog that it opens. */
function goesOnByClick(step: GuidedTourStep, target: MeasuredTarget | null): boolean {
  if (!step.interactiveAction || !target) return false;
  // A disabled control does not count, so its step shows no cue and is guarded. Without an element
  // the step must name a dialog mode to wait for, as the hub.new-project step does with 'new'.
  return target.el ? !isDisabled(target.el) : step.advanceOnHubModal !== undefined;
}

/**
 * At each step, and again when the step's part of the hub page has come or gone: a dialog there takes the keyboard
 * as it opens, and leaves it in a page that knows no tour.
 */
function useFocusOnCard(card: RefObject<HTMLElement | null>, step: GuidedTourStep, hubPart?: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: step and part say when, not what
  useEffect(() => {
    // The cleanup cancels a frame that has not run yet, so quick changes of step end in one focus
    // call.
    const frame = requestAnimationFrame(() => card.current?.focus({ preventScroll: true }));
    return () => cancelAnimationFrame(frame);
  }, [card, step, hubPart]);
}

interface StepCardProps {
  run: TourRun;
  step: GuidedTourStep;
  isInteractive: boolean;
  place: ReturnType<typeof useCardPlace>;
}

function StepCard({ run, step, isInteractive, place }: StepCardProps) {
  const { steps, titleKey } = run.tour;
  // indexOf compares by identity, so the atom must hold one of the objects in run.tour.steps. A
  // copy would give -1 and a counter that starts with 0.
  const index = steps.indexOf(step);
  const isLast = index === steps.length - 1;
  const id = useId();
  return (
    <GuideCard
      {...place}
      id="guidedToursCoachmark"
      data-testid="guides-coachmark"
      role="dialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-body`}
      aria-live="polite"
      tabIndex={-1}
      glyph="pelm-wave"
      badge={t('guides.live.badge')}
      head={
        <>
          <b className="tour-counter" data-testid="guides-step-counter">{`${index + 1} / ${steps.length}`}</b>
          {t(titleKey)}
        </>
      }
      closeLabel={t('guides.actions.skip')}
      onClose={run.handleCloseCleanly}
      lead={
        <div className="tour-track">
          {steps.map((one, at) => (
            <span key={one.id} className={classNames(at < index && 'done', at === index && 'active')} />
          ))}
        </div>
      }
      footerStart={<WaysOut run={run} />}
      footer={<WaysOn run={run} isFirst={index === 0} isLast={isLast} />}
    >
      <h3 id={`${id}-title`}>{t(step.titleKey)}</h3>
      <p id={`${id}-body`}>{t(step.bodyKey)}</p>
      {isInteractive && (
        <p className="tour-cue">
          <MousePointerClick />
          {t(isLast ? 'guides.live.actionPromptFinish' : 'guides.live.actionPrompt')}
        </p>
      )}
      {step.cta && (
        <Button
          size="small"
          icon={<BookOpen />}
          className="tour-call"
          data-testid="guides-deep-link-btn"
          onClick={run.followCallToAction}
        >
          {t(step.cta.labelKey)}
        </Button>
      )}
    </GuideCard>
  );
}

/**
 * Both buttons put the earlier view back. Skip also records that tours were dismissed, while the
 * other opens the list of tours and records nothing itself.
 */
function WaysOut({ run }: { run: TourRun }) {
  return (
    <>
      <Button look="plain" size="small" data-testid="guides-skip-btn" onClick={run.handleCloseCleanly}>
        {t('guides.actions.skip')}
      </Button>
      <Button
        look="plain"
        size="small"
        icon={<List />}
        data-testid="guides-back-to-catalog-btn"
        onClick={run.handleReturnToCatalog}
      >
        {t('guides.actions.allTours')}
      </Button>
    </>
  );
}

/**
 * Next stays usable on interactive steps too, so a disabled control does not block the tour. On
 * the last step the same handler finds no neighbour, records the tour as seen and opens the list.
 */
function WaysOn({ run, isFirst, isLast }: { run: TourRun; isFirst: boolean; isLast: boolean }) {
  return (
    <>
      {!isFirst && (
        <Button size="small" icon={<ArrowLeft />} data-testid="guides-prev-slide-btn" onClick={run.back}>
          {t('guides.actions.prev')}
        </Button>
      )}
      <Button
        look="primary"
        size="small"
        data-testid="guides-next-slide-btn"
        onClick={run.advanceStepOrFinish}
      >
        {t(isLast ? 'guides.actions.markComplete' : 'guides.actions.next')}
        {isLast ? <Check /> : <ArrowRight />}
      </Button>
    </>
  );
}
