import { stripVTControlCharacters } from 'node:util';
import { type TestRuns, testRunReader } from '../../shared/terminals/testRuns';
import { idleTargetIn } from './idleTargets';

const LONGEST_LINE = 4096;

/** What a gate itself says of whether it has checked anything. */
export class OutputSigns {
  /** For which `make` did nothing. */
  readonly idleTargets = new Set<string>();
  /** Those of them that have a recipe. */
  readonly upToDateTargets = new Set<string>();
  private readonly testRuns = new Set<TestRuns>();

  /** Reads along with one of the outputs. An empty piece ends its last line. */
  watch(): (chunk: string) => void {
    const readTestRuns = testRunReader();
    let begun = '';
    return (chunk) => {
      const lines = (begun + (chunk || '\n')).split('\n');
      begun = lines.pop()?.slice(0, LONGEST_LINE) ?? '';
      for (const colored of lines) {
        const line = stripVTControlCharacters(colored.slice(0, LONGEST_LINE)).trimEnd();
        const target = idleTargetIn(line);
        if (target) this.idleTargets.add(target);
        if (target && line.endsWith('is up to date.')) this.upToDateTargets.add(target);
        const testRuns = readTestRuns(line);
        if (testRuns) this.testRuns.add(testRuns);
      }
    };
  }

  get ranTests(): boolean {
    return this.testRuns.has('some');
  }

  get ranNoTest(): boolean {
    return !this.ranTests && this.testRuns.has('none');
  }
}
