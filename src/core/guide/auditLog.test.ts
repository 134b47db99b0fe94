import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { OperationAuditLog } from './auditLog';

beforeEach(() => void vi.useFakeTimers({ now: 1_800_000_000_000 }));
afterEach(() => void vi.useRealTimers());

describe('recording', () => {
  it.each([
    ['Authorization: Bearer abc.DEF-123_456', 'Authorization: [REDACTED]'],
    ['used sk-abcdefghij1234 here', 'used [REDACTED] here'],
    [`key AIza${'x'.repeat(20)}`, 'key [REDACTED]'],
    [`ghp_${'a1'.repeat(8)}`, '[REDACTED]'],
    ['xoxb-1234567890-ab', '[REDACTED]'],
    ['login Password = hunter2 now', 'login [REDACTED] now'],
    ['access_token=kept', 'access_token=kept'],
    ['two\r\n\tlines  of   text ', 'two lines of text'],
  ])('keeps no secret of %j', (detail, stored) => {
    expect(new OperationAuditLog().record({ action: 'a', detail })?.detail).toBe(stored);
  });

  it('redacts before it cuts, so that no half of a secret stays', () => {
    const action = `${'x'.repeat(70)} sk-${'a'.repeat(30)}`;
    expect(new OperationAuditLog().record({ action })?.action).toBe(`${'x'.repeat(70)} [REDACTED`);
  });

  it('takes whatever a window sends', () => {
    const log = new OperationAuditLog();
    expect(log.record({ action: ' \t ' })).toBeNull();
    expect(
      log.record({ action: 7, category: ' Terminal ', status: 'OK', persona: 'desktop', at: 'now' }),
    ).toEqual({
      id: expect.stringMatching(/^op_[0-9a-f]{8}$/),
      at: Date.now(),
      persona: 'kest-arm',
      category: 'terminal',
      action: '7',
      status: 'ok',
    });
    expect(log.record({ action: 'b', category: 'system', status: 'warn' })).toMatchObject({
      category: 'ui',
      status: 'ok',
    });
  });

  it('folds a repeat within 250 ms into the entry before it', () => {
    const log = new OperationAuditLog();
    const first = log.record({ action: 'control.click', at: 1000 });
    expect(log.record({ action: 'control.click', at: 1200 })).toEqual({ ...first, at: 1200 });
    log.record({ action: 'control.click', at: 1500 });
    log.record({ action: 'other', at: 1500 });
    log.record({ action: 'control.click', at: 1500 });
    expect(log.size()).toBe(4);
  });

  it.each([
    [200, 200],
    [5, 10],
    [5000, 2000],
  ])('a log made with size %i holds %i', (size, held) => {
    const log = new OperationAuditLog(size);
    for (let index = 0; index <= held; index += 1) log.record({ action: `a${index}` });
    expect(log.size()).toBe(held);
    expect(log.query({ limit: 100 }).entries.at(-1)?.action).toBe(`a${held}`);
  });
});

describe('querying', () => {
  it('answers the newest matches, oldest first', () => {
    const log = new OperationAuditLog();
    for (let index = 0; index < 150; index += 1) {
      log.record({ action: `a${index}`, at: Date.now() - (149 - index) * 1000, persona: 'kest-desktop' });
    }
    log.record({ action: 'board', category: 'terminal', at: Date.now() });
    const actions = (query: Parameters<typeof log.query>[0]) => log.query(query).entries.map((e) => e.action);
    expect(actions({ limit: 2.9 })).toEqual(['a149', 'board']);
    expect([undefined, 0, 500].map((limit) => actions({ limit }).length)).toEqual([30, 1, 100]);
    expect(actions({ sinceMs: 1000 })).toEqual(['a148', 'a149', 'board']);
    expect(actions({ sinceMs: Date.now() })).toEqual(['a149', 'board']);
    expect(actions({ category: 'nonsense', limit: 1 })).toEqual(['a149']);
    expect(log.query({ persona: 'kest-arm' })).toMatchObject({
      entries: [{ action: 'board' }],
      totalBuffered: 151,
    });
  });
});
