import { type RunnerTestCase, type RunnerTestSuite, TestRunner } from 'vitest';
import { whyNoDesk } from '../../../scripts/boxTools.mjs';

const reason = whyNoDesk();

/** Skips every test, and what its file would set up for it. */
export default class WithoutDesk extends TestRunner {
  override async onBeforeRunSuite(suite: RunnerTestSuite): Promise<void> {
    for (const hooks of Object.values(TestRunner.getSuiteHooks(suite))) hooks.length = 0;
    await super.onBeforeRunSuite(suite);
  }

  override onBeforeTryTask(test: RunnerTestCase): void {
    test.context.skip(reason);
  }
}
