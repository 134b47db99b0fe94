import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { access } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, isAbsolute, join } from 'node:path';
import { spawnChild } from '../../../node/process/spawnChild';
import { whichSync } from '../../../node/process/which';
import { errorText } from '../../../shared/errorText';

const ADDRESSES = ['http:', 'https:', 'mailto:'];
/** A program that opened something goes on running, or has ended well by then. */
const FAILS_WITHIN_MS = 1_500;

/** Answers why it could not be opened, if so. */
export async function openExternal(urlOrPath: string): Promise<string | undefined> {
  try {
    const target = await openable(urlOrPath);
    await seeItFail(await startOpener(target), target);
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

async function startOpener(target: string): Promise<ChildProcess> {
  if (process.platform === 'linux') {
    // Here the opened program descends from this process, so it must be started like every other child.
    const shipped = () => join(dirname(createRequire(import.meta.url).resolve('open')), 'xdg-open');
    const child = spawnChild(whichSync('xdg-open') ?? shipped(), [target], {
      detached: true,
      stdio: 'ignore',
    });
    await once(child, 'spawn');
    child.unref();
    return child;
  }
  // Loaded late: it brings much along that a start should not wait for.
  const { default: open } = await import('open');
  return open(target);
}

async function seeItFail(child: ChildProcess, target: string): Promise<void> {
  const exit = once(child, 'exit', { signal: AbortSignal.timeout(FAILS_WITHIN_MS) });
  const [code] = await exit.catch(() => [0]);
  if (code) throw new Error(`The system could not open ${target}. Check which program is set for it.`);
}
