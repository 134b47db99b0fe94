/*
 * Tables of launches pin which source wins when arguments and environment both name a persona or a
 * debugging port, and which values count as named at all.
 */
import { describe, expect, it } from 'vitest';
import { parseExplicitStartupPersona, parseRemoteDebuggingPort } from './launchArguments';

describe('the persona that a launch asks for', () => {
  it.each([
    [['--verbose', '--desktop', '--kest-arm'], {}, 'kest-desktop'],
    [['--persona=', '--varnet-arm'], {}, 'kest-arm'],
    [['--persona= Host '], {}, 'kest-desktop'],
    [['--persona', 'embedded'], {}, 'kest-arm'],
    [['--persona', 'nobody'], { KEST_PERSONA: 'desktop' }, 'kest-arm'],
    [['--persona'], { KEST_PERSONA: ' ', VARNET_PERSONA: 'desktop' }, 'kest-desktop'],
    [[], {}, undefined],
  ])('%j with %j is %s', (args, environment, persona) => {
    // An empty value, as in --persona=, is passed over and the search goes on, while an unknown
    // name such as nobody ends it with kest-arm although KEST_PERSONA says desktop.
    expect(parseExplicitStartupPersona(args, environment)).toBe(persona);
  });
});

describe('the remote debugging port', () => {
  it.each([
    [{ REMOTE_DEBUGGING_PORT: ' 9222 ' }, ['--remote-debugging-port=1'], '9222'],
    [{ REMOTE_DEBUGGING_PORT: '0' }, ['--Remote-Debugging-Port=09333'], '09333'],
    [{ REMOTE_DEBUGGING_PORT: 'abc' }, ['--remote-debugging-port', '9444'], '9444'],
    [{}, ['--remote-debugging-port=0', '--remote-debugging-port', '9555'], '9555'],
    [{}, ['--remote-debugging-port'], ''],
  ])('of %j and %j is "%s"', (environment, args, port) => {
    // Here the environment comes first; 0 and abc are no ports, so the arguments get their turn.
    expect(parseRemoteDebuggingPort(environment, args)).toBe(port);
  });
});
