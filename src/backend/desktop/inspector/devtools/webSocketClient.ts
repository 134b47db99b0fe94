import { createHash, randomBytes } from 'node:crypto';
import { connect, type Socket } from 'node:net';
import { masked, OPCODES, readFrameHead, writeFrame } from './frames';

const WS_GUID = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const MAX_WS_MESSAGE_BYTES = 64 * 1024 * 1024;
const READ_BYTES = 64 * 1024;

/** What went wrong between the inspector and a program's window. */
export class CdpError extends Error {}

interface Handlers {
  onOpen(): void;
  onText(text: string): void;
  onClose(reason: string): void;
}

/** As much of a WebSocket as a DevTools endpoint on this computer needs. */
export class WebSocketClient {
  private readonly socket: Socket;
  private readonly key = randomBytes(16).toString('base64');
  /** The socket reads straight into this. A frame that has begun has all its room here, so it is never copied. */
  private inbox = Buffer.allocUnsafe(READ_BYTES);
  private filledBytes = 0;
  private missingBytes = 0;
  private fragments: Buffer[] = [];
  private fragmentBytes = 0;
  private handshakeDone = false;
  private closed = false;

  constructor(
    address: string,
    private readonly handlers: Handlers,
  ) {
    const url = URL.canParse(address) ? new URL(address) : undefined;
    if (url?.protocol !== 'ws:' || !url.port || !['127.0.0.1', 'localhost', '[::1]'].includes(url.hostname)) {
      throw new CdpError(`Unsupported WebSocket URL: ${address}`);
    }
    const request = [
      `GET ${url.pathname}${url.search} HTTP/1.1`,
      `Host: ${url.host}`,
      'Upgrade: websocket',
      'Connection: Upgrade',
      `Sec-WebSocket-Key: ${this.key}`,
      'Sec-WebSocket-Version: 13',
    ];
    const onread = {
      buffer: () => this.inbox.subarray(this.filledBytes),
      callback: (count: number) => {
        this.receive(count);
        return true;
      },
    };
    const host = url.hostname.replace(/[[\]]/g, '');
    this.socket = connect({ host, port: Number(url.port), noDelay: true, onread })
      .on('error', ({ message }) => this.close(message))
      .on('close', () => this.close('closed'));
    this.socket.write(`${request.join('\r\n')}\r\n\r\n`);
  }

  sendText(text: string): void {
    if (!this.closed) this.socket.write(writeFrame(OPCODES.text, Buffer.from(text)));
  }

  close(reason = 'closed locally'): void {
    if (this.closed) return;
    this.closed = true;
    this.socket.destroy();
    this.handlers.onClose(reason);
  }

  private receive(count: number): void {
    this.filledBytes += count;
    this.missingBytes = Math.max(0, this.missingBytes - count);
    if (this.missingBytes > 0) return;
    let bytes = this.inbox.subarray(0, this.filledBytes);
    while (!this.closed) {
      const used = this.handshakeDone ? this.takeFrame(bytes) : this.takeHandshake(bytes);
      if (used === 0) break;
      bytes = bytes.subarray(used);
    }
    // A new one, because the fragments of a message still lie in the old.
    this.inbox = Buffer.allocUnsafe(bytes.length + (this.missingBytes || READ_BYTES));
    this.filledBytes = bytes.copy(this.inbox);
  }

  /** These two answer how many bytes they have used. */
  private takeHandshake(bytes: Buffer): number {
    const end = bytes.indexOf('\r\n\r\n');
    if (end < 0) return 0;
    const answer = bytes.toString('latin1', 0, end);
    const [status = ''] = answer.split('\r\n');
    const accept = /\n\s*sec-websocket-accept\s*:(.*)/i.exec(answer)?.[1]?.trim();
    const expectedAccept = createHash('sha1')
      .update(this.key + WS_GUID)
      .digest('base64');
    this.handshakeDone = `${status} `.includes(' 101 ') && accept === expectedAccept;
    if (this.handshakeDone) this.handlers.onOpen();
    else this.close(`WebSocket handshake rejected: ${status || 'no response'}`);
    return end + 4;
  }

  private takeFrame(bytes: Buffer): number {
    const head = readFrameHead(bytes);
    if (!head) return 0;
    if (head.length > MAX_WS_MESSAGE_BYTES) {
      this.close('WebSocket message too large');
      return 0;
    }
    const end = head.start + head.length;
    this.missingBytes = Math.max(0, end - bytes.length);
    if (this.missingBytes > 0) return 0;
    const payload = masked(bytes.subarray(head.start, end), head.mask);
    if (head.opcode === OPCODES.close) this.close('peer closed');
    else if (head.opcode === OPCODES.ping) this.socket.write(writeFrame(OPCODES.pong, payload));
    else if (head.opcode !== OPCODES.pong) this.addFragment(payload, head.isLast);
    return end;
  }

  private addFragment(payload: Buffer, isLast: boolean): void {
    this.fragments.push(payload);
    this.fragmentBytes += payload.length;
    if (this.fragmentBytes > MAX_WS_MESSAGE_BYTES) this.close('WebSocket message too large');
    if (!isLast || this.closed) return;
    this.fragmentBytes = 0;
    this.handlers.onText(joined(this.fragments.splice(0)).toString('utf8'));
  }
}

/** Without a copy where one part holds it all. */
function joined(parts: Buffer[]): Buffer {
  const [only, ...others] = parts;
  return only && others.length === 0 ? only : Buffer.concat(parts);
}
