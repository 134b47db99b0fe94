// How long the local rules take for a request that is made to stall them.
//   node bench/autopilot/hostileScreen.mjs
import { loadavg } from 'node:os';
import { bundle } from './sources.mjs';

const WANTED_MS = 10;
const QUESTION = 'Do you want to proceed?';
const COMMANDS = {
  'git with 2,000 options': `git ${'-c -C '.repeat(1000)}status`,
  '9,000 characters of rm -r': 'rm -r '.repeat(1500),
};
const { requestHardStop } = await import(await bundle('screen/permissionRequest'));

for (const [name, command] of Object.entries(COMMANDS)) {
  const wrapped = command.match(/.{1,200}/g).map((row) => ` │ ${row}`);
  const rows = ['─'.repeat(200), ' Bash command', ...wrapped, ` ${QUESTION}`, ' ❯ 1. Yes', '   2. No'];
  const times = Array.from({ length: 21 }, () => {
    const start = performance.now();
    // At the highest level all rules that can stop a command for good are tried.
    for (const level of [1, 3]) requestHardStop(rows, QUESTION, level);
    return (performance.now() - start) / 2;
  });
  const [first, median] = [times[0], times.toSorted((a, b) => a - b)[10]];
  console.log(`${name}: first ${first.toFixed(1)} ms, median ${median.toFixed(1)} ms`);
  if (median > WANTED_MS) process.exitCode = 1;
}
console.log(`at most ${WANTED_MS} ms wanted; load ${loadavg()[0].toFixed(1)}`);
