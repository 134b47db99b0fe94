import { atom } from 'jotai';
import { languages } from '../../../shared/language';
import { afterChange } from '../../state/afterChange';
import type { WindowContext } from '../../state/context';
import { guideSeedAtom, isGuideChatShownAtom } from '../layers';
import {
  draftAtom,
  dynamicSamplesAtom,
  guideContextAtom,
  isEmptyAtom,
  isProviderReadyAtom,
  sampleStateAtom,
} from './cells';

const MOST_SAMPLES = 3;

const topicAtom = atom((get) => `${get(guideSeedAtom)?.panelId} ${get(guideSeedAtom)?.tourId}`);

/** The questions that an empty chat suggests. They give way as soon as the user types. */
export class StarterQuestions {
  private sequence = 0;

  /** `whenReset` settles once the core has forgotten the last conversation; that ends a request under way too. */
  constructor(
    private readonly window: Pick<WindowContext, 'store' | 'core'>,
    private readonly whenReset: () => Promise<void>,
  ) {}

  /** Returns what ends it. */
  start(): () => void {
    const cells = [isGuideChatShownAtom, isProviderReadyAtom, isEmptyAtom, topicAtom];
    const stop = afterChange(this.window.store, cells, () => this.startOver());
    this.startOver();
    return () => {
      stop();
      this.cancel();
    };
  }

  /** Drops what was suggested, and asks again where suggestions have a place. */
  startOver(): void {
    const { store } = this.window;
    this.cancel();
    store.set(dynamicSamplesAtom, []);
    const hasPlace =
      store.get(isGuideChatShownAtom) && store.get(isProviderReadyAtom) && store.get(isEmptyAtom);
    if (!hasPlace) store.set(sampleStateAtom, 'idle');
    else if (store.get(draftAtom)) store.set(sampleStateAtom, 'listening');
    else void this.request();
  }

  async request(): Promise<void> {
    const { store, core } = this.window;
    const sequence = ++this.sequence;
    store.set(dynamicSamplesAtom, []);
    store.set(sampleStateAtom, 'checking');
    await this.whenReset();
    if (sequence !== this.sequence) return;
    const { projectName: _private, ...context } = store.get(guideContextAtom);
    const result = await core
      .guideChatSuggestSamples({ locale: languages.active.locale, context })
      .catch(() => null);
    if (sequence !== this.sequence) return;
    store.set(dynamicSamplesAtom, result?.ok ? result.samples.slice(0, MOST_SAMPLES) : []);
    store.set(sampleStateAtom, 'ready');
  }

  /** The composer holds this text now. Suggestions that are on screen stay. */
  typed(text: string): void {
    const { store } = this.window;
    const state = store.get(sampleStateAtom);
    if (!text) {
      if (state === 'listening') store.set(sampleStateAtom, 'ready');
    } else if (store.get(dynamicSamplesAtom).length === 0) this.listen();
  }

  listen(): void {
    const { store } = this.window;
    if (!store.get(isEmptyAtom) || store.get(isProviderReadyAtom) === false) return;
    this.cancel();
    store.set(sampleStateAtom, 'listening');
  }

  private cancel(): void {
    const { store, core } = this.window;
    this.sequence += 1;
    if (store.get(sampleStateAtom) === 'checking') core.guideChatSuggestSamplesStop().catch(() => {});
  }
}
