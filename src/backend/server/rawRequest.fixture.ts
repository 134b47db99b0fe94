/*
 * Writes a request onto a plain socket and takes the raw answer apart. Whatever arrives is
 * gathered until the connection closes, so "Connection: close" is sent unless the caller replaces
 * it.
 */
import { connect } from 'node:net';

export interface RawAnswer {
  status: number;
  headers: Record<string, string>;
  body: string;
}

/** Sends a request byte by byte as written, which no HTTP client would do, and reads until the connection ends. */
export function rawRequest(
  port: number,
  line: string,
  headers: Record<string, string | undefined> = {},
  body: string | Buffer = '',
): Promise<RawAnswer> {
  // The caller's headers come last and win; an undefined value leaves a header out altogether. A
  // string body is counted in characters, so text beyond ASCII must be given as a Buffer.
  const sent = {
    Host: `127.0.0.1:${port}`,
    Connection: 'close',
    'Content-Length': String(body.length),
    ...headers,
  };
  const head = Object.entries(sent).flatMap(([name, value]) =>
    value === undefined ? [] : [`${name}: ${value}`],
  );
  return new Promise((resolve, reject) => {
    const socket = connect(port, '127.0.0.1');
    const received: Buffer[] = [];
    socket.on('data', (chunk) => received.push(chunk));
    socket.on('error', reject);
    socket.on('close', () => resolve(parseAnswer(Buffer.concat(received).toString('utf8'))));
    socket.write(`${line} HTTP/1.1\r\n${head.join('\r\n')}\r\n\r\n`);
    socket.write(body);
  });
}

function parseAnswer(text: string): RawAnswer {
  // Only the first blank line ends the head; later ones belong to the body and are put back below.
  const [head = '', ...rest] = text.split('\r\n\r\n');
  const [first = '', ...lines] = head.split('\r\n');
  const headers = lines.map((line) => {
    const at = line.indexOf(':');
    return [line.slice(0, at).toLowerCase(), line.slice(at + 1).trim()];
  });
  return {
    status: Number(first.split(' ')[1]),
    headers: Object.fromEntries(headers),
    body: rest.join('\r\n\r\n'),
  };
}
