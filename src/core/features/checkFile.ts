/*
 * Reads the check report of a folder and sorts the outcome into a usable report, 'none' for a
 * missing file, and 'invalid' for everything else. The text comes through a guarded read that
 * gives undefined for a file it refuses; the parsed JSON is then tested member by member, and only
 * the known members are copied into the result. Errors end in the same three outcomes, so a caller
 * has no exception to handle.
 */
import { constants, type Stats } from 'node:fs';
import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../../node/readIfThere';
import type { ProjectCheck } from '../../shared/git/projectChecks';

export interface CheckFile {
  /** The commit at which the checks were made. */
  revision: string;
  checkedAt: string;
  checks: ProjectCheck[];
}

const FILE_NAME = '.kest-checks.json';
const LEGACY_FILE_NAME = '.varnet-checks.json';
const MAX_BYTES = 64 * 1024;
const MAX_CHECKS = 100;
const MAX_CRITERION = 240;
const MAX_DETAIL = 2000;
const COMMIT_ID = /^([0-9a-f]{40}|[0-9a-f]{64})$/;

/** Agents write this file: one fault anywhere, and nothing of it is believed. */
export async function readCheckFile(folder: string): Promise<CheckFile | 'none' | 'invalid'> {
  try {
    // The earlier name is tried only when the first is missing. A refused file gives undefined
    // instead of an error, so it ends as 'invalid' without this second try.
    const text = await readSmallFile(join(folder, FILE_NAME)).catch((error: unknown) => {
      if (isMissing(error)) return readSmallFile(join(folder, LEGACY_FILE_NAME));
      throw error;
    });
    return (text !== undefined && parseCheckFile(JSON.parse(text))) || 'invalid';
  } catch (error) {
    return isMissing(error) ? 'none' : 'invalid';
  }
}

/** Undefined for a link, a pipe, a large file, and one that is replaced or changes its size meanwhile. */
async function readSmallFile(path: string): Promise<string | undefined> {
  const seen = await lstat(path);
  if (!isSmallFile(seen)) return undefined;
  // The path may have changed since `lstat`: O_NOFOLLOW makes opening a link fail, and O_NONBLOCK
  // keeps a pipe without a writer from blocking the call.
  const file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  try {
    const opened = await file.stat();
    // Equal device and inode numbers show that the opened file is the one looked at before.
    if (!isSmallFile(opened) || opened.dev !== seen.dev || opened.ino !== seen.ino) return undefined;
    // One byte more than the size is asked for: where 10 bytes were expected, a file that has
    // grown gives 11 and one that was cut gives fewer, and both are refused.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(opened.size + 1), 0, opened.size + 1, 0);
    return bytesRead === opened.size ? buffer.toString('utf8', 0, bytesRead) : undefined;
  } finally {
    await file.close();
  }
}

const isSmallFile = (facts: Stats) => facts.isFile() && facts.size <= MAX_BYTES;

function parseCheckFile(value: unknown): CheckFile | undefined {
  const { version, revision, checkedAt, checks } = membersOf(value);
  if (version !== 1 || typeof revision !== 'string' || !COMMIT_ID.test(revision)) return undefined;
  if (typeof checkedAt !== 'string' || Number.isNaN(Date.parse(checkedAt))) return undefined;
  if (!Array.isArray(checks) || checks.length > MAX_CHECKS) return undefined;
  const valid = checks.map(parseCheck).filter((check) => check !== undefined);
  const criteria = new Set(valid.map(({ criterion }) => criterion));
  // One comparison catches faulty and repeated entries alike: two checks with the same criterion
  // leave a set of 1 against a length of 2. An empty list passes.
  return criteria.size === checks.length ? { revision, checkedAt, checks: valid } : undefined;
}

function parseCheck(value: unknown): ProjectCheck | undefined {
  const { criterion, passed, detail } = membersOf(value);
  const isValid =
    isText(criterion, MAX_CRITERION) && typeof passed === 'boolean' && isText(detail, MAX_DETAIL);
  return isValid ? { criterion, passed, detail } : undefined;
}

/**
 * Spreading null gives an empty object, so the callers can destructure whatever the JSON held and
 * let their type tests refuse it.
 */
const membersOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' ? { ...value } : {};

const isText = (value: unknown, most: number): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= most;
