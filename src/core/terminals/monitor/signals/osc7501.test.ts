/*
 * Checks how a payload becomes a report or is refused for the agent type, and how the scanner
 * keeps a cut probe between chunks.
 */
import { expect, test } from 'vitest';
import type { AgentType } from '../../../../shared/terminals/records';
import { Osc7501ProbeScanner, type Osc7501Report, parseOsc7501Report } from './osc7501';

const base64 = (text: string) => Buffer.from(text).toString('base64url');

/**
 * A bad optional field is dropped without losing the report: progress 101 is out of range, and a*b
 * is not base64. State words are case-sensitive, so DONE gives unknown, while kind is lowercased.
 * An empty id passes, a filled one refuses the report.
 */
const PAYLOADS: [AgentType, string, Osc7501Report | undefined][] = [
  ['claude', 'state=working:app=claude-code', { state: 'running', rawState: 'working', app: 'claude-code' }],
  ['codex', 'state=working:app=claude-code', undefined],
  ['shell', 'state=idle:app=pi', undefined],
  ['pi', 'state=idle', undefined],
  ['shell', 'state=clear', { state: 'clear', rawState: 'clear' }],
  ['codex', 'state=clear:app=pi', undefined],
  ['codex', 'state=blocked:app=codex:id=startup/trust', undefined],
  [
    'codex',
    'app=codex:id=:kind=AUTH:state=blocked',
    { state: 'needs_attention', rawState: 'blocked', app: 'codex', kind: 'auth' },
  ],
  ['pi', 'state=DONE:app=pi:progress=101:msg=a*b', { state: 'unknown', rawState: 'DONE', app: 'pi' }],
  [
    'pi',
    `state=done:app=pi:progress=40:title=${base64('\x07Tests — ok ')}:msg=${base64('é'.repeat(300))}`,
    {
      state: 'completed',
      rawState: 'done',
      app: 'pi',
      progress: 40,
      title: 'Tests — ok',
      message: 'é'.repeat(240),
    },
  ],
  ['pi', '?:x', undefined],
];

test.each(PAYLOADS)('%s reads %s', (agentType, payload, expected) => {
  expect(parseOsc7501Report(agentType, payload)).toEqual(expected);
});

test('finds every probe once, also one that is cut', () => {
  const scanner = new Osc7501ProbeScanner();
  const chunks = ['a\x1b]7501;?\x07text', 'text', '\x1b]75', '01; ? \x1b', '\\', 'text', '\x1b]7501;?:x\x07'];
  // The probe cut into three is found only at the fifth chunk, whose backslash completes the ESC
  // kept from the fourth.
  expect(chunks.map((chunk) => scanner.scan(chunk))).toEqual([true, false, false, false, true, false, false]);
  scanner.scan('\x1b]7501;');
  // Without the reset, the kept start and the next chunk would together match as a probe.
  scanner.reset();
  expect(scanner.scan('?\x07')).toBe(false);
});
