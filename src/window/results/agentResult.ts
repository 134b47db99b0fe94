/*
 * Holds the logic of the result dialog apart from its drawing: it captures what an agent said,
 * lets the user edit it, and copies it, hands it to another session or has it summarized. State
 * lives in one atom per AgentResult, and its changes go through change, which drops them once the
 * dialog is closed. The actions go through run, which admits one at a time and turns failures into
 * an error text. Drafts of hand-overs sit in a separate atom, so they outlive the dialog. The
 * functions at the end derive from the state what the user may do.
 */
import { atom } from 'jotai';
import type { ModelTier } from '../../shared/agents/modelTiers';
import { errorText } from '../../shared/errorText';
import { t } from '../../shared/language';
import type {
  DeliveryResult,
  HandoverRecipient,
  ResultAnswer,
  ResultSnapshot,
  ResultSummary,
} from '../../shared/terminals/results';
import type { WorkspaceSession } from '../../shared/workspace';
import type { WindowContext } from '../state/context';
import type { ProjectTerminals } from '../state/sessions/sessionLists';
import { autopilotTierAtom } from '../state/settings';
import type { AgentResultAction } from './resultAction';

/**
 * A recipient's readiness and input revision are only as fresh as the last poll.
 */
const RECIPIENT_POLL_MS = 1000;

type Work = 'copy' | 'draft' | 'submit' | 'select' | 'summarize';

export interface ResultState {
  isLoading: boolean;
  snapshot?: ResultSnapshot;
  /** The snapshot's text, as the user has edited it. */
  text: string;
  instruction: string;
  /**
   * Undefined until the first answer; an empty list is an answer too.
   */
  recipients?: HandoverRecipient[];
  /**
   * Empty while nobody is chosen. It may name a session that the latest list lacks, so read it
   * through chosenRecipient.
   */
  recipientId: string;
  /**
   * Starts as the autopilot's tier; choosing another here leaves that setting alone.
   */
  tier: ModelTier;
  summary?: ResultSummary;
  /** The source has written something since the snapshot. */
  hasNewOutput?: boolean;
  /** What is under way; one thing at a time. */
  work?: Work;
  /** Something may have reached the recipient, and must not be typed a second time. */
  hasDeliveryStarted?: boolean;
  error?: string;
  notice?: string;
}

interface HandoverDraft {
  /** What the agent had said when the user wrote this. */
  reply: string;
  text: string;
  instruction: string;
}

/** What the user has written for hand-overs that have not left yet, by the session that they come from. */
const handoverDraftsAtom = atom<Readonly<Record<string, HandoverDraft | undefined>>>({});

/** One opening of the result dialog: what it captured of an agent, and what the user does with that. */
export class AgentResult {
  readonly stateAtom;
  /**
   * Goes to false once and never back; a new opening needs a new object.
   */
  private isOpen = true;

  constructor(
    private readonly window: WindowContext,
    readonly action: AgentResultAction,
    private readonly onOpenRecipient: (sessionId: string) => void,
  ) {
    const tier = window.store.get(autopilotTierAtom);
    // The instruction can return at once, as it does not depend on the reply. The text has to wait
    // until the capture shows whether the reply is still the same.
    const instruction = this.draft?.instruction ?? '';
    this.stateAtom = atom<ResultState>({ isLoading: true, text: '', instruction, recipientId: '', tier });
  }

  /** Reads the terminal. Returns what closes it, after which every answer is dropped. */
  open(): () => void {
    const { session, mode } = this.action;
    // Restoring compares the draft with the snapshot, so it must follow the capture. The catch
    // stands before the last step, so that loading ends after a failure too.
    void this.capture()
      .then(() => this.restoreText())
      .catch((error) => this.change({ error: errorText(error) }))
      .then(() => this.change({ isLoading: false }));
    const stopPoll = mode === 'handover' ? this.pollRecipients() : undefined;
    const stopWatch = this.window.core.onPtyData(({ sessionId }) => {
      const { snapshot, hasNewOutput } = this.state;
      // Only the first output after a snapshot changes the state; a busy terminal would otherwise
      // cause an update for every chunk.
      if (sessionId === session.id && snapshot && !hasNewOutput) this.change({ hasNewOutput: true });
    });
    // A delivery under way is not cancelled by this. Its result is no longer shown, but an arrival
    // still clears the draft.
    return () => {
      this.isOpen = false;
      stopPoll?.();
      stopWatch();
    };
  }

  /**
   * These are arrow functions because the fields take them as bare handlers, where a method would
   * lose its this.
   */
  readonly editText = (text: string) => {
    this.change({ text, notice: undefined });
    this.keepDraft();
  };
  readonly editInstruction = (instruction: string) => {
    this.change({ instruction });
    this.keepDraft();
  };
  readonly chooseRecipient = (recipientId: string) => this.change({ recipientId });
  /**
   * The old summary came from the tier chosen before, so it goes.
   */
  readonly chooseTier = (tier: ModelTier) => this.change({ tier, summary: undefined });

  copy(): Promise<void> {
    return this.run('copy', async () => {
      this.change({ notice: undefined });
      const answer = await this.window.core.copyAgentResult(this.state.text);
      this.change(
        answer.ok ? { notice: t('handover.copied') } : { error: answer.error || t('handover.copyFailed') },
      );
    });
  }

  /**
   * Reads everything before the first wait, so the request carries the generation and revision of
   * the very record that was found ready, even if a poll replaces the list meanwhile.
   */
  async handOver(submit: boolean): Promise<void> {
    const { snapshot, text, instruction } = this.state;
    const recipient = chosenRecipient(this.state);
    if (!snapshot || !recipient || !canHandOver(this.state)) return;
    const { sessionId: recipientId, generation, inputRevision } = recipient;
    const request = {
      snapshotId: snapshot.id,
      recipientId,
      generation,
      inputRevision,
      text,
      instruction,
      submit,
    };
    await this.run(submit ? 'submit' : 'draft', async () => {
      // A failed call does not prove that nothing arrived. Left to run, it would show an error but
      // allow a second send; as an uncertain delivery it blocks one.
      const delivery = await this.window.core
        .handoverAgentResult({ requestId: crypto.randomUUID(), ...request })
        .catch(uncertainDelivery);
      this.change(afterDelivery(delivery, recipient));
      // Judged by the outcome and not by ok: a draft with ok false has arrived all the same. After
      // a rejected or uncertain delivery the user's words are kept.
      const hasArrived = delivery.outcome === 'draft' || delivery.outcome === 'submitted';
      if (hasArrived) this.draft = undefined;
      if (hasArrived && this.isOpen) this.onOpenRecipient(recipientId);
    });
  }

  /**
   * Replaces the text only when the model answers with a snapshot; after a failure the user's
   * edits stay.
   */
  selectWithModel(): Promise<void> {
    return this.run('select', async () => {
      this.change({ notice: undefined });
      const answer = await this.window.core.selectAgentReply(this.action.session.id, this.state.tier);
      if (this.take(answer, t('handover.aiSelectFailed')))
        this.change({ notice: t('handover.aiSelectDone') });
    });
  }

  /**
   * Captures again first, so the summary covers the newest output and not what was on screen at
   * opening.
   */
  summarize(): Promise<void> {
    return this.run('summarize', async () => {
      this.change({ summary: undefined });
      const snapshot = await this.capture();
      // Without a snapshot, take has already set the error. After closing, the model need not be
      // asked at all.
      if (!snapshot || !this.isOpen) return;
      const answer = await this.window.core.summarizeAgentActivity(snapshot.id, this.state.tier);
      this.change(
        answer.ok ? { summary: answer.summary } : { error: answer.error || t('handover.summaryFailed') },
      );
    });
  }

  private async capture(): Promise<ResultSnapshot | undefined> {
    const { session, mode } = this.action;
    const answer = await this.window.core.getAgentResult(session.id, mode === 'summary' ? 'recent' : 'reply');
    return this.take(answer, t('handover.empty'));
  }

  /**
   * The one place where a snapshot enters the state. Its text, the editable text and the mark for
   * new output change together, so they cannot disagree.
   */
  private take(answer: ResultAnswer, otherwise: string): ResultSnapshot | undefined {
    if (!answer.ok) {
      this.change({ error: answer.error || otherwise });
      return undefined;
    }
    const { snapshot } = answer;
    this.change({ snapshot, text: snapshot.text, hasNewOutput: false });
    return snapshot;
  }

  private keepDraft(): void {
    const { snapshot, text, instruction } = this.state;
    this.draft = { reply: snapshot?.text ?? '', text, instruction };
  }

  /** Unless the agent has said something new, or the user has left nothing of its reply. */
  private restoreText(): void {
    const { draft } = this;
    if (draft?.text.trim() && draft.reply === this.state.snapshot?.text) this.change({ text: draft.text });
  }

  /**
   * Only hand-overs have drafts; in the other modes this reads undefined and the setter does
   * nothing, so edits made for copying never turn up in a hand-over.
   */
  private get draft(): HandoverDraft | undefined {
    const { session, mode } = this.action;
    return mode === 'handover' ? this.window.store.get(handoverDraftsAtom)[session.id] : undefined;
  }

  private set draft(draft: HandoverDraft | undefined) {
    const { session, mode } = this.action;
    if (mode === 'handover')
      this.window.store.set(handoverDraftsAtom, (drafts) => ({ ...drafts, [session.id]: draft }));
  }

  private pollRecipients(): () => void {
    const poll = () =>
      this.window.core.getHandoverRecipients(this.action.session.id).then(
        (recipients) => this.change({ recipients }),
        () => this.change({ error: t('handover.recipientLoadFailed') }),
      );
    // The interval first fires after a full second, so the first request is made by hand.
    void poll();
    const timer = setInterval(poll, RECIPIENT_POLL_MS);
    return () => clearInterval(timer);
  }

  /**
   * The test and the setting of work have no wait between them, so two quick presses cannot both
   * pass. Steps that fail end as an error text, and work is cleared either way.
   */
  private async run(work: Work, steps: () => Promise<void>): Promise<void> {
    if (this.state.work) return;
    this.change({ work, error: undefined });
    await steps().catch((error) => this.change({ error: errorText(error) }));
    this.change({ work: undefined });
  }

  private get state(): ResultState {
    return this.window.store.get(this.stateAtom);
  }

  /**
   * Merges into the state as it is at that moment, so an answer to a poll does not undo an edit
   * made while it was on its way.
   */
  private change(changes: Partial<ResultState>): void {
    if (this.isOpen) this.window.store.set(this.stateAtom, (state) => ({ ...state, ...changes }));
  }
}

function uncertainDelivery(failure: unknown): DeliveryResult {
  return { ok: false, outcome: 'uncertain', error: `${t('handover.uncertain')} ${errorText(failure)}` };
}

function afterDelivery({ ok, outcome, error }: DeliveryResult, { title }: HandoverRecipient) {
  // Everything but a clear rejection counts as begun, including an uncertain end, and so keeps the
  // fields off for the rest of this opening.
  const hasDeliveryStarted = outcome !== 'rejected';
  if (!ok) return { hasDeliveryStarted, error: error || t('handover.sendFailed') };
  const notice =
    outcome === 'submitted' ? t('handover.submitted', { title }) : t('handover.drafted', { title });
  return { hasDeliveryStarted, notice };
}

/**
 * Undefined before the first poll has answered, with nobody chosen, or when the chosen session has
 * left the list.
 */
export const chosenRecipient = ({ recipients, recipientId }: ResultState) =>
  recipients?.find(({ sessionId }) => sessionId === recipientId);

export const isEditable = (state: ResultState): boolean => !state.work && !state.hasDeliveryStarted;

/**
 * Text of blanks alone, such as two spaces, does not count. While the first capture runs there is
 * no snapshot, so this is false then too.
 */
export const canCopy = (state: ResultState): boolean =>
  !!state.snapshot && state.text.trim() !== '' && isEditable(state);

export const canHandOver = (state: ResultState): boolean => canCopy(state) && !!chosenRecipient(state)?.ready;

/** Whether a recipient works in the folder of the source, or in another worktree of its project. */
export function sharesProject(source: WorkspaceSession, projects: readonly ProjectTerminals[]) {
  const project = projects.find(({ sessions }) => sessions.some(({ id }) => id === source.id));
  // A source that is in no group gives an empty list, and then only an equal folder makes a
  // recipient near.
  const ids = project?.sessions.map(({ id }) => id) ?? [];
  return ({ sessionId, cwd }: HandoverRecipient): boolean => cwd === source.cwd || ids.includes(sessionId);
}
