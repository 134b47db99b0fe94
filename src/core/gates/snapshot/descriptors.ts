// Plain descriptors: over tens of thousands of small files, the handles of `fs/promises` cost more than the disk.
import * as fs from 'node:fs';
import { promisify } from 'node:util';

export const lstat = promisify(fs.lstat);
export const open = promisify(fs.open);
export const read = promisify(fs.read);
export const writeAll = promisify(fs.writeFile);
export const fchmod = promisify(fs.fchmod);
export const futimes = promisify(fs.futimes);
export const utimes = promisify(fs.utimes);
export const copyWhole = promisify(fs.copyFile);
export const close = promisify(fs.close);
