import type Protocol from 'devtools-protocol';
import type { Session } from '../protocol/connection';
import type { WindowEvents } from '../types';

const KEPT_MESSAGES = 1_000;

/** What the page writes to its console, and the errors that nobody caught. */
export function followConsole(session: Session, tell: (message: WindowEvents['console']) => void): void {
  let count = 0;
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const [frame] = stackTrace?.callFrames ?? [];
    tell({
      level: type,
      text: args.map(describe).join(' '),
      source: frame?.url ?? '',
      line: (frame?.lineNumber ?? -1) + 1,
    });
    // The browser keeps every logged object alive for whoever may ask for it.
    count += 1;
    if (count % KEPT_MESSAGES === 0) session.send('Runtime.discardConsoleEntries').catch(() => {});
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    tell({ level: 'error', text: exception?.description ?? text, source: url ?? '', line: lineNumber + 1 });
  });
}

function describe({ value, description, type }: Protocol.Runtime.RemoteObject): string {
  return value === undefined ? (description ?? type) : String(value);
}
