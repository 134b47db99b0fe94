import type { JsonObject } from '../../../shared/settings/records';
import { onBoard } from '../link/boardOperation';
import { runOnBoard } from '../link/boardShell';

const RGB = ['rgb-red', 'rgb-green', 'rgb-blue'];
const SAFE_STATE = { 'rgb-red': 0, 'rgb-green': 0, 'rgb-blue': 0, 'user-led0': 255, 'user-led1': 255 };
/** Red, green, blue, yellow. */
const IDENTIFYING_COLOURS = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [255, 255, 0],
];

const fileOf = (led: string) => `/sys/class/leds/${led}/brightness`;
const write = (led: string, value: unknown) => `echo ${value} > ${fileOf(led)}`;

/** What the LEDs of a board read, in the order of the safe state, such as "0 0 0 255 255"; "?" for one that is missing. */
export function readingOf(leds: readonly JsonObject[]): { leds: string; isSafe: boolean } {
  const found = Object.entries(SAFE_STATE).map(([led, safe]) => {
    const value = leds.find(({ name }) => name === led)?.brightness;
    return { text: String(value ?? '?'), isSafe: value === safe };
  });
  return { leds: found.map(({ text }) => text).join(' '), isSafe: found.every(({ isSafe }) => isSafe) };
}

/** Shell text that needs no agent. Every LED is tried, also after one has failed. */
export const SAFE_STATE_SCRIPT = Object.entries(SAFE_STATE)
  .map(([led, value]) => write(led, value))
  .join('; ');

export function restore_safe_state() {
  const readBack = `cat ${Object.keys(SAFE_STATE).map(fileOf).join(' ')} | tr '\\n' ' '`;
  return onBoard(async ({ ssh_target }) => {
    const { rc, stdout, stderr } = await runOnBoard(ssh_target, `${SAFE_STATE_SCRIPT}; ${readBack}`, {
      timeout: 8,
    });
    return { ok: rc === 0, leds: stdout, error: rc === 0 ? null : stderr };
  });
}

/** Shows which board this is: its RGB LED goes through four colours, and back to the one that it had. */
export function blink_identify() {
  const show = (colour: unknown[]) => RGB.map((led, channel) => write(led, colour[channel]));
  const steps = [
    'set -e',
    ...RGB.map((led, channel) => `was${channel}=$(cat ${fileOf(led)} 2>/dev/null || echo 0)`),
    ...IDENTIFYING_COLOURS.flatMap((colour) => [...show(colour), 'usleep 180000 2>/dev/null || sleep 1']),
    ...show(['$was0', '$was1', '$was2']),
    'echo "RESTORED=$was0,$was1,$was2"',
  ];
  return onBoard(async ({ ssh_target }) => {
    const { rc, stdout, stderr } = await runOnBoard(ssh_target, steps.join('\n'), { timeout: 10 });
    return { ok: rc === 0, ssh_target, output: stdout || stderr };
  });
}
