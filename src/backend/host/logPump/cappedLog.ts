import {
  closeSync,
  constants,
  existsSync,
  fstatSync,
  ftruncateSync,
  lstatSync,
  mkdirSync,
  openSync,
  writeSync,
} from 'node:fs';
import { dirname } from 'node:path';

/** A cap below this would leave no room for the output beside the line that tells of the cut. */
export const LEAST_CAP = 2048;
const ROOM_FOR_HEADER = 160;

/** A log that never grows beyond its cap: once it is full, it begins anew with the latest half of what it held. */
export class CappedLog {
  private readonly limit: number;
  private readonly keep: number;
  private file: { descriptor: number; inode: number } | undefined;
  /** The output that stands in the file. */
  private chunks: Buffer[] = [];
  private size = 0;
  private position = 0;
  private cuts = 0;

  constructor(
    private readonly path: string,
    private readonly cap: number,
  ) {
    this.limit = cap - ROOM_FOR_HEADER;
    this.keep = Math.floor(this.limit / 2);
  }

  /** Output that cannot be written is lost; the program goes on all the same. */
  add(chunk: Buffer): void {
    try {
      const descriptor = this.open();
      if (this.size + chunk.length > this.limit) {
        this.cut(descriptor, chunk);
      } else {
        this.write(descriptor, chunk);
        this.chunks.push(chunk);
        this.size += chunk.length;
      }
    } catch {
      // A full disk may have room again for the next output, which goes on behind the earlier one.
    }
  }

  close(): void {
    if (this.file) closeSync(this.file.descriptor);
    this.file = undefined;
  }

  /** The file as it is, or a new one when somebody has removed or replaced it. */
  private open(): number {
    if (this.file && isStillAt(this.path, this.file.inode)) return this.file.descriptor;
    this.close();
    const descriptor = openAnew(this.path);
    this.file = { descriptor, inode: fstatSync(descriptor).ino };
    this.chunks = [];
    this.size = 0;
    this.position = 0;
    this.cuts = 0;
    return descriptor;
  }

  private cut(descriptor: number, chunk: Buffer): void {
    const latest = latestLines(Buffer.concat([...this.chunks, chunk]), this.keep);
    this.chunks = [latest];
    this.size = latest.length;
    this.cuts += 1;
    const header = `[...app-run.log rotated #${this.cuts}: capped at ${this.cap} bytes, keeping latest ${this.size} bytes...]\n`;
    this.position = 0;
    this.write(descriptor, Buffer.concat([Buffer.from(header), latest]));
    // Only now: whoever reads the log meanwhile does not find it empty.
    ftruncateSync(descriptor, this.position);
  }

  /** Written by position: after a cut the next output follows the shorter content. */
  private write(descriptor: number, bytes: Buffer): void {
    this.position += writeSync(descriptor, bytes, 0, bytes.length, this.position);
  }
}

/**
 * Opens a log without the output of earlier runs. A link in its place is not followed. Its folder is made again when it
 * was cleaned away, but not those above it: they go only with the whole project.
 */
export function openAnew(path: string): number {
  if (!existsSync(dirname(path))) mkdirSync(dirname(path));
  const { O_WRONLY, O_CREAT, O_TRUNC, O_NOFOLLOW = 0 } = constants;
  return openSync(path, O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW);
}

/** The end of the output, from the beginning of a line on where there is one. */
function latestLines(content: Buffer, keep: number): Buffer {
  const start = content.length - keep;
  const lineEnd = content.indexOf('\n', start);
  const isInside = lineEnd >= 0 && lineEnd < content.length - 1;
  // A copy: a part of the old content would hold on to all of it.
  return Buffer.from(content.subarray(isInside ? lineEnd + 1 : start));
}

function isStillAt(path: string, inode: number): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.ino === inode;
}
