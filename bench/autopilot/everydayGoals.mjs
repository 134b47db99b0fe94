// Goals of two steps, each started and brought to its end by itself, with the models and words that users have, and
// with what their agents do to the files that they name.
//   node bench/autopilot/everydayGoals.mjs [part of a name]
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ensureDisplay, installStandIn, startApplication } from '../application.mjs';
import { bundle } from './sources.mjs';

const PATIENCE_MS = 120_000;
/** A question that has run out of time is asked again. */
const MOST_QUESTIONS = 10;
/** By the file that each leaves. */
const STEPS = { 'cart.txt': 'write cart.txt one', 'checkout.txt': 'write checkout.txt two' };
const WINDOW = 8192;

ensureDisplay();
const { ModelServer, callTool, thinkFirst } = await import(
  await bundle('../../../test/standins/modelServer')
);
const NO_TOOLS = '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set';
/**
 * Wraps a script so that it refuses what does not fit, counting four characters as a token. A
 * prompt of 24,000 characters counts as 6000, so the script still answers with 2192 tokens asked
 * for, and refuses 2193.
 */
const inSmallWindow = (script) => (request) => {
  const asked = [request.system, ...request.messages.map(({ text }) => text)].join('').length / 4;
  const refusal = `This model's maximum context length is ${WINDOW} tokens.`;
  return asked + request.maxTokens > WINDOW ? { status: 400, error: refusal } : script(request);
};
/**
 * Looks into the folder twice before it submits a plan. With 25 s for each answer, the plan is
 * there after three answers, or 75 s at the earliest.
 */
const lookAround = (request) =>
  request.tools.includes('submit_plan') && request.toolResults.length < 2
    ? callTool('list_dir')
    : review(request);
/**
 * What a goal leaves out gets a default in `reach`. `given` is a file that exists from the start,
 * and `work` is what happens to the files between the two steps.
 */
const GOALS = [
  { name: 'thoughts of 900 tokens', script: thinkFirst(900, review) },
  { name: 'a small window', script: inSmallWindow(review) },
  { name: 'thoughts in a small window', script: inSmallWindow(thinkFirst(900, review)) },
  {
    name: 'no tools, and thoughts in the text',
    // Without tools `review` answers bare JSON. The braces in the thoughts stand before it, so
    // whoever takes the first pair for the answer gets an empty one.
    script: (request) =>
      request.tools.length > 0
        ? { status: 400, error: NO_TOOLS }
        : `<think>I answer {}</think>${review(request)}`,
  },
  { name: "an import's alias", goal: 'Move the store to @/lib/store' },
  { name: 'a long plan', mode: 'advanced' },
  {
    name: 'a file that is deleted',
    goal: 'Work off @TODO.md and delete it when everything is done',
    given: 'TODO.md',
    // The paths here and below are relative, so they depend on the change into the project's
    // folder before the first goal.
    work: () => rmSync('TODO.md'),
  },
  {
    name: 'a file that is renamed',
    goal: 'Rename @./old.ts to new.ts',
    given: 'old.ts',
    work: () => renameSync('old.ts', 'new.ts'),
  },
  {
    name: 'a name that becomes a folder',
    goal: 'Put the helpers into @src/utils',
    work: () => mkdirSync('src/utils', { recursive: true }),
  },
  {
    name: 'a file that becomes too large',
    goal: 'Write the list of all countries to @countries.json',
    // Ten characters 10,000 times, so 100,000 bytes.
    work: () => writeFileSync('countries.json', '"Iceland",'.repeat(10_000)),
  },
  {
    name: 'a file that becomes a picture',
    goal: 'Draw the logo as @logo.png',
    work: () => writeFileSync('logo.png', Buffer.from([0x89, 0x50, 0x4e, 0x47, 0, 0, 0, 0xff])),
  },
  {
    name: 'six new files',
    goal: 'Create @a.ts @b.ts @c.ts @d.ts @e.ts @f.ts',
    work() {
      for (const name of 'abcdef') writeFileSync(`${name}.ts`, 'export {};');
    },
  },
  {
    name: 'a file that grows',
    goal: 'Review the code and write what you find to @REVIEW.md',
    given: 'REVIEW.md',
    work: () => writeFileSync('REVIEW.md', '- A finding\n'.repeat(3000)),
  },
  ...[25, 50, 90].map((seconds) => ({ name: `answers after ${seconds} s`, seconds })),
  { name: 'a plan from answers after 25 s', mode: 'advanced', script: lookAround, seconds: 25 },
];

let userData = '';
const { page, folder, stop } = await startApplication(['claude'], {
  agentType: 'claude',
  prepare(tools) {
    userData = join(tools, '..', '..');
    const experimental = { autopilot_check_interval_seconds: 5 };
    writeFileSync(join(userData, 'settings.json'), JSON.stringify({ experimental }));
    installStandIn(tools);
  },
});
const ask = (name, ...args) => page.evaluate(([member, given]) => codingArea[member](...given), [name, args]);
try {
  // Split at spaces, so no argument may contain one. The commit names its own user and may be
  // empty, so it depends neither on git's settings nor on files in the folder.
  for (const args of ['init -q', 'add -A', '-c user.name=a -c user.email=a@b commit -qm first --allow-empty'])
    spawnSync('git', args.split(' '), { cwd: folder });
  process.chdir(folder);
  // One after the other, because the goals share the agent, the folder and the settings.
  for (const goal of GOALS.filter(({ name }) => name.includes(process.argv[2] ?? ''))) await reach(goal);
} finally {
  await stop();
}
console.log(`Load ${loadavg()[0].toFixed(1)}`);

async function reach({ name, script = review, seconds: thought = 0, mode, given, work, ...more }) {
  const { goal = 'Add a cart and a checkout' } = more;
  // With answers after 90 s this is 120 s and ten times 90 s, 1020 s in all.
  const patienceMs = PATIENCE_MS + MOST_QUESTIONS * thought * 1000;
  if (given) writeFileSync(given, 'All that is to be done');
  // A goal without `work` counts as done from the start, so the server never calls it.
  let isDone = !work;
  const server = await ModelServer.start(async (request) => {
    await sleep(thought * 1000);
    // Between the agent's two steps.
    if (!isDone && existsSync('cart.txt')) {
      // Set before the work and without an await after the check, so that requests that overlap
      // cannot do the work twice.
      isDone = true;
      work();
    }
    return script(request);
  });
  // The check of the model is as slow as its answers.
  server.checkScript = () => sleep(thought * 1000, 'READY');
  server.serveAllTiers(userData);
  // Files from the goal before would make `review` take the steps for done, and would set off
  // `work` at the first request.
  for (const file of Object.keys(STEPS)) rmSync(join(folder, file), { force: true });
  const startedAt = Date.now();
  const about = { goal, projectId: 'project', projectName: 'project' };
  const draft = mode && (await ask('draftAutopilotPlan', { ...about, sessionId: 'claude' }));
  const request = {
    ...about,
    level: 2,
    mode,
    advancedLock: draft?.plan,
    participants: [{ sessionId: 'claude' }],
  };
  // A plan that could not be drafted stands in for the start: its error is reported, and no run
  // exists.
  const { error, goalRun } = draft?.error ? draft : await ask('startAutopilotGoal', request);
  let run = goalRun;
  while (run?.status === 'running' && Date.now() - startedAt < patienceMs) {
    await sleep(500);
    run = (await ask('listAutopilotGoals')).find(({ id }) => id === run.id);
  }
  // Completed is not enough. Exactly two texts must have been typed, so a step that was sent twice
  // fails the goal with 3.
  const typed = run?.commands.filter(({ kind }) => ['kickoff', 'follow_up'].includes(kind)).length;
  const isReached = run?.status === 'completed' && typed === 2;
  const seconds = ((Date.now() - startedAt) / 1000).toFixed(0);
  console.log(
    `${name}: ${error ?? `${run.status}, ${typed} steps`}, ${seconds} s, ${server.requests.length} calls`,
  );
  if (!isReached) {
    process.exitCode = 1;
    for (const { outcome, request: what, reason } of (await ask('getAutopilotReport')).slice(0, 5))
      console.log(`  ${outcome}: ${what} (${reason})`);
    // The next goal uses the same terminal, so a run that is left over must not go on typing
    // there.
    if (run) await ask('stopAutopilotGoal', run.id);
  }
  await server.close();
}

function review({ system, tools }) {
  if (tools.includes('submit_plan')) {
    // The gates differ only in their ids; they all pass as soon as the second step has left its
    // file.
    const gates = Array.from({ length: 6 }, (_, id) => ({
      id: `gate-${id}`,
      command: 'test -e checkout.txt',
    }));
    // Cut from 554 characters to 390, with names after an @ that are no files of the project.
    const text = `Imports use @/lib/cart and @docs, ${'and the totals are right, '.repeat(20)}`.slice(0, 390);
    // Gates that several criteria share prove none of them, so no two have the same.
    const doneWhen = Array.from({ length: 12 }, (_, index) => {
      // The first six criteria have one gate each, the others a pair of neighbours: 6 gets gates 0
      // and 1, and 11 gets gates 5 and 0. That makes twelve different sets out of six gates.
      const own = gates[index % 6].id;
      return { text, gateIds: index < 6 ? [own] : [own, gates[(index + 1) % 6].id] };
    });
    return callTool('submit_plan', { doneWhen, gates });
  }
  if (system.includes('completion report')) return '{"executiveSummary":"Both steps are done."}';
  if (system.includes('settled with no further')) return '{"status":"completed","reason":"All is there"}';
  // The first file that is missing decides, in the order of `STEPS`. When both exist the lookup
  // gives undefined, and the action becomes "none".
  const answer = STEPS[Object.keys(STEPS).find((file) => !existsSync(join(folder, file)))];
  const verdict = { action: answer ? 'answer' : 'none', answer, reason: 'The next step' };
  return tools.length > 0 ? callTool('finish_turn_decision', verdict) : JSON.stringify(verdict);
}
