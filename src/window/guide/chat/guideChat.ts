/*
 * Carries questions from the store's chat cells to the guide in the core and brings the replies
 * back as messages. Typed drafts and completed steps both end in `send`, which shows the question,
 * waits for the core's last reset, asks, and then appends the answer. `sequence` and `lastReset`
 * tie the asynchronous parts together: the first tells whether a reply still belongs to the
 * conversation on screen, the second keeps questions and suggestions behind a reset. Subscriptions
 * live from `start` until the function it returns is called.
 */
import { errorText } from '../../../shared/errorText';
import { type GuideChatResult, stepMessage } from '../../../shared/guide/chat';
import type { GuideMemoryState } from '../../../shared/guide/memory';
import { languages, localizeApiPayload, t } from '../../../shared/language';
import { isGuidePanelOpenAtom } from '../../frame/cells';
import { afterChange } from '../../state/afterChange';
import type { WindowContext } from '../../state/context';
import { completedStepAtom, guideHighlightAtom } from '../layers';
import { dismissTours } from '../progress';
import {
  draftAtom,
  type GuideChatMessage,
  guideContextAtom,
  isEmptyAtom,
  isRunningAtom,
  memoryCountsAtom,
  messagesAtom,
  turnAtom,
} from './cells';
import { StarterQuestions } from './starterQuestions';

type Unnamed = Omit<GuideChatMessage, 'id'>;

/** One window's conversation with the guide. It goes on while the panel is closed. */
export class GuideChat {
  readonly starters: StarterQuestions;
  /** Raised by every question and by New chat, so that a late reply finds itself overtaken. */
  private sequence = 0;
  private messageSeq = 0;
  /**
   * Resolved until the first reset, so that nothing waits without need. `resetCore` swallows a
   * failure, so awaiting this cannot throw.
   */
  private lastReset = Promise.resolve();

  constructor(private readonly window: Pick<WindowContext, 'persona' | 'store' | 'core'>) {
    // Handed over as a function because each reset replaces the promise, and a request must wait
    // for the newest one.
    this.starters = new StarterQuestions(window, () => this.lastReset);
  }

  /** Returns what ends it. */
  start(): () => void {
    const { persona, store, core } = this.window;
    // The core may still hold the conversation of the page that this one has replaced.
    this.resetCore();
    core.getGuideMemory().then(this.countMemory, () => {});
    const stops = [
      core.onGuideMemoryUpdated(this.countMemory),
      core.onGuideChatProgress((event) => {
        if (event.persona !== persona) return;
        const { activity } = localizeApiPayload(event);
        // Without a turn the updater leaves the value as it is, so progress that arrives after New
        // chat does not start one.
        store.set(turnAtom, (turn) => turn && { ...turn, activities: [...turn.activities, activity] });
      }),
      afterChange(store, [completedStepAtom], () => this.takeCompletedStep()),
      this.starters.start(),
    ];
    // A step completed before the subscription existed raises no change, so it is picked up by
    // hand.
    this.takeCompletedStep();
    return () => {
      for (const stop of stops) stop();
    };
  }

  type(text: string): void {
    this.window.store.set(draftAtom, text);
    this.starters.typed(text);
  }

  sendDraft(): void {
    const { store } = this.window;
    const text = store.get(draftAtom);
    // The draft stays in the composer when the question cannot go out yet.
    if (!text.trim() || store.get(isRunningAtom)) return;
    store.set(draftAtom, '');
    void this.send(text);
  }

  sendStep(componentId: string): void {
    const { store } = this.window;
    if (!componentId || store.get(isRunningAtom)) return;
    store.set(guideHighlightAtom, null);
    void this.send(stepMessage(componentId));
  }

  async send(raw: string): Promise<void> {
    const { store } = this.window;
    const text = raw.trim();
    if (!text || store.get(isRunningAtom)) return;
    // Taken before the first await. If this question gets 5 and New chat raises the count to 6,
    // the reply finds 5 !== 6 and is dropped without touching a turn that may belong to a later
    // question.
    const sequence = ++this.sequence;
    store.set(turnAtom, { startedAt: Date.now(), activities: [] });
    this.append({ role: 'user', text });
    await this.lastReset;
    if (sequence !== this.sequence) return;
    const reply = await this.ask(text);
    if (sequence !== this.sequence) return;
    // Only now, because `ask` reads the activities from the turn once the core has replied.
    store.set(turnAtom, null);
    this.append(reply);
  }

  /** The running question then ends by itself, as stopped. */
  stop(): void {
    // Behind the question, which may still be waiting for a reset.
    this.lastReset.then(() => this.window.core.guideChatStop()).catch(() => {});
  }

  newChat(): void {
    const { store } = this.window;
    // Read before the messages go, since afterwards the chat is empty in either case.
    const wasEmpty = store.get(isEmptyAtom);
    this.sequence += 1;
    store.set(turnAtom, null);
    store.set(draftAtom, '');
    store.set(messagesAtom, []);
    this.resetCore();
    // A conversation that has just become empty does this by itself.
    if (wasEmpty) this.starters.startOver();
  }

  /** Whoever closes the chat has had the first-run introduction. */
  close(): void {
    void dismissTours(this.window);
    this.window.store.set(isGuidePanelOpenAtom, false);
  }

  clearMemory(): void {
    this.window.core.clearGuideMemory().then(this.countMemory, () => {});
  }

  /**
   * Does not reject: a failed call becomes an error message, so `send` still gets to end the turn.
   */
  private async ask(text: string): Promise<Unnamed> {
    const { store, core } = this.window;
    try {
      const context = store.get(guideContextAtom);
      const result = await core.guideChatSend({ text, locale: languages.active.locale, context });
      return { ...readReply(result), activities: store.get(turnAtom)?.activities };
    } catch (error) {
      return { role: 'error', text: errorText(error) };
    }
  }

  private append(message: Unnamed): void {
    // The counter keeps ids apart when two messages fall into the same millisecond.
    const id = `gm_${Date.now()}_${++this.messageSeq}`;
    this.window.store.set(messagesAtom, (earlier) => [...earlier, { id, ...message }]);
  }

  private resetCore(): void {
    this.lastReset = this.window.core.guideChatReset().catch(() => {});
  }

  private takeCompletedStep(): void {
    const { store } = this.window;
    const componentId = store.get(completedStepAtom);
    // Cleared before sending, so that one completion is not taken twice.
    store.set(completedStepAtom, null);
    if (componentId) this.sendStep(componentId);
  }

  /**
   * An arrow property, because it is passed on as a bare callback and needs its `this`.
   */
  private readonly countMemory = ({ recentQuestions, notes }: GuideMemoryState): void => {
    const { persona, store } = this.window;
    const count = (records: { persona?: string }[]) =>
      records.filter((one) => one.persona === persona).length;
    store.set(memoryCountsAtom, { questions: count(recentQuestions), notes: count(notes) });
  };
}

function readReply(result: GuideChatResult): Unnamed {
  const meta = result.provider && result.model ? `${result.provider}/${result.model}` : undefined;
  if (result.ok) return { role: 'assistant', text: result.answer, meta, limited: result.limited };
  if (result.stopped) return { role: 'notice', text: t('guides.chat.stopped') };
  // Being busy has its own wording; an empty error text falls through to the general one.
  const text = result.error === 'busy' ? t('guides.chat.busy') : result.error || t('guides.chat.failed');
  return { role: 'error', text, meta };
}
