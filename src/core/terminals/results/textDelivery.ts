import { setTimeout as sleep } from 'node:timers/promises';
import { errorText } from '../../../shared/errorText';
import type { DeliveryResult } from '../../../shared/terminals/results';
import type { BareShellCheck } from '../foreground/bareShell';
import type { LiveSessions, PtySession } from '../session/ptySession';
import { rejected } from './receipts';

/** An agent's input box takes the end of a paste and Enter for two things only after a moment. */
const SUBMIT_DELAY_MS = 250;

export interface Delivery {
  text: string;
  submit: boolean;
  /** The terminal's input as the sender saw it. */
  inputRevision: number;
  /** What else must be as the sender saw it. */
  isCurrent(): boolean;
  onSubmitted?(): void;
}

/** Types a text into an agent's terminal in the user's name, and submits it only if nothing came in between. */
export class TextDelivery {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly shells: Pick<BareShellCheck, 'check'>,
  ) {}

  /** Why the terminal cannot receive a text now; empty when it can. */
  unavailable(session: PtySession): string {
    return OBSTACLES.find(([stands]) => stands(session))?.[1] ?? '';
  }

  async deliver(target: PtySession, delivery: Delivery): Promise<DeliveryResult> {
    await this.shells.check(target);
    if (!this.isUntouched(target, delivery)) {
      return rejected('The recipient input changed. Review the terminal first.');
    }
    const obstacle = this.unavailable(target);
    if (obstacle) return rejected(obstacle);
    let hasBegun = false;
    target.transferring = true;
    try {
      target.cancelAutopilot();
      hasBegun = true;
      target.typeDraft(delivery.text);
      if (!delivery.submit) return { ok: true, outcome: 'draft' };
      await sleep(SUBMIT_DELAY_MS);
      await target.flush();
      if (!this.isUntouched(target, delivery) || !isIdle(target) || !target.pasteReady()) {
        const error =
          'Text was inserted but not submitted because the terminal changed. Inspect the draft; do not resend.';
        return { ok: false, outcome: 'draft', error };
      }
      target.submitDraft();
      delivery.onSubmitted?.();
      return { ok: true, outcome: 'submitted' };
    } catch (error) {
      const message = errorText(error);
      return { ok: false, outcome: hasBegun ? 'uncertain' : 'rejected', error: message };
    } finally {
      target.transferring = false;
    }
  }

  private isUntouched(target: PtySession, { inputRevision, isCurrent }: Delivery): boolean {
    return this.sessions.isLive(target) && target.inputRevision === inputRevision && isCurrent();
  }
}

const isIdle = (session: PtySession) => ['waiting_input', 'completed'].includes(session.status());

/** The first that stands is the reason. */
const OBSTACLES: readonly (readonly [(session: PtySession) => boolean, string])[] = [
  [({ agentType }) => agentType === 'shell', 'Shell sessions cannot receive agent handovers.'],
  [({ transferring }) => transferring, 'A handover is already in progress.'],
  [(session) => session.hasDraft(), 'The terminal has an input draft. Submit or clear it first.'],
  [({ pendingSubmit }) => pendingSubmit, 'The previous input is still being submitted.'],
  [
    (session) => !isIdle(session) || session.isStopped || session.monitor.inputCover() !== undefined,
    'The agent is busy, stopped, or showing a dialog.',
  ],
  [(session) => !session.pasteReady(), 'The input composer is not ready for a multiline paste.'],
];
