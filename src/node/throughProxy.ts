import { STATUS_CODES } from 'node:http';
import type { Dispatcher, Pool as PoolOf } from 'undici';
import { errorText } from '../shared/errorText';
import { readProxyRules } from './proxyRules';

/** For the way through the proxy alone, not for the server's answer. */
const TUNNEL_WAIT_MS = 15_000;

/**
 * Has this process ask the network through the proxy that the user's environment names, as agents and package managers
 * do. Never fails: without a proxy that can be used, requests go the direct way.
 */
export async function askThroughProxy(): Promise<void> {
  const findProxy = readProxyRules(process.env);
  if (!findProxy) return;
  try {
    // Loading it takes a moment, which only those pay for who need it.
    const { Agent, Pool, ProxyAgent, setGlobalDispatcher } = await import('undici');
    const direct = new Agent();
    const proxies = new Map<string, Dispatcher>();
    const wayThrough = (proxy: URL) => {
      const known = proxies.get(proxy.href);
      if (known) return known;
      const factory = (origin: URL, options: PoolOf.Options) =>
        new Pool(origin, namingProxy(proxy.host, options));
      const way = new ProxyAgent({
        uri: proxy.origin,
        token: tokenOf(proxy),
        proxyTunnel: false,
        factory,
        clientFactory: (origin, options) => new Pool(origin, { ...options, headersTimeout: TUNNEL_WAIT_MS }),
      });
      proxies.set(proxy.href, way);
      return way;
    };
    setGlobalDispatcher(
      direct.compose((goDirect) => (options, handler) => {
        const proxy = options.origin && findProxy(new URL(options.origin));
        return proxy ? wayThrough(proxy).dispatch(options, handler) : goDirect(options, handler);
      }),
    );
  } catch (error) {
    console.error('[Proxy] Asking the network directly:', errorText(error));
  }
}

function tokenOf({ username, password }: URL): string | undefined {
  if (!username) return undefined;
  const [name, secret] = [username, password].map(decoded);
  return `Basic ${Buffer.from(`${name}:${secret}`).toString('base64')}`;
}

/** A "%" in a password may stand for itself. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Failures on the way to a server tell that it led through the proxy, which may be the one to mend. */
function namingProxy(host: string, options: PoolOf.Options): PoolOf.Options {
  const { connect } = options;
  if (typeof connect !== 'function') return options;
  return {
    ...options,
    connect: (target, done) =>
      connect(target, (...[error, socket]) =>
        error ? done(new Error(describeFailure(host, error)), null) : done(null, socket),
      ),
  };
}

function describeFailure(host: string, { name, message }: Error): string {
  if (name === 'HeadersTimeoutError') return `The proxy ${host} does not answer`;
  const [, status] = /^Proxy response \((\d+)\)/.exec(message) ?? [];
  if (!status) return `Through the proxy ${host}: ${message}`;
  return `The proxy ${host} refuses: ${status} ${STATUS_CODES[status] ?? ''}`.trim();
}
