// Random events break no invariant of the state machine, and the same input gives the same output.
//   node bench/autopilot/machine.mjs [events]
import { isDeepStrictEqual } from 'node:util';
import { bundle } from './sources.mjs';

const EVENTS_PER_SEED = 500;
/**
 * By default 1,000,000 / 500 = 2000 seeds.
 */
const events = Number(process.argv[2] ?? 1_000_000);
const { brokenInvariants, createEmptyControllerState, randomEvent, reduceControllerEvent, seededRandom } =
  await import(await bundle('machine/machine', 'machine/state', 'machine/randomEvents.fixture'));

let accepted = 0;
// Each seed begins with an empty state, so the seed and step in an error message are enough to
// find the failing event again.
for (let seed = 1; seed <= events / EVENTS_PER_SEED; seed++) {
  const random = seededRandom(seed);
  let state = createEmptyControllerState();
  for (let step = 0; step < EVENTS_PER_SEED; step++) {
    const event = randomEvent(state, random);
    // The time is made from the step, 100 apart, instead of being read from a clock; otherwise the
    // second call below could not be expected to agree.
    const next = reduceControllerEvent(state, event, step * 100);
    const broken = brokenInvariants(state, next.state);
    if (!isDeepStrictEqual(next, reduceControllerEvent(state, event, step * 100)))
      broken.push('another output');
    if (broken.length > 0) throw new Error(`Seed ${seed}, step ${step}, ${event.type}: ${broken.join(', ')}`);
    // An event that changes nothing gives back the very same state object.
    if (next.state !== state) accepted++;
    state = next.state;
  }
}
console.log(`${events} events, of which ${accepted} changed something: no invariant was broken`);
