import { type SpawnOptions, spawn } from 'node:child_process';
import { afterEach, expect, test, vi } from 'vitest';
import { spawnChild } from './spawnChild';

vi.mock('node:child_process', () => ({ spawn: vi.fn() }));

const ONLY_ALONG_PATH = 'NoDefaultCurrentDirectoryInExePath';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.each([
  ['not set by the user', undefined, { env: { A: 'b' } }, [true, undefined]],
  ['nor with the environment of this process', undefined, {}, [true, undefined]],
  ['set by the user for all programs', '1', {}, [true, '1']],
])('on Windows only this start looks along PATH alone: %s', (_, users, options: SpawnOptions, expected) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  vi.stubEnv(ONLY_ALONG_PATH, users);
  const seen: unknown[] = [];
  vi.mocked(spawn).mockImplementation((_program, _args, { env = process.env }) => {
    seen.push(ONLY_ALONG_PATH in process.env, env[ONLY_ALONG_PATH]);
    return vi.fn()();
  });
  spawnChild('git', ['status'], options);
  expect(seen).toEqual(expected);
  expect(process.env[ONLY_ALONG_PATH]).toBe(users);
});
