import { atom, type PrimitiveAtom } from 'jotai';
import type { GuidedTourId } from '../../../shared/settings/onboarding';
import { type HubLink, hubModalStateAtom } from '../../hub/hubLink';
import { onboardingStateAtom } from '../../onboarding/startup';
import type { WindowContext } from '../../state/context';
import { openGuideTours, runningTourAtom } from '../layers';
import { dismissTours, markTourSeen } from '../progress';
import {
  handleSyncTourView,
  handleTourSessionEnd,
  handleTourSessionStart,
  type TourSessionSnapshot,
} from '../viewSync';
import { handleTourDeepLink } from './deepLinks';
import {
  type GuidedTourDefinition,
  type GuidedTourStep,
  getGuidedTourDefinition,
  tourPersistenceKey,
} from './definitions';

// Long enough to see what one's own click has done.
const CLICK_ADVANCE_MS = 180;
const HUB_ADVANCE_MS = 120;

/** One playing of a tour: its step, what moves it on, and the ways out. */
export class TourRun {
  readonly tour: GuidedTourDefinition;
  readonly stepAtom: PrimitiveAtom<GuidedTourStep>;
  private readonly before: TourSessionSnapshot;
  /** From the first way out on nothing is listened to, though the card stays until the core has answered. */
  private state: 'playing' | 'leaving' | 'gone' = 'playing';
  private pendingAdvance: ReturnType<typeof setTimeout> | undefined;
  private stopFollowingHub: (() => void) | undefined;

  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    tourId: GuidedTourId,
    initialStepIndex: number,
  ) {
    this.tour = getGuidedTourDefinition(tourId, window.persona);
    const first = this.tour.steps[Math.max(0, initialStepIndex)] ?? this.tour.steps.at(-1);
    if (!first) throw new Error(`The tour ${tourId} has no steps`);
    this.stepAtom = atom(first);
    this.before = handleTourSessionStart(window);
  }

  start(): void {
    this.state = 'playing';
    this.show(this.step);
  }

  /** The tour has left the screen, by a way of its own or because another layer came. The view stays. */
  stop(): void {
    this.state = 'gone';
    this.leaveStep();
  }

  readonly advanceStepOrFinish = (): void => {
    if (this.state !== 'playing') return;
    const next = this.neighbour(1);
    if (next) this.show(next);
    else void this.leave(this.markTourAsSeen, this.showCatalog);
  };

  readonly back = (): void => {
    const previous = this.neighbour(-1);
    if (this.state === 'playing' && previous) this.show(previous);
  };

  readonly controlClicked = (): void => this.advanceSoon(CLICK_ADVANCE_MS);

  readonly handleCloseCleanly = (): void => {
    void this.leave(() => {
      this.restoreView();
      return dismissTours(this.window);
    });
  };

  readonly handleReturnToCatalog = (): void => void this.leave(undefined, this.showCatalog);

  readonly followCallToAction = (): void => {
    const { cta } = this.step;
    if (!cta) return;
    void this.leave(this.markTourAsSeen, () => handleTourDeepLink(this.window, this.hub, cta.action));
  };

  private get step(): GuidedTourStep {
    return this.window.store.get(this.stepAtom);
  }

  private neighbour(by: 1 | -1): GuidedTourStep | undefined {
    return this.tour.steps[this.tour.steps.indexOf(this.step) + by];
  }

  private show(step: GuidedTourStep): void {
    this.leaveStep();
    this.window.store.set(this.stepAtom, step);
    handleSyncTourView(this.window, this.hub, step.syncView);
    this.followHubDialog();
    if (!this.neighbour(1)) void this.markTourAsSeen();
  }

  /** Only a change counts: a dialog that the step finds open was not the user's doing. */
  private followHubDialog(): void {
    const { store } = this.window;
    const { advanceOnHubModal } = this.step;
    if (!advanceOnHubModal) return;
    let known = store.get(hubModalStateAtom).mode;
    this.stopFollowingHub = store.sub(hubModalStateAtom, () => {
      const { mode } = store.get(hubModalStateAtom);
      if (mode === known) return;
      known = mode;
      if (mode === advanceOnHubModal) this.advanceSoon(HUB_ADVANCE_MS);
      // What looked like the user's doing was the page's late word on an earlier step.
      else this.cancelAdvance();
    });
  }

  private advanceSoon(ms: number): void {
    if (this.state === 'playing') this.pendingAdvance ??= setTimeout(this.advanceStepOrFinish, ms);
  }

  private cancelAdvance(): void {
    clearTimeout(this.pendingAdvance);
    this.pendingAdvance = undefined;
  }

  private leaveStep(): void {
    this.cancelAdvance();
    this.stopFollowingHub?.();
    this.stopFollowingHub = undefined;
  }

  private async leave(record?: () => Promise<void>, afterwards?: () => void): Promise<void> {
    if (this.state !== 'playing') return;
    this.state = 'leaving';
    this.leaveStep();
    if (record) await record();
    // Another layer or another tour may have taken over while the core was writing.
    if (this.state !== 'leaving') return;
    this.window.store.set(runningTourAtom, null);
    afterwards?.();
  }

  private readonly markTourAsSeen = async (): Promise<void> => {
    const { store, persona } = this.window;
    const key = tourPersistenceKey(this.tour.id, persona);
    if (!(key in store.get(onboardingStateAtom).seenTours)) await markTourSeen(this.window, key);
  };

  private readonly showCatalog = (): void => {
    this.restoreView();
    openGuideTours(this.window.store);
  };

  private restoreView(): void {
    handleTourSessionEnd(this.window, this.hub, this.before);
  }
}
