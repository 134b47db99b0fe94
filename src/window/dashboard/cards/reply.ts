import { atom } from 'jotai';
import { t } from '../../../shared/language';
import type { DashboardReplyTarget } from '../../../shared/terminals/results';
import type { DashboardWindow } from '../liveRows';

/** The prompt that the terminal shows now; none while it can take no message. */
type Target = DashboardReplyTarget | undefined;

export interface ReplyState {
  draft: string;
  /** The prompt that the draft answers. */
  pinned?: Target;
  /** The prompt that was answered last. */
  sent?: Target;
  feedback?: string;
  isBusy?: boolean;
  /** The text may stand in the agent's input, so this box never sends again. */
  isUncertain?: boolean;
}

/** A message to one launch of one agent. It goes out only to the prompt for which it was written. */
export class Reply {
  readonly stateAtom = atom<ReplyState>({ draft: '' });

  constructor(private readonly window: DashboardWindow) {}

  edit(draft: string, target: Target): void {
    const before = this.window.store.get(this.stateAtom);
    if (draft === '') this.change({ draft, pinned: undefined });
    else if (before.draft !== '') this.change({ draft });
    // What was said of the last message is not true of the next.
    else this.change({ draft, pinned: target, feedback: before.isUncertain ? before.feedback : undefined });
  }

  pin(target: Target): void {
    this.change({ pinned: target });
  }

  async send(target: Target): Promise<void> {
    const { core, store } = this.window;
    const state = store.get(this.stateAtom);
    if (!target || !canSend(state, target)) return;
    this.change({ isBusy: true, feedback: undefined });
    const request = { ...target, requestId: crypto.randomUUID(), text: state.draft.trim() };
    const answer = await core.sendDashboardReply(request).catch(() => undefined);
    this.change({ isBusy: false, ...afterDelivery(answer?.outcome ?? 'uncertain', target) });
  }

  private change(changes: Partial<ReplyState>): void {
    this.window.store.set(this.stateAtom, (state) => ({ ...state, ...changes }));
  }
}

function afterDelivery(outcome: string, target: Target): Partial<ReplyState> {
  if (outcome === 'submitted') {
    return { sent: target, draft: '', pinned: undefined, feedback: t('dashboard.sent') };
  }
  if (outcome === 'uncertain' || outcome === 'draft') {
    return { isUncertain: true, feedback: t('dashboard.uncertain') };
  }
  return { feedback: t('dashboard.rejected') };
}

export function canSend({ draft, pinned, sent, isBusy, isUncertain }: ReplyState, target: Target): boolean {
  const isItsPrompt = samePrompt(target, pinned) && !samePrompt(target, sent);
  return draft.trim() !== '' && isItsPrompt && !isBusy && !isUncertain;
}

export function canPin({ draft, pinned, isUncertain }: ReplyState, target: Target): boolean {
  return !!target && draft !== '' && !samePrompt(target, pinned) && !isUncertain;
}

export function replyStatus(state: ReplyState, target: Target): string | undefined {
  const { draft, pinned, feedback, isUncertain } = state;
  // An unconfirmed paste changes the prompt itself, and is the one thing that the user must hear of.
  if (isUncertain) return feedback;
  if (draft !== '' && pinned && target && !samePrompt(pinned, target)) return t('dashboard.promptChanged');
  return feedback ?? (target ? undefined : t('dashboard.waitToSend'));
}

function samePrompt(a: Target, b: Target): boolean {
  const facts = ['generation', 'inputRevision', 'workSeq', 'screenSignature'] as const;
  return !!a && !!b && facts.every((fact) => a[fact] === b[fact]);
}
