import { quotePosix } from '../../../shared/shellQuoting';
import type { PickedElement } from './drafts';

// The pieces of a hand-off's line. Ids, selectors and error texts come from a project's page or program.

/** A value as it stands in a prompt: no character of it is a key. */
export const plain = (value: string) => value.replace(/[\p{Cc}\s]+/gu, ' ').trim();

/** A value that the user did not write: it cannot open or close a piece of code either. */
export const foreign = (value: string) => plain(value).replaceAll('`', "'");

/** A value between backquotes. */
export const code = (value: string) => `\`${foreign(value)}\``;

/** Behind the file of a failure that may be mended already. */
export const STALE_NOTE = ' (note: source files were edited since that error was captured, so re-verify)';

/** Where the backend keeps what it knows of a target's runs, relative to the project. */
export const runtimeFolder = (targetId?: string) =>
  `.agents/runtime${targetId ? `/targets/${targetId}` : ''}`;

/** A text that names a file of the runtime folder, with the folder that this target has. */
export const inRuntimeFolder = (text: string, targetId?: string) =>
  text.replace(runtimeFolder(), () => runtimeFolder(targetId));

export const debugContextPath = (targetId?: string) => `${runtimeFolder(targetId)}/debug-context.json`;

/** A file of the project as a terminal in `cwd` finds it: a worktree has no runtime folder. */
export const pathSeenFrom = (cwd: string, projectPath: string, path: string) =>
  cwd === projectPath ? path : `${projectPath}/${path}`;

/** What a shell gets in place of a prompt. */
export const catLine = (path: string) => `cat ${/^[\w./-]+$/.test(path) ? path : quotePosix(path)}`;

/** A file, with its line where that is known; empty without a file. */
export const sourcePlace = ({ source_file = '', source_line }: PickedElement) =>
  source_file && source_line ? `${source_file}:${source_line}` : source_file;
