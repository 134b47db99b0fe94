import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { access } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { errorText } from '../../../shared/errorText';

const ADDRESSES = ['http:', 'https:', 'mailto:'];
/** A program that opened something goes on running, or has ended well by then. */
const FAILS_WITHIN_MS = 1_500;

/** Answers why it could not be opened, if so. */
export async function openExternal(urlOrPath: string): Promise<string | undefined> {
  try {
    const target = await openable(urlOrPath);
    // Loaded late: it brings much along that a start should not wait for.
    const { default: open } = await import('open');
    await seeItFail(await open(target));
  } catch (error) {
    return errorText(error);
  }
}

async function openable(urlOrPath: string): Promise<string> {
  if (isAbsolute(urlOrPath)) {
    await access(urlOrPath);
    return urlOrPath;
  }
  const url = new URL(urlOrPath);
  if (!ADDRESSES.includes(url.protocol)) throw new Error(`Not an address to open: ${urlOrPath}`);
  return url.href;
}

async function seeItFail(child: ChildProcess): Promise<void> {
  const exit = once(child, 'exit', { signal: AbortSignal.timeout(FAILS_WITHIN_MS) });
  const [code] = await exit.catch(() => [0]);
  if (code) throw new Error('No program on this system opens it');
}
