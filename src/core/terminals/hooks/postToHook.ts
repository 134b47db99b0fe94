import type * as Http from 'node:http';

/**
 * Resolves with the answer, and fails after the given time. Never through the proxy that the agent's tool uses, and
 * has perhaps set up for all requests of its process: the token and what was said stay on this computer.
 */
export function postToHook(http: typeof Http, url: string, body: string, waitMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const headers = { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(body) };
    const signal = AbortSignal.timeout(waitMs);
    const request = http.request(url, { method: 'POST', headers, signal, agent: false }, (answer) =>
      answer.resume().on('end', resolve).on('error', reject),
    );
    request.on('error', reject).end(body);
  });
}
