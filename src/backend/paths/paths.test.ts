/*
 * Exercises path containment and archive extraction on real folders, links and tar files. Each
 * test gets a fresh `base`, on which the inner beforeEach hooks build after the outer one has run.
 * Containment works in `base/root` with `base/out` as the place beyond it; archives are packed
 * from `base/from` and extracted to `base/to`.
 */
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { safeExtractArchive } from './archive';
import { isContainedRealFile, resolveContainedPath } from './containment';

let base: string;
beforeEach(() => {
  // Answers are real paths, so expected ones match only if `base` holds no link; the system's
  // temporary folder may itself lie behind one.
  base = realpathSync(mkdtempSync(join(tmpdir(), 'paths-')));
});
afterEach(() => rmSync(base, { recursive: true }));

describe('containment', () => {
  beforeEach(() => {
    mkdirSync(join(base, 'root/in/.git'), { recursive: true });
    mkdirSync(join(base, 'out'));
    for (const file of ['in/a.txt', 'in/.ENV', 'in/.env.local', 'in/.envrc', 'in/.git/config']) {
      writeFileSync(join(base, 'root', file), '');
    }
    symlinkSync(join(base, 'out'), join(base, 'root/away'));
    symlinkSync('in', join(base, 'root/near'));
  });

  // Paths are judged once resolved: `../root/in` leaves and comes back, so it counts as `in`, and
  // `..data` is merely a name that starts with dots. `near/a.txt` ends inside but passes through a
  // link, which is refused by default.
  test.each([
    ['in/a.txt', 'in/a.txt'],
    ['in/new/file', 'in/new/file'],
    ['..data', '..data'],
    ['../root/in', 'in'],
    ['../out', undefined],
    ['/etc', undefined],
    ['', undefined],
    ['away/x', undefined],
    ['near/a.txt', undefined],
    ['in/a.txt/below', undefined],
  ])('%s → %s', (path, inside) => {
    const root = join(base, 'root');
    expect(resolveContainedPath(root, path)).toBe(inside && join(root, inside));
  });

  test('links are followed on request, but never out', () => {
    const root = join(base, 'root');
    expect(resolveContainedPath(root, 'near/a.txt', { rejectSymlinks: false })).toBe(join(root, 'in/a.txt'));
    expect(resolveContainedPath(root, 'away/x', { rejectSymlinks: false })).toBeUndefined();
    expect(resolveContainedPath(root, '', { allowEqual: true })).toBe(root);
  });

  test('files that hold secrets or history are not given out', () => {
    // `.ENV` is refused because case is ignored, `.git/config` because of its folder; `.envrc`
    // passes since the pattern wants the end or a dot after `.env`. `in` is no regular file.
    const served = ['in/a.txt', 'in/.ENV', 'in/.env.local', 'in/.envrc', 'in/.git/config', 'in'].filter(
      (path) => isContainedRealFile(join(base, 'root'), path),
    );
    expect(served).toEqual(['in/a.txt', 'in/.envrc']);
  });
});

describe('archives', () => {
  let destination: string;
  beforeEach(() => {
    destination = join(base, 'to');
    mkdirSync(join(base, 'from/top'), { recursive: true });
    writeFileSync(join(base, 'from/top/檔 案.txt'), 'new');
  });
  const pack = (...args: string[]) => {
    const archive = join(base, 'a.tar');
    execFileSync('tar', ['-cf', archive, '-C', join(base, 'from'), ...args]);
    return archive;
  };

  test('replaces the named folder and leaves its neighbours', async () => {
    // With blanks in both names, the member can only be told from the verbose line by matching it
    // against the plain listing.
    symlinkSync('檔 案.txt', join(base, 'from/top/to here'));
    mkdirSync(join(destination, 'top'), { recursive: true });
    writeFileSync(join(destination, 'top/old'), '');
    writeFileSync(join(destination, 'beside'), '');
    const result = await safeExtractArchive(pack('top'), destination, { expectedTopDir: 'top' });
    expect(result).toEqual({ ok: true, extractedDir: join(destination, 'top') });
    expect(readFileSync(join(destination, 'top/to here'), 'utf8')).toBe('new');
    expect(readdirSync(destination).sort()).toEqual(['beside', 'top']);
    expect(readdirSync(join(destination, 'top'))).not.toContain('old');
  });

  // Archives are functions because `base` is set only when a test runs, and `link` and `pipe` are
  // defined further down. `-P` keeps the leading `../` and `/` that tar would strip. From
  // `top/link`, `../../out` normalizes to `../out` and fails on the listing; `missing` becomes
  // `top/missing`, which passes there and is caught only in the staging folder.
  test.each<[string, () => string, string]>([
    [
      'a member above the destination',
      () => pack('-P', '--transform=s,^top,../top,', 'top'),
      'Unsafe archive entry',
    ],
    ['an absolute member', () => pack('-P', '--transform=s,^top,/top,', 'top'), 'Unsafe archive entry'],
    ['a link that leads out', () => pack(link('../../out')), 'Archive link escapes'],
    ['a link to nothing', () => pack(link('missing')), 'dangling symlink'],
    ['a pipe', () => pack(pipe()), 'forbidden special device/FIFO'],
    ['another top folder', () => pack('--transform=s,^top,top-extra,', 'top'), 'outside expected root'],
  ])('refuses %s and leaves nothing behind', async (_, archive, error) => {
    const result = await safeExtractArchive(archive(), destination, { expectedTopDir: 'top' });
    expect(result).toEqual({ ok: false, error: expect.stringContaining(error) });
    // Staging folders are made inside the destination, so an empty listing also shows that they
    // were removed.
    expect(readdirSync(destination)).toEqual([]);
  });

  const link = (target: string) => {
    symlinkSync(target, join(base, 'from/top/link'));
    return 'top';
  };
  const pipe = () => {
    execFileSync('mkfifo', [join(base, 'from/top/pipe')]);
    return 'top';
  };
});
