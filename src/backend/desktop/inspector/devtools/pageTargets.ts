import { once } from 'node:events';
import { get } from 'node:http';
import { json } from 'node:stream/consumers';
import { isJsonObject, trimmed } from '../../../../shared/jsonValues';
import type { JsonObject } from '../../../../shared/settings/records';

/** The program's own pages at a DevTools port. */
export async function list_page_targets(port: number, timeout = 1500): Promise<JsonObject[]> {
  const request = get({ host: '127.0.0.1', port, path: '/json/list', timeout, agent: false });
  request.on('timeout', () => request.destroy(new Error('timeout')));
  // Once the answer has begun, reading it fails instead.
  request.on('error', () => {});
  const [response] = await once(request, 'response');
  const listed = await json(response);
  return (Array.isArray(listed) ? listed : []).filter(isJsonObject).filter(isOwnPage);
}

function isOwnPage({ type, url, webSocketDebuggerUrl }: JsonObject): boolean {
  const isTool = /^(devtools|chrome-devtools|chrome-extension):\/\//.test(trimmed(url));
  return type === 'page' && !isTool && trimmed(webSocketDebuggerUrl) !== '';
}
