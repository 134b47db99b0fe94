export type TestRuns = 'some' | 'none';

/** Where test tools count their tests: those that ran, or all of them and those that were left out. */
const COUNTS = [
  // A file or a suite may have "passed" though none of its tests ran.
  /^(?!.*\bTest (?:Files|Suites)\b).*?\b(?<ran>\d+) (?:tests? |scenarios? )?(?:x?pass(?:ed|es|ing)?|xfailed)\b/,
  /(?:#|ℹ|--) +pass +(?<ran>\d+)/,
  /"(?:numPassedTests|passes)": ?(?<ran>\d+)/,
  /\b(?:Ok|Expected Fail|Passed): +(?:Total )?(?<ran>\d+)/,
  /\[ +PASSED +\] (?<ran>\d+)/,
  /\b(?<all>\d+) (?:tests?|examples?|specs?|runs), (?:with )?(?=\d)(?:.*\b(?<out>\d+) (?:tests? )?(?:skip|pending|excluded|omissions))?/,
  /\bTests(?: run: |: |=)(?<all>\d+), (?:.*\bSkipped: (?<out>\d+))?/,
  /\bTest run with (?<all>\d+) tests?\b/,
  /\bRan (?<all>0) tests\b/,
  /\bRan (?<all>\d+) tests? in .* OK(?:.*\bskipped=(?<out>\d+))?/,
];
/** TAP, Go, CTest, Gradle. */
const RAN = [
  /^\s*ok \d+\b(?!.* # (?:SKIP|TODO)\b)/,
  /^(?:PASS )?ok\s+\S+\s+(?:[\d.]+s|\(cached\))(?!.*\[no tests to run\])/,
  /--- PASS: /,
  /\bTest +#\d+: .* Passed /,
  /^(?:> Task )?:(?:[\w.-]+:)*(?:test|\w+Test)(?: UP-TO-DATE| FROM-CACHE)?$/,
  /\bAll tests passed\b/,
];
const LEFT_OUT = [
  /\bno (?:\w+ )?tests? (?:cases |is |was |were )?(?:files|found|executed|defined|available|to run|r[au]n|match)|\ball tests skipped/i,
  /(?:^|\bTests:?)[\s=]*[1-9]\d* (?:tests? )?(?:skipped|todo)\b/,
  /^\s*(?:1\.\.0|ok \d+ .* # SKIP)\b/,
  /--- SKIP: /,
  /\bTest +#\d+: .*\*\*\*(?:Skipped|Not Run)/,
  /:(?:test|\w+Test) NO-SOURCE$/,
];
/** What these lines say depends on the next one: Go ends with "PASS" and "ok" though it has run no test. */
const UNFINISHED = /^PASS$|^\s*--- SKIP: |: no tests to run$|\bRan \d+ tests? in /;

/** Reads an output line by line, and answers what a line says of tests having run. */
export function testRunReader(): (line: string) => TestRuns | undefined {
  let begun = '';
  return (line) => {
    if (!line) return undefined;
    const text = begun + line;
    begun = UNFINISHED.test(line) ? begun || `${line} ` : '';
    return testRunsIn(text);
  };
}

function testRunsIn(text: string): TestRuns | undefined {
  for (const pattern of COUNTS) {
    const { ran, all, out = 0 } = pattern.exec(text)?.groups ?? {};
    const count = ran ?? all;
    if (count) return Number(count) > Number(out) ? 'some' : 'none';
  }
  if (RAN.some((pattern) => pattern.test(text))) return 'some';
  return LEFT_OUT.some((pattern) => pattern.test(text)) ? 'none' : undefined;
}
