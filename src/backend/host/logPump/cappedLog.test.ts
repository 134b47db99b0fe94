import { mkdtempSync, readFileSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { CappedLog } from './cappedLog';

vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return { ...fs, writeSync: vi.fn(fs.writeSync) };
});

test('a full disk costs only the output that found no room', () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const log = new CappedLog(join(folder, 'app-run.log'), 4096);
  log.add(Buffer.from('before\n'));
  vi.mocked(writeSync).mockImplementationOnce(() => {
    throw new Error('ENOSPC');
  });
  log.add(Buffer.from('lost\n'));
  log.add(Buffer.from('after\n'));
  log.close();
  expect(readFileSync(join(folder, 'app-run.log'), 'utf8')).toBe('before\nafter\n');
});
