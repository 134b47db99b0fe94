// Names the tests that a run skipped, and those that passed only at their second try, with what the first one said.
export default class TestRemarks {
  onTestRunEnd(modules) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests) {
      const result = test.result();
      if (result.state === 'skipped') this.say('Skipped', test, result.note);
      if (test.diagnostic()?.flaky) this.say('Needed a second try', test, result.errors[0]?.message);
    }
  }

  say(what, test, why = 'no reason given') {
    console.log(
      `${what}: ${test.module.relativeModuleId} > ${test.fullName}\n  ${why.split('\n', 3).join('\n  ')}`,
    );
  }
}
