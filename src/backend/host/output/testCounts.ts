import { withoutEscapes } from '../../../shared/terminals/escapes';
import { testRunReader } from '../../../shared/terminals/testRuns';

/** What to tell of a check in which no test has run: many tools end then as if all were well. */
export function missingTests(output: string): string {
  const text = withoutEscapes(output);
  const read = testRunReader();
  const runs = new Set(text.split(/\r?\n/).map(read));
  if (runs.has('some') || !runs.has('none')) return '';
  return /^Ran 0 tests in/m.test(text)
    ? "No test was run. Tests written for pytest need it in the project's Python environment."
    : 'No test was run.';
}
