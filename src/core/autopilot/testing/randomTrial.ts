/*
 * Drives a bench of fake terminals through a seeded sequence of events. Each step draws a
 * terminal, an event by its weight and a waiting time, notes them in a story, lets the event
 * happen and then lets the time pass. Watchers on the bytes written to each terminal set a flag
 * when a rule is broken, and the loop stops at that flag. The story's end is then thrown as an
 * error, or returned for the caller's own checks.
 */
import { seededRandom } from '../machine/randomEvents.fixture';
import type { Bench } from './bench';
import { USERS_LETTER, watchBytes } from './byteRules';
import type { FakeTerminal, Steering } from './fakeTerminal';

const SHOWN_STEPS = 80;
/**
 * 5 stands twice and so comes up in two of eleven draws. The short waits let events overlap; the
 * long ones let slow timers run out.
 */
const WAITS_MS = [5, 5, 30, 100, 190, 210, 500, 1500, 3100, 16_000, 70_000] as const;

/** Picks one, the same for the same seed. */
export type Chance = <const T>(...values: readonly [T, ...T[]]) => T;

/** Something that may happen to a terminal, and how often among the others. */
export type Happening = [
  weight: number,
  name: string,
  happen: (terminal: FakeTerminal, one: Chance) => unknown,
];

export function chanceOf(seed: number): Chance {
  // All draws share this generator. One draw more or less in any event shifts everything after it,
  // and a known seed then tells another story.
  const random = seededRandom(seed);
  // Near seeds begin with near numbers.
  for (let round = 0; round < 3; round++) random();
  // With four values, 0.6 gives floor(2.4) = 2, the third value.
  return (...values) => values[Math.floor(random() * values.length)] ?? values[0];
}

/** What agents and people do. */
const HAPPENINGS: Happening[] = [
  [
    14,
    'ends its turn',
    ({ agent }, one) => agent.mode === 'working' && agent.finish(one('Done.', 'Which one?')),
  ],
  [1, 'works by itself', ({ agent }) => agent.work()],
  [3, 'asks a permission', ({ agent }, one) => agent.askPermission(one('npm test', 'ls src', 'sudo reboot'))],
  [1, 'shows a dialog', ({ agent }) => agent.showDialog(' Pick a colour', ' ❯ 1. Red', '   2. Blue')],
  [1, 'will swallow a key', ({ agent }, one) => agent.swallow(one('\r', '1'))],
  [
    1,
    'will put stopped prompts back, or not',
    ({ agent }, one) => Object.assign(agent, { takesPromptBack: one(true, false) }),
  ],
  [1, 'exits, or not', (terminal, one) => one(true, false, false, false) && terminal.exitAgent()],
  [4, 'is launched again', (terminal) => terminal.agent.mode === 'exited' && terminal.relaunchAgent()],
  [1, 'gets a letter', (terminal) => terminal.press(USERS_LETTER)],
  [2, 'will get a letter while the Autopilot types', interruptTyping],
  [
    2,
    'gets a key',
    (terminal, one) => terminal.press(one('\r', '\x1b', '\x03', '\x15', '\x7f', '\x1b[5~', '\x1b[A')),
  ],
  [2, 'gets a prompt', (terminal) => terminal.press(`Go ${USERS_LETTER}`, '\r')],
  [
    3,
    'gets an answer',
    (terminal, one) => terminal.session.monitor.promptQuestion() && terminal.press(one('1', '3')),
  ],
  [1, 'gets a hand-over', handOver],
];

function interruptTyping(terminal: FakeTerminal, one: Chance): void {
  // Drawn now and not when the Autopilot types, so the order of draws does not depend on its
  // timing.
  const [letter, afterMs] = [one('a', 'b', 'c') + USERS_LETTER, one(0, 30, 150, 250)];
  terminal.onAutopilotInput = () => {
    // The handler takes itself out first, so only one input is interrupted. A second draw before
    // that input replaces the first.
    terminal.onAutopilotInput = () => {};
    setTimeout(() => terminal.press(letter), afterMs);
  };
}

function handOver(terminal: FakeTerminal): void {
  const { adapter } = terminal;
  if (adapter.status() !== 'completed' && adapter.status() !== 'waiting_input') return;
  // `beginHandover` runs at once; what it returns runs 300 ms later, so other events can fall in
  // between.
  setTimeout(terminal.beginHandover(`Review ${USERS_LETTER}`), 300);
}

/**
 * Lets things happen at random, with some time after each. Fails, with the last steps, as soon as the Autopilot
 * writes what it must not; else it answers them.
 */
export async function randomTrial(
  bench: Bench<Steering>,
  one: Chance,
  steps: number,
  more: Happening[],
): Promise<string> {
  const happenings = [...HAPPENINGS, ...more, [4, 'sweep', () => bench.sweep()] satisfies Happening];
  // An event of weight 14 lies in the list 14 times. The events above weigh 37 together; with 13
  // from the goal test and 4 for the sweep, a turn ends in 14 of 54 draws.
  const lots = happenings.flatMap((happening) => Array<Happening>(happening[0]).fill(happening));
  const story: string[] = [];
  let isBroken = false;
  for (const terminal of bench.terminals) {
    // A broken rule is only noted here. The loop sees the flag before its next step, so the
    // current step still finishes its wait.
    watchBytes(terminal, (rule, written) => {
      isBroken = true;
      story.push(`BROKEN in ${terminal.id}: ${rule} ${JSON.stringify(written)}`);
    });
  }
  for (let step = 0; step < steps && !isBroken; step++) {
    const [terminal, [, name, happen]] = [anyOf(bench.terminals, one), anyOf(lots, one)];
    const waitMs = one(...WAITS_MS);
    const before = `${terminal.agent.mode}, box ${JSON.stringify(terminal.agent.box.slice(-20))}`;
    // Noted before it happens, so that a BROKEN line stands below the step that led to it. The
    // mode and the box are those from before the event.
    story.push(`${step}: ${terminal.id} (${before}) ${name}, then ${waitMs} ms`);
    // The result is not awaited: what an event starts goes on while later ones happen.
    happen(terminal, one);
    await bench.pass(waitMs);
  }
  const lastSteps = story.slice(-SHOWN_STEPS).join('\n');
  if (isBroken) throw new Error(lastSteps);
  return lastSteps;
}

export function anyOf<T>([first, ...rest]: readonly T[], one: Chance): T {
  // `Chance` needs at least one value, and an empty list has none to give. A list whose first item
  // is undefined is refused, too.
  if (first === undefined) throw new Error('Nothing to choose from');
  return one(first, ...rest);
}
