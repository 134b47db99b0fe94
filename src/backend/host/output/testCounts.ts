import { withoutEscapes } from '../../../shared/terminals/escapes';

const NONE_OF_PYTHON = /^Ran 0 tests in/m;
/** The same of Rust, Node, Mocha, CTest and Go. */
const NONE =
  /^(running 0 tests|(# |ℹ )tests 0| *0 passing.*|No tests were found!!!|\?\s+\S+\s+\[no test files\]|ok\s.*\[no tests to run\])$/m;
/** Another part of the same check may have run some. */
const SOME =
  /^(Ran|running|# tests|ℹ tests) [1-9]|\b[1-9]\d* (tests? )?(passed|passing)\b|^ok\s(?!.*\[no tests to run\])/m;

/** What to tell of a check that has found no test: many tools end then as if all were well. */
export function missingTests(output: string): string {
  const text = withoutEscapes(output).replaceAll('\r', '');
  if (SOME.test(text)) return '';
  if (NONE_OF_PYTHON.test(text))
    return "No test was run. Tests written for pytest need it in the project's Python environment.";
  return NONE.test(text) ? 'No test was run.' : '';
}
