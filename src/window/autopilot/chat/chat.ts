import { atom } from 'jotai';
import type { GoalChatConfirmRequest } from '../../../shared/autopilot/chat';
import { languages } from '../../../shared/language';
import type { AutopilotWindow, Store } from '../state/lists';
import {
  handleClearAutopilotGoalChat,
  handleConfirmAutopilotGoalChatProposal,
  handleSendAutopilotGoalChat,
} from '../state/requests';

/** The user's side of one run's chat. The messages are the core's. */
interface ChatInput {
  draft: string;
  isSending: boolean;
  error: string;
  /** The proposal that is being decided. */
  decidingId: string | null;
  /** Counts sends and clears; the outcome of an earlier one is of no interest. */
  sequence: number;
  /** The texts of proposals as the user has changed them, by proposal. */
  edits: Record<string, string>;
}

export const UNTOUCHED: ChatInput = {
  draft: '',
  isSending: false,
  error: '',
  decidingId: null,
  sequence: 0,
  edits: {},
};

/** By run. */
export const chatInputsAtom = atom<Record<string, ChatInput>>({});

export const inputOf = (store: Store, runId: string) => store.get(chatInputsAtom)[runId] ?? UNTOUCHED;

export function changeInput(store: Store, runId: string, change: Partial<ChatInput>): void {
  store.set(chatInputsAtom, (all) => ({ ...all, [runId]: { ...inputOf(store, runId), ...change } }));
}

/** Sends a quick prompt, or else the draft. The core forgets a message that got no reply, so that returns to the draft. */
export async function sendChat(
  window: AutopilotWindow,
  goalRunId: string,
  quickPrompt?: string,
): Promise<void> {
  const { store } = window;
  const before = inputOf(store, goalRunId);
  const text = (quickPrompt ?? before.draft).trim();
  if (!text || before.isSending) return;
  const sequence = before.sequence + 1;
  changeInput(store, goalRunId, {
    sequence,
    isSending: true,
    error: '',
    draft: quickPrompt ? before.draft : '',
  });
  const answer = await handleSendAutopilotGoalChat(window, {
    goalRunId,
    text,
    locale: languages.active.locale,
  });
  const after = inputOf(store, goalRunId);
  if (after.sequence !== sequence) return;
  changeInput(store, goalRunId, { isSending: false });
  if (answer.ok) return;
  const wasStopped = 'stopped' in answer && answer.stopped;
  changeInput(store, goalRunId, {
    error: wasStopped ? '' : answer.error || 'Goal Chat request failed.',
    draft: quickPrompt ? after.draft : after.draft || before.draft,
  });
}

export function clearChat(window: AutopilotWindow, goalRunId: string): void {
  const { store } = window;
  changeInput(store, goalRunId, {
    sequence: inputOf(store, goalRunId).sequence + 1,
    error: '',
    isSending: false,
    edits: {},
  });
  handleClearAutopilotGoalChat(window, goalRunId);
}

export async function decideProposal(
  window: AutopilotWindow,
  request: GoalChatConfirmRequest,
): Promise<void> {
  const { store } = window;
  const { goalRunId, proposalId } = request;
  if (inputOf(store, goalRunId).decidingId) return;
  changeInput(store, goalRunId, { error: '', decidingId: proposalId });
  const answer = await handleConfirmAutopilotGoalChatProposal(window, request);
  changeInput(store, goalRunId, { decidingId: null, ...(!answer.ok && { error: answer.error }) });
}
