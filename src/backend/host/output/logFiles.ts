import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { withoutSecrets } from '../../debug/cleanOutput';
import { _read_bounded_file_tail } from '../../debug/runtime/logTail';
import { resolveContainedPath } from '../../paths/containment';
import type { TargetExecutionScope } from '../executionScope';
import { openAnew } from '../logPump/cappedLog';

export const BUILD_LOG = 'build.log';
export const RUN_LOG = 'run.log';
export const MAX_TARGET_LOG_BYTES = 262_144;
const KEPT_BYTES = MAX_TARGET_LOG_BYTES / 2;

/** The cleaned end of one of a target's logs; empty when there is none, or a link is on the way. */
export async function readTargetLog(
  { rootDir, runtimeRel }: TargetExecutionScope,
  name: string,
  characters?: number,
): Promise<string> {
  const file = resolveContainedPath(rootDir, `${runtimeRel}/${name}`);
  return file ? _read_bounded_file_tail(file, characters) : '';
}

/** Begins a log anew with this text. */
export function resetLogFile(path: string, text: string): void {
  tryWriting(path, () => replaceContent(path, withoutSecrets(text)));
}

/** Adds to a log, which keeps its latest half once it is full. A secret is only recognised within one piece. */
export function appendBoundedLog(path: string, text: string): void {
  const piece = Buffer.from(withoutSecrets(text));
  const { O_RDWR, O_APPEND, O_CREAT, O_NOFOLLOW = 0 } = constants;
  tryWriting(path, () =>
    withFile(openSync(path, O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW), (file) => {
      if (fstatSync(file).size + piece.length <= MAX_TARGET_LOG_BYTES) return writeFileSync(file, piece);
      const latest = Buffer.concat([readFileSync(file), piece]).subarray(-KEPT_BYTES);
      replaceContent(path, `[... log truncated to latest ${KEPT_BYTES} bytes ...]\n${latest}`);
    }),
  );
}

function tryWriting(path: string, write: () => void): void {
  try {
    // A cloned project may have put a link to any of the user's files there.
    if (lstatSync(path, { throwIfNoEntry: false })?.isFile() === false) rmSync(path);
    write();
  } catch {
    // The work goes on without its log.
  }
}

function replaceContent(path: string, text: string): void {
  withFile(openAnew(path), (file) => writeFileSync(file, text));
}

function withFile(descriptor: number, use: (descriptor: number) => void): void {
  try {
    use(descriptor);
  } finally {
    closeSync(descriptor);
  }
}
