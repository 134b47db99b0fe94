import { errorText } from '../../shared/errorText';
import type { FileProblem } from '../../shared/settings/fileProblems';

/** What is wrong with the files now. Each problem is news once, however often it is met. */
export class FileProblems {
  onChange: (all: FileProblem[]) => void = () => {};
  readonly #known = new Map<FileProblem['kind'], FileProblem>();

  get all(): FileProblem[] {
    return [...this.#known.values()];
  }

  note(kind: FileProblem['kind'], path: string, error: unknown = ''): void {
    if (this.#known.has(kind)) return;
    this.#known.set(kind, { kind, path, reason: errorText(error) });
    this.onChange(this.all);
  }

  clear(kind: FileProblem['kind']): void {
    if (this.#known.delete(kind)) this.onChange(this.all);
  }

  /** What could not be read has been written over: with the file's problem its content would be lost from sight. */
  replaced(kind: 'settings' | 'quickActions', kept: string | undefined): void {
    if (kept === undefined) {
      this.clear(kind);
      return;
    }
    this.#known.delete(kind);
    this.#known.delete(`${kind}Replaced`);
    this.note(`${kind}Replaced`, kept);
  }

  /** Reads a file; a failure is noted and thrown, a success ends the problem. */
  watch<T>(kind: FileProblem['kind'], path: string, read: () => T): T {
    try {
      const content = read();
      this.clear(kind);
      return content;
    } catch (error) {
      this.note(kind, path, error);
      throw error;
    }
  }
}
