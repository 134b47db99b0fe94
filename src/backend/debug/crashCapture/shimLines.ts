import { basename, resolve } from 'node:path';
import { isInside } from '../../paths/containment';
import { resolveRealPath } from '../../paths/realPath';
import { _describe_exit_signal } from '../exitCodes';
import { type CrashReportSummary, lookUpSymbol } from './crashSummary';

export const SHIM_LIBRARY = process.platform === 'darwin' ? 'diag-crash-shim.dylib' : 'diag-crash-shim.so';

/** From here on only the project's own frames are worth their room. */
const MOST_FOREIGN_FRAMES = 6;

interface Frame {
  pc: string;
  base?: string;
  mod: string;
  sym: string;
}

/** Reads what the shim has written among a program's output. `root` is the project's real path. */
export async function readShimLines(output: string, root: string): Promise<CrashReportSummary> {
  if (!output.includes('[KEST_CRASH]')) return {};
  return { frames: await collectFrames(output, root), signal_reason: reasonOf(output), raw_output: output };
}

function reasonOf(output: string): string | null {
  const [, number, address, pc] = /\[KEST_CRASH\]\s+sig=(\d+)\s+addr=(\S+)\s+pc=(\S+)/.exec(output) ?? [];
  if (number === undefined) return null;
  return `${_describe_exit_signal(-Number(number)) ?? `SIG${number}`} at address ${address} (pc ${pc})`;
}

async function collectFrames(output: string, root: string): Promise<string[]> {
  const frames: string[] = [];
  const taken = new Set<string>();
  for (const frame of output.split(/\r?\n/).flatMap(parseFrame)) {
    const module = resolveRealPath(resolve(root, frame.mod));
    const isOwn = isInside(root, module, false);
    if (!isOwn && frames.length >= MOST_FOREIGN_FRAMES) continue;
    const symbol = (isOwn && (await sourceOf(frame, module, root))) || frame.sym;
    const place = `${frame.mod}\n${symbol}`;
    if (taken.has(place)) continue;
    taken.add(place);
    frames.push(`#${frames.length} ${frame.pc} ${symbol} [${basename(frame.mod)}]`);
  }
  return frames;
}

/** None for another line, and for the frames of the signal's own handling. */
function parseFrame(line: string): Frame[] {
  if (!line.startsWith('[KEST_FRAME]')) return [];
  const field = (name: string) => new RegExp(`\\s${name}=(\\S+)`).exec(line)?.[1];
  // A path may hold blanks.
  const [, mod, sym = '?'] = /\smod=(.+?)(?:\s+sym=(\S+))?\s*$/.exec(line) ?? [];
  const pc = field('pc');
  if (!pc || !mod || mod.includes(SHIM_LIBRARY) || sym.includes('_sigtramp')) return [];
  return [{ pc, base: field('base'), mod, sym }];
}

/** The function, with its file and line when the program was built with them. */
async function sourceOf({ pc, base }: Frame, module: string, root: string): Promise<string> {
  if (base === undefined || ![pc, base].every((address) => /^0x[\da-f]+$/i.test(address))) return '';
  if (process.platform === 'darwin') return lookUpSymbol(['atos', '-o', module, '-l', base, pc], root);
  const distance = BigInt(pc) - BigInt(base);
  const offset = `0x${distance > 0n ? distance.toString(16) : 0}`;
  const source = await lookUpSymbol(['addr2line', '-f', '-C', '-p', '-e', module, offset], root);
  return source.includes('??:0') ? '' : source;
}
