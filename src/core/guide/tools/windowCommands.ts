/*
 * Makes a request with an answer out of one-way messages to a window. Dispatching stores a
 * resolver under a fresh id and sends the command, and acknowledge later finds the resolver by
 * that id. A missing window, a failed send and a timeout come back as results with ok false.
 */
import { randomUUID } from 'node:crypto';
import { errorText } from '../../../shared/errorText';
import type { GuideUiAction, GuideUiCommandResult } from '../../../shared/guide/commands';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { AppWindow } from '../../desktop/types';

const ANSWER_LIMIT_MS = 4500;

/** The guide's commands to the windows, each waiting for its one answer. */
export class WindowCommands {
  readonly #pending = new Map<string, (result: GuideUiCommandResult) => void>();

  constructor(
    private readonly windowOf: (persona: WorkbenchPersona) => Pick<AppWindow, 'send'> | undefined,
  ) {}

  readonly dispatchGuideUi = async (
    persona: WorkbenchPersona,
    action: GuideUiAction,
  ): Promise<GuideUiCommandResult> => {
    const window = this.windowOf(persona);
    // The id is empty because no command was sent that could be answered.
    if (!window) return { requestId: '', ok: false, error: `No open ${persona} workbench window.` };
    const requestId = `guideui_${randomUUID()}`;
    const componentId = 'componentId' in action ? action.componentId : undefined;
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise((resolve, reject) => {
        // Stored before the send, so that even an immediate answer finds its resolver.
        this.#pending.set(requestId, resolve);
        const timedOut = new Error('Timed out waiting for renderer to inspect or highlight the UI.');
        timer = setTimeout(reject, ANSWER_LIMIT_MS, timedOut);
        window.send('onGuideUiCommand', { ...action, requestId, sessionId: 'guide' }).catch(reject);
      });
    } catch (error) {
      return { requestId, ok: false, componentId, error: errorText(error) };
    } finally {
      // Runs on every outcome. Without it, entries would pile up and answered commands would keep
      // their timers.
      clearTimeout(timer);
      this.#pending.delete(requestId);
    }
  };

  /** An answer for which nobody waits any more is dropped. */
  acknowledge(result: GuideUiCommandResult | undefined): void {
    if (result) this.#pending.get(result.requestId)?.(result);
  }
}
