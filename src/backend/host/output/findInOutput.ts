import { withoutEscapes } from '../../../shared/terminals/escapes';

const LOCAL_URL =
  /(\bLocal\b(?: URL)?[^\w\n]{0,40})?(https?:\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1?\]):\d{2,5}(?:\/[^\s"'<>)]*)?)/gi;
/** A server that listens at all addresses of this computer. */
const ALL_ADDRESSES = /\/\/(0\.0\.0\.0|\[::\])/;

/** An address on this computer that a program has told. */
export interface ToldAddress {
  url: string;
  rank: 'debugger' | 'any' | 'page';
}

const RANKS = ['debugger', 'any', 'page'];

/**
 * The address that counts after more output: the last one of the highest rank. A server whose log names the pages that
 * are asked for has not moved.
 */
export function laterAddress(known: ToldAddress | undefined, output: string): ToldAddress | undefined {
  const latest = lastAddress(output);
  if (!known || !latest) return latest ?? known;
  const isRequest = latest.rank === 'any' && known.rank === 'any' && portOf(latest.url) === portOf(known.url);
  return isRequest || isLower(latest, known) ? known : latest;
}

function lastAddress(output: string): ToldAddress | undefined {
  if (!output.includes('://')) return undefined;
  let latest: ToldAddress | undefined;
  for (const [, label, told = ''] of withoutEscapes(output).matchAll(LOCAL_URL)) {
    const url = told.replace(ALL_ADDRESSES, '//localhost');
    // Bundlers and frameworks write it before the address of their page.
    const isPage = label?.startsWith('Local');
    const found: ToldAddress = { url, rank: isPage ? 'page' : url.includes('/json/') ? 'debugger' : 'any' };
    if (!latest || !isLower(found, latest)) latest = found;
  }
  return latest;
}

const isLower = (a: ToldAddress, b: ToldAddress) => RANKS.indexOf(a.rank) < RANKS.indexOf(b.rank);
const portOf = (url: string) => /:(\d+)(\/|$)/.exec(url)?.[1];

/** The address of a program that has told `known` before, as far as that is known. */
export function extractLocalUrlFromLog(log: string, known?: ToldAddress): string | null {
  return laterAddress(known, log)?.url ?? null;
}

const FRAMES = [/panicked at/, /^at /, /^File "/, /\berror TS\d+:/i, /^-->\s+\S+:\d+:\d+/];
const MOST_FRAMES = 24;

/** The lines that tell where in the sources something went wrong. */
export function extractHostStackFrames(output: string): string[] {
  return withoutEscapes(output)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => FRAMES.some((frame) => frame.test(line)))
    .slice(0, MOST_FRAMES);
}
