import { withoutEscapes } from '../../../shared/terminals/escapes';

const LOCAL_URL =
  /(\bLocal\b(?: URL)?[^\w\n]{0,40})?(https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\]):\d{2,5}(?:\/[^\s"'<>)]*)?)/gi;

/** An address on this computer that a program has told. */
export interface ToldAddress {
  url: string;
  rank: 'debugger' | 'any' | 'page';
}

const RANKS = ['debugger', 'any', 'page'];

/** The address that counts after more output: the last one of the highest rank. */
export function laterAddress(known: ToldAddress | undefined, output: string): ToldAddress | undefined {
  if (!output.includes('://')) return known;
  let latest = known;
  for (const [, label, url = ''] of withoutEscapes(output).matchAll(LOCAL_URL)) {
    // Bundlers and frameworks write it before the address of their page.
    const isPage = label?.startsWith('Local');
    const rank = isPage ? 'page' : url.includes('/json/') ? 'debugger' : 'any';
    if (!latest || RANKS.indexOf(rank) >= RANKS.indexOf(latest.rank)) latest = { url, rank };
  }
  return latest;
}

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
