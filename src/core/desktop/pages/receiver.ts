import type Protocol from 'devtools-protocol';
import type { PageReceiver } from '../page/port';
import type { Session } from '../protocol/connection';
import type { World } from './frameSessions';

/** The function of a page that takes what the application tells it, held by a handle that page code cannot see. */
export interface Receiver {
  call<K extends keyof PageReceiver>(method: K, args: Parameters<PageReceiver[K]>): Promise<void>;
}

/** Takes the receiver that the page's port has just put on the global object, and removes it from there. */
export function takeReceiver({ session, contextId }: World, name: string): Promise<Receiver> {
  const key = JSON.stringify(name);
  return receiverIn(session, {
    contextId,
    expression: `(() => { const receiver = window[${key}]; delete window[${key}]; return receiver; })()`,
  });
}

/** The receiver that a script returns. */
export async function receiverIn(
  session: Session,
  script: Protocol.Runtime.EvaluateRequest,
): Promise<Receiver> {
  const { result } = await session.send('Runtime.evaluate', script);
  return {
    async call(method, args) {
      const { exceptionDetails } = await session.send('Runtime.callFunctionOn', {
        objectId: result.objectId,
        // The browser takes several times as long for arguments of their own.
        functionDeclaration: `function () { return this.${method}(...${JSON.stringify(args)}); }`,
        awaitPromise: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    },
  };
}
