import { isJsonObject, parseJsonObject } from '../../../../shared/jsonValues';
import type { JsonObject } from '../../../../shared/settings/records';
import { CdpError, WebSocketClient } from './webSocketClient';

const CDP_CALL_TIMEOUT_MS = 10_000;

type OnEvent = (method: string, params: JsonObject) => void;

/** Numbered commands to one page, and its events. Once closed it stays so. */
export class CdpConnection {
  closed = false;
  private nextId = 0;
  private readonly pending = new Map<number, (reply: JsonObject) => void>();
  private readonly socket: WebSocketClient;

  static open(url: string, onEvent: OnEvent): Promise<CdpConnection> {
    return new Promise((resolve, reject) => {
      const connection: CdpConnection = new CdpConnection(url, onEvent, (failure) =>
        failure === undefined
          ? resolve(connection)
          : reject(new CdpError(`DevTools connection failed: ${failure}`)),
      );
    });
  }

  private constructor(
    url: string,
    private readonly onEvent: OnEvent,
    onOpened: (failure?: string) => void,
  ) {
    this.socket = new WebSocketClient(url, {
      onOpen: () => {
        clearTimeout(timer);
        onOpened();
      },
      onText: (text) => this.receive(parseJsonObject(text) ?? {}),
      onClose: (reason) => {
        this.closed = true;
        clearTimeout(timer);
        onOpened(reason);
        for (const settle of this.pending.values())
          settle({ error: { message: 'DevTools connection closed' } });
      },
    });
    const timer = setTimeout(() => this.socket.close('timeout'), CDP_CALL_TIMEOUT_MS);
  }

  call(method: string, params: object = {}, timeoutMs = CDP_CALL_TIMEOUT_MS): Promise<JsonObject> {
    if (this.closed) return Promise.reject(new CdpError('DevTools connection is closed'));
    const id = ++this.nextId;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.pending.delete(id);
        reject(new CdpError(`${method} timed out after ${Math.round(timeoutMs / 1000)}s`));
      }, timeoutMs);
      this.pending.set(id, ({ result, error }) => {
        clearTimeout(timer);
        this.pending.delete(id);
        if (isJsonObject(error)) reject(new CdpError(`${method}: ${error.message || 'CDP error'}`));
        else resolve(isJsonObject(result) ? result : {});
      });
      this.socket.sendText(JSON.stringify({ id, method, params }));
    });
  }

  close(): void {
    this.socket.close();
  }

  private receive(message: JsonObject): void {
    const { id, method, params } = message;
    try {
      if (typeof id === 'number') this.pending.get(id)?.(message);
      else if (typeof method === 'string') this.onEvent(method, isJsonObject(params) ? params : {});
    } catch {
      // Whatever a page sends, it must not end the backend.
    }
  }
}
