// Runs the tests. A file in which one fails gets a second try, from its start: on a busy machine a real window or shell
// can miss a beat, and what was left behind then is no ground to try again on. A fault shows twice.
import { parseCLI, startVitest } from 'vitest/node';

export async function runTests(args) {
  const { filter, options } = parseCLI(['vitest', 'run', '--reporter=dot', ...args]);
  const first = await run(filter, options);
  // A failure without a file, such as "No tests", cannot be repeated; it stays among the failures
  // of the first run.
  const repeated = new Set(first.failures.flatMap(({ file }) => file ?? []));
  if (repeated.size > 0) console.log('What failed is tried once more, from the start of its file.');
  const second = repeated.size > 0 ? await run([...repeated], options) : undefined;

  const isLast = ({ file }) => !repeated.has(file);
  // For a repeated file only the second run counts, also for its tests that had passed. If a.test
  // has 10 passed, and b.test first 4 passed and 1 failed, then 5 passed, the result is 15 passed
  // and none failed.
  const last = (kind) => [...first[kind].filter(isLast), ...(second?.[kind] ?? [])];
  const failures = last('failures');
  const skipped = last('skipped');
  // Tests skipped for the same reason are told in one line, with the last of them as the example.
  // A test without a reason is keyed by its own name and so stands alone.
  const reasons = new Map(skipped.map((test) => [test.why ?? test.name, test]));
  for (const [reason, test] of reasons) {
    const count = skipped.filter(({ why }) => why === reason).length;
    say('Skipped', count > 1 ? { ...test, name: `${count} tests, such as ${test.name}` } : test);
  }
  for (const test of first.failures) {
    if (!failures.some(({ name }) => name === test.name)) say('Needed a second try', test);
  }
  return { passed: last('passed').length, failed: failures.length };
}

async function run(filter, options) {
  const { state } = await startVitest('test', filter, { ...options });
  const modules = state.getTestModules();
  const tests = modules.flatMap((module) => [...module.children.allTests()]);
  const having = (outcome) => tests.filter((test) => test.result().state === outcome);
  const failed = having('failed');
  // A file can fail without a failed test, for instance when it does not load. Files with a failed
  // test are left out here, or they would count twice.
  const broken = modules.filter((module) => !module.ok() && !failed.some((test) => test.module === module));
  const strayErrors = state.getUnhandledErrors();
  const failures = [
    ...failed.map((test) => describe(test, test.result().errors[0]?.message)),
    ...broken.map((module) => describe(module, module.errors()[0]?.message)),
    ...strayErrors.map(({ VITEST_TEST_PATH: file, message }) => ({ file, name: `${file}`, why: message })),
  ];
  // A run that finds no test files must not pass as one without failures.
  if (modules.length === 0) failures.push({ name: 'No tests' });
  return {
    passed: having('passed').map((test) => describe(test)),
    skipped: having('skipped').map((test) => describe(test, test.result().note)),
    failures,
  };
}

/**
 * Takes a test, which names its module, or a module itself, which has no `fullName` and is then
 * called by its path alone.
 */
function describe(entity, why) {
  const { moduleId: file, relativeModuleId } = entity.module ?? entity;
  return { file, name: [relativeModuleId, entity.fullName].filter(Boolean).join(' > '), why };
}

/**
 * Only the first three lines of a reason are shown.
 */
function say(what, { name, why = 'no reason given' }) {
  console.log(`${what}: ${name}\n  ${why.split('\n', 3).join('\n  ')}`);
}
