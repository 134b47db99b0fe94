import type {
  GuideChatRequest,
  GuideChatResult,
  GuideSamplesRequest,
  GuideSamplesResult,
} from '../../shared/guide/chat';
import type { WorkbenchPersona } from '../../shared/persona';
import type { ConversationMessage } from '../models/calls/records';
import type { GuideParts } from './guideParts';
import { trimHistory } from './history';
import { askForSamples } from './samples/askForSamples';
import { runTurn } from './turn';

const MAX_USER_CHARS = 1500;

interface GuideConversation {
  history: ConversationMessage[];
  /** Of the turn that runs. */
  controller?: AbortController;
}

type From<Request> = Request & { persona: WorkbenchPersona };

/** The in-app help: one conversation for each persona, with one turn at a time. */
export class GuideAgent {
  readonly #conversations = new Map<WorkbenchPersona, GuideConversation>();
  readonly #sampleControllers = new Map<WorkbenchPersona, AbortController>();

  constructor(private readonly parts: GuideParts) {}

  async send(request: From<GuideChatRequest>): Promise<GuideChatResult> {
    const { persona } = request;
    this.stopSamples(persona);
    const text = request.text.trim().slice(0, MAX_USER_CHARS);
    if (!text) return { ok: false, error: 'Enter a question first.' };
    const conversation = this.#conversations.get(persona) ?? { history: [] };
    if (conversation.controller) return { ok: false, error: 'busy' };

    this.#conversations.set(persona, conversation);
    conversation.controller = new AbortController();
    try {
      const { history, controller } = conversation;
      const { result, messages } = await runTurn(this.parts, {
        ...request,
        text,
        history,
        signal: controller.signal,
      });
      if (messages?.length) conversation.history = trimHistory(messages);
      return result;
    } finally {
      conversation.controller = undefined;
    }
  }

  stop(persona: WorkbenchPersona): void {
    this.#conversations.get(persona)?.controller?.abort();
  }

  /** A new question may come at once: the old turn ends in a conversation that nobody knows any more. */
  reset(persona: WorkbenchPersona): void {
    this.stopSamples(persona);
    this.stop(persona);
    this.#conversations.delete(persona);
  }

  /** Up to three questions that fit what the user is doing. A newer request, a question and a reset stop it. */
  async suggestSamples(request: From<GuideSamplesRequest>): Promise<GuideSamplesResult> {
    const { persona } = request;
    this.stopSamples(persona);
    const controller = new AbortController();
    this.#sampleControllers.set(persona, controller);
    try {
      return await askForSamples(this.parts, request, controller.signal);
    } finally {
      if (this.#sampleControllers.get(persona) === controller) this.#sampleControllers.delete(persona);
    }
  }

  stopSamples(persona: WorkbenchPersona): void {
    this.#sampleControllers.get(persona)?.abort();
    this.#sampleControllers.delete(persona);
  }
}
