import { expect, test } from 'vitest';
import { askAgent } from '../context/asking/askAgent';
import { Bench } from './bench';
import { markOf } from './byteRules';
import { anyOf, chanceOf, type Happening, randomTrial } from './randomTrial';
import { steeringAlone } from './steeringAlone';

// bench/autopilot-random.mjs runs many more.
const FIRST_SEED = Number(process.env.PELM_TRIAL_FIRST_SEED ?? 1);
const SEEDS = Number(process.env.PELM_TRIAL_SEEDS ?? 6);
const STEPS = 500;

const seeds = Array.from({ length: SEEDS }, (_, index) => FIRST_SEED + index);

test.each(seeds)(
  'whatever happens, questions between agents go only where they may (seed %i)',
  async (seed) => {
    const bench = new Bench(steeringAlone);
    const { autopilot, startRun } = bench.controller;
    const [a, b, c] = [await bench.open('a'), await bench.open('b'), await bench.open('c')];
    startRun(a, b, c);
    let count = 0;
    const isAsked: Happening = [
      16,
      'is asked',
      ({ id }, one) => {
        Object.assign(autopilot.sharedContexts.get(id) ?? {}, { clarificationAttempts: 0 });
        askAgent(autopilot, anyOf(bench.terminals, one).id, id, `Busy? ${markOf(++count)}`, '');
      },
    ];
    await randomTrial(bench, chanceOf(seed), STEPS, [isAsked]);
    expect(bench.terminals.flatMap(({ agent }) => agent.typedByAutopilot)).not.toEqual([]);
  },
);
