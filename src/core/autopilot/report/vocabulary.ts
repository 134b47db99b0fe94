/** The words in which agents tell of their checks, in English and Traditional Chinese. */

/** English terms match as whole words, with any white space for a blank; Chinese ones anywhere. */
function terms(english: string, chinese = ''): RegExp {
  const words = String.raw`\b(?:${english.replaceAll(' ', String.raw`\s+`)})\b`;
  return new RegExp(chinese ? `${words}|${chinese}` : words, 'i');
}

export const GENERAL = 'general';

const VERIFICATION_SCOPE_PATTERNS = {
  integration: terms('integration', '整合'),
  unit: terms('unit', '單元'),
  e2e: terms(String.raw`e2e|end[\s-]+to[\s-]+end`, '端對端'),
  smoke: terms('smoke', '冒煙測試'),
  regression: terms('regression', '回歸測試'),
  acceptance: terms('acceptance', '驗收'),
  system: terms('system tests?', '系統測試'),
  functional: terms('functional', '功能測試'),
  contract: terms('contract', '契約測試'),
  performance: terms('performance|perf|benchmark|load|stress', '效能|壓測'),
  security: terms('security|audit', '安全'),
  typecheck: terms(String.raw`tsc|type[\s-]?check(?:ed|ing)?`, '型別檢查'),
  lint: terms('lint(?:ed|ing)?|eslint|prettier'),
  build: terms('build|built|building|(?:compil|bundl|packag)(?:e|ed|ing)', '建置|編譯|打包'),
  deploy: terms('deploy(?:ed|ing|ment)?|releas(?:e|ed|ing)|publish(?:ed|ing)?', '部署|發佈'),
  hardware: terms('hardware|board|device|firmware|(?:flash|boot)(?:ed|ing)?|target', '硬體|開發板|韌體'),
  docker: terms('docker|container'),
  ui: terms('ui|browser|electron|playwright'),
};

/** No count of tests is theirs because a label names them. */
export const SCOPES_WITHOUT_TESTS = new Set(['build', 'deploy', 'lint', 'typecheck', 'docker']);

export function extractScopesFromText(text: string): string[] {
  return Object.entries(VERIFICATION_SCOPE_PATTERNS).flatMap(([scope, pattern]) =>
    pattern.test(text) ? scope : [],
  );
}

export const CLAUSE_SKIPPED_RE = terms(
  [
    'skip(?:ped|ping)?|not run|not yet (?:run|tested|executed|verified)|unrun|omitted|pending|disabled|ignored',
    "deferred|(?:did|has|have|wo)n'?t run|will (?:be )?run|to be run|plan(?:ned)? to run|scheduled for|tomorrow",
    'later|0 (?:test|check|spec)s? (?:run|executed|passed)',
  ].join('|'),
  '跳過|略過|未執行|沒跑|未跑|暫緩|尚未|還沒|明天|之後|稍後|待執行|待跑|待測|未驗證|不跑|才跑',
);

/** Up to three words, as they stand between a number and what it counts. */
export const FEW_WORDS = String.raw`\s+(?:[\w-]+\s+){0,3}`;
export const TEST_WORD = '(test|check|spec|case|suite)s?';
const ANY_TEST = TEST_WORD.replace('(', '(?:');
export const CHINESE_FEW_WORDS = String.raw`\s*[個項條筆]?\s*[\u4e00-\u9fff]{0,4}`;

/** The same without a further number, or a word that leads over to other tests: "3 passed and no tests fail". */
const KIND_OF_TEST = String.raw`\s+(?:(?!(?:\d+|no|and|pass(?:ed)?)\s)[\w-]+\s+){0,3}`;
/** Node's test runner ends each good run with "pass 12" and "fail 0". */
const FAIL = String.raw`fails?(?!-|\s+\d)`;
const NO_PASS = "(?:did|do|does)(?: not|n['’]?t) pass";
const COUNTED_AFTER = String.raw`(?:fail|failed:|failures:)\s+[1-9]\d*`;
const SOME = String.raw`(?:[1-9]\d*|(?<!\b(?:not|no)\s+)(?:one|two|three|four|five|six|seven|eight|nine|ten))`;

export const CLAUSE_FAILED_RE = terms(
  [
    String.raw`[1-9]\d* (?:errors?|failures?)|${SOME} ${FAIL}|${SOME}${KIND_OF_TEST}${TEST_WORD} ${FAIL}|${COUNTED_AFTER}`,
    String.raw`failed|failing|${NO_PASS}|non-zero|exit\x20code [1-9]\d*|not exit\x20code\x200`,
  ].join('|'),
  '失敗|錯誤|未通過|不通過|沒有?通過',
);

const NONE = String.raw`\b(?:no|none|not one)\s+(?:[\w-]+\s+){0,3}`;
const STILL = String.raw`(?:of\s+them|more|other|${ANY_TEST}|is|are|has|have|still|now|also)\s+`;
/** "1 failed", "the other one still fails" or "the cart test fails": such a clause does not say of which tests. */
export const SOME_FAILED_RE = new RegExp(
  [
    String.raw`(?<!${NONE})(?:\b(?:${SOME}|(?:test|spec|suite)s?)|\.(?:test|spec)\.\w+\W?)\s+(?:${STILL})*(?:failures?|failed|failing(?!\s+(?!${ANY_TEST})\w)|${FAIL}|${NO_PASS}|timed\s+out)\b(?!\s+(?:without|before)\b)`,
    String.raw`^\W*(?:[1-9]\d*\s+errors?\b|fail(?:ed|ing)(?:\s+tests?)?:(?!\s*(?:0|none)\b))|\b${COUNTED_AFTER}`,
    String.raw`[1-9]\d*\s*[個項條筆]?\s*(?:測試|檢查)?(?:失敗|錯誤|未通過|不通過|沒有?通過)`,
  ].join('|'),
  'i',
);
/** "1 failed", as the item of a summary. */
export const COUNT_ALONE_RE = /^\W*\d+\s+\w+\W*$/;

/** "passed (3/3)" or "pass 3/3". */
const RATIO_RE = /\bpassed\s*\(\s*(\d+)\s*\/\s*(\d+)\s*\)|\bpass\s+(\d+)\s*\/\s*(\d+)\b/gi;
export const COUNT_RE = new RegExp(String.raw`\b([1-9]\d*)${FEW_WORDS}${TEST_WORD}\s+passed\b`, 'gi');
const CHINESE_PASSED = String.raw`(?:測試|檢查)\s*(?:已|全部)?通過`;
export const CHINESE_COUNT_RE = new RegExp(`([1-9]\\d*)${CHINESE_FEW_WORDS}${CHINESE_PASSED}`, 'g');
/** "3/3 unit tests passed" or "3 out of 3 tests passed". Alone, "Step 1 of 2" is none. */
const COUNTED_RATIO_RE = new RegExp(
  [
    String.raw`\b(\d+)(?:\s*\/\s*|\s+(?:out\s+)?of\s+(?:the\s+)?)(\d+)`,
    String.raw`(?:${KIND_OF_TEST}${TEST_WORD}\s+passed\b|${CHINESE_FEW_WORDS}${CHINESE_PASSED})`,
  ].join(''),
  'gi',
);
/** "11 unit tests passed out of 12" */
const RATIO_AFTER_COUNT_RE = new RegExp(
  String.raw`\b(\d+)${FEW_WORDS}${ANY_TEST}\s+passed\s+\(?(?:out\s+)?of\s+(?:the\s+)?(\d+)`,
  'gi',
);
export const EXIT_RE = /\b(?:exit code 0|0 errors)\b/gi;

export interface Ratio {
  match: RegExpExecArray;
  /** Whether it says itself what was counted. */
  kind: 'ratio' | 'count';
  passedCount: number;
  totalCount: number;
}

export function findRatios(text: string): Ratio[] {
  const read = (kind: Ratio['kind']) => (match: RegExpExecArray) => ({
    match,
    kind,
    passedCount: Number(match[1] ?? match[3]),
    totalCount: Number(match[2] ?? match[4]),
  });
  return [
    ...Array.from(text.matchAll(RATIO_RE), read('ratio')),
    ...Array.from(text.matchAll(COUNTED_RATIO_RE), read('count')),
    ...Array.from(text.matchAll(RATIO_AFTER_COUNT_RE), read('count')),
  ];
}
