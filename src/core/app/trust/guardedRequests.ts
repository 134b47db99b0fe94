import { MENU_READY } from '../../../shared/contract/members';
import type { FrameRef } from '../../desktop/types';
import type { MessageHandlers, RequestHandlers } from '../requests';
import type { PersonaWindow } from '../windows/personaWindows';

/**
 * Everything that a page can ask of the core. The services' handlers are added while the core starts, before
 * the first window opens; none runs for a frame that is not trusted.
 */
export class GuardedRequests {
  #requests: RequestHandlers = {};
  #messages: MessageHandlers = {};

  constructor(private readonly isTrusted: (from: FrameRef) => boolean) {}

  add(requests: RequestHandlers, messages: MessageHandlers = {}): void {
    Object.assign(this.#requests, requests);
    Object.assign(this.#messages, messages);
  }

  /** Serves one window's page. */
  serve(caller: PersonaWindow): void {
    caller.window.listen(MENU_READY, (_args, from) => {
      if (this.isTrusted(from)) caller.actions.pageReady();
    });
    for (const [name, handler] of Object.entries(this.#requests)) {
      caller.window.handle(name, async (args, from) => {
        if (!this.isTrusted(from)) throw new Error(`Untrusted IPC sender rejected for ${name}`);
        return Reflect.apply(handler, undefined, [caller, ...args.map(absentAsUndefined)]);
      });
    }
    for (const [name, handler] of Object.entries(this.#messages)) {
      caller.window.listen(name, (args, from) => {
        if (!this.isTrusted(from)) return;
        try {
          Reflect.apply(handler, undefined, [caller, ...args.map(absentAsUndefined)]);
        } catch (error) {
          console.error(`[Window ${caller.persona}] ${name}:`, error);
        }
      });
    }
  }
}

/** An argument that the page left out arrives as null when another one follows it. */
function absentAsUndefined(arg: unknown): unknown {
  return arg ?? undefined;
}
