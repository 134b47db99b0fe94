import { BlockList, isIP } from 'node:net';
import type { Environment } from '../shared/environment';

/** This computer, boards on a cable, and the networks of homes and companies: no proxy leads there. */
const NEARBY = addressList(
  '0.0.0.0/32 127.0.0.0/8 10.0.0.0/8 172.16.0.0/12 192.168.0.0/16 169.254.0.0/16',
  '::/128 ::1/128 fc00::/7 fe80::/10',
);
const NEARBY_NAME = /^[^.]+$|\.(localhost|local)$/;
/** Many write an address without its protocol; other tools take it for this one. */
const BARE_ADDRESS = /^[^/]+:\d+\/?$/;

/** Finds the proxy that the user's environment names for an address; undefined where none can be used. */
export type FindProxy = (address: URL) => URL | undefined;

/** Undefined when the environment names no proxy at all. */
export function readProxyRules(env: Environment): FindProxy | undefined {
  const all = readProxy(env, 'all_proxy');
  const http = readProxy(env, 'http_proxy') ?? all;
  const https = readProxy(env, 'https_proxy') ?? all ?? http;
  if (!https) return undefined;
  const exceptions = (read(env, 'no_proxy') ?? '').toLowerCase().split(/[\s,]+/);
  return (address) => {
    const host = address.hostname.replace(/^\[|\]$|\.$/g, '');
    const port = address.port || (address.protocol === 'https:' ? '443' : '80');
    if (isIP(host) ? isIn(NEARBY, host) : NEARBY_NAME.test(host)) return undefined;
    if (exceptions.some((exception) => covers(exception, host, port))) return undefined;
    return address.protocol === 'https:' ? https : http;
  };
}

const read = (env: Environment, name: string) => env[name] || env[name.toUpperCase()];

/** One of another kind, or with a typing error, counts as none. */
function readProxy(env: Environment, name: string): URL | undefined {
  const value = read(env, name)?.trim() ?? '';
  const text = BARE_ADDRESS.test(value) ? `http://${value}` : value;
  if (!/^https?:/i.test(text) || !URL.canParse(text)) return undefined;
  const url = new URL(text);
  // A "#" or "/" in a password ends the address early: what is left names another computer.
  return url.pathname === '/' && !url.search && !url.hash ? url : undefined;
}

function covers(exception: string, host: string, port: string): boolean {
  if (exception === '*') return true;
  if (exception.includes('/')) return isIP(host) !== 0 && isIn(addressList(exception), host);
  const [, name = exception, itsPort = port] = isIP(exception) ? [] : (/^(.+):(\d+)$/.exec(exception) ?? []);
  const domain = name.replace(/^\*?\.|^\[|\]$/g, '');
  return domain !== '' && itsPort === port && (host === domain || host.endsWith(`.${domain}`));
}

/** Of ranges such as "10.0.0.0/8"; leaves out what is none. */
function addressList(...ranges: string[]): BlockList {
  const list = new BlockList();
  for (const range of ranges.flatMap((some) => some.split(' '))) {
    const [address = '', bits = ''] = range.split('/');
    const isWhole = /^\d+$/.test(bits) && Number(bits) <= (isIP(address) === 4 ? 32 : 128);
    if (isIP(address) && isWhole) list.addSubnet(address, Number(bits), kindOf(address));
  }
  return list;
}

const isIn = (list: BlockList, address: string) => list.check(address, kindOf(address));

function kindOf(address: string) {
  return isIP(address) === 4 ? 'ipv4' : 'ipv6';
}
