/**
 * One assignment with its line break. A quote counts only where it is closed at the end of a line: one that somebody
 * forgot to close must not swallow the assignments below it. A byte order mark stands before the first line.
 */
const ASSIGNMENT =
  /(?<=^(?:\xEF\xBB\xBF)?)[ \t]*(?:export[ \t]+)?(?<name>[\w.-]+)[ \t]*=[ \t]*(?:(?<quote>['"`])(?<quoted>(?:(?!\k<quote>)[\s\S])*)\k<quote>(?=[ \t]*(?:#|$))|(?<bare>[^\n#]*)).*(?:\r?\n)?/gm;

export interface Assignment {
  value: string;
  /** As it stands in the file. */
  text: string;
}

/** The assignments that hold, by name: of several, the last one. */
export function readAssignments(file: string): Map<string, Assignment> {
  const assignments = new Map<string, Assignment>();
  for (const { 0: text, groups: { name = '', quoted, bare = '' } = {} } of file.matchAll(ASSIGNMENT)) {
    assignments.set(name, { value: (quoted ?? bare).trim(), text });
  }
  return assignments;
}

/** The file without any assignment of that name, and with the given one as its last line. All else stays. */
export function withAssignment(file: string, name: string, assignment: string): string {
  const rest = file.replace(ASSIGNMENT, (text, assigned) => (assigned === name ? '' : text));
  return rest === '' || rest.endsWith('\n') ? rest + assignment : `${rest}\n${assignment}`;
}
