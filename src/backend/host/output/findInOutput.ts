import { withoutEscapes } from '../../../shared/terminals/escapes';

const LOCAL_URL = /https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\]):\d{2,5}(?:\/[^\s"'<>)]*)?/gi;

/** The address on this computer that a program told last. A debugger's listing counts only when there is no other. */
export function extractLocalUrlFromLog(log: string): string | null {
  const urls = withoutEscapes(log).match(LOCAL_URL) ?? [];
  return urls.findLast((url) => !url.includes('/json/')) ?? urls.at(-1) ?? null;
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
