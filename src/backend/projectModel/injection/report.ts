/** What making a folder ready has done so far. */
export class InjectionReport {
  /** The files and folders of the harness, relative to the project, in the order in which they were written. */
  readonly injected_files: string[] = [];
  /** For each file that was touched or left alone on purpose: what happened to it. */
  readonly file_actions: Record<string, string> = {};

  /** Names a part of the harness, and what was done to it when that is worth telling. */
  add(path: string, action?: string): void {
    this.injected_files.push(path);
    if (action !== undefined) this.note(path, action);
  }

  note(path: string, action: string): void {
    this.file_actions[path] = action;
  }
}
