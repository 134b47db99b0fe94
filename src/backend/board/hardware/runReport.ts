/*
 * Gathers the board's live state, its inventory and the current git commit into one Markdown
 * record and writes it to disk. The destination is settled first, so a refused path ends the work
 * before the board is asked. Refusals raised along the way, including a failed write, come back as
 * the answer through `answerRefusals`.
 */
import { dirname, join, resolve } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { errorText } from '../../../shared/errorText';
import { uiText } from '../../../shared/language/authoredText';
import { backendState } from '../../context';
import { hasSymlinkSegment, resolveContainedPath } from '../../paths/containment';
import { expandHome } from '../../paths/expandHome';
import { answerRefusals, refuse } from '../../refusal';
import { recordIn } from '../jsonMembers';
import { findBoard, usingBoard } from '../link/boardOperation';
import { run_cmd } from '../link/boardShell';
import { board_inventory } from './inventory';
import { type Run, runRecordText } from './runRecordText';
import { board_twin } from './twin';

export interface RunReportRequest {
  app_id?: string | null;
  title?: string | null;
  output_path?: string | null;
  /** For callers that may not write anywhere else. */
  allowed_output_root?: string;
}

export const runRecordFolder = () => join(backendState.ROOT, 'docs', 'runs');

/** Writes down what the board says of itself now, as a record in Markdown. */
export function generate_run_report(
  given?: RunReportRequest | string | null,
  title?: string | null,
  output_path?: string | null,
) {
  // Callers pass either one request object or separate arguments. A string or null in first place
  // is the application id, and the other two arguments then count; beside an object they are
  // ignored.
  const request = given && typeof given === 'object' ? given : { app_id: given, title, output_path };
  return answerRefusals(async () => {
    const now = new Date().toISOString().replace(/\.\d+Z$/, 'Z');
    const slug = slugOf(request.app_id ?? '');
    const report_path = chooseFile(request, `${now.slice(0, 10)}-${slug}.md`);
    const { host_interface, twin, inventory } = await askBoard();
    // When git fails, the commit stays empty and the record is still written.
    const git = await run_cmd(['git', 'rev-parse', '--short', 'HEAD'], { timeout: 5 });
    const commit = git.rc === 0 ? git.stdout : '';
    const text = runRecordText({
      appId: request.app_id,
      title: request.title,
      now,
      slug,
      commit,
      host_interface,
      twin,
      inventory,
    });
    await replaceFile(report_path, text).catch((error) => refuse(errorText(error)));
    return { ok: true as const, report_path, git_commit: commit, summary: recordIn(inventory.summary) };
  });
}

function slugOf(appId: string): string {
  // `My App_2` becomes `my-app-2`. An id with no usable character, such as `__`, shrinks to
  // nothing and takes the fixed name.
  const slug = appId.toLowerCase().replace(/[^a-z0-9-]+/g, '-');
  return slug.replace(/^-+|-+$/g, '') || 'am64x-e2e-verification';
}

function chooseFile(
  { output_path, allowed_output_root: root }: RunReportRequest,
  defaultName: string,
): string {
  const throughLink = uiText('Refusing to write run report through a symbolic link.');
  if (!output_path) {
    const unsafe = root ? uiText('Unsafe default run report destination: symlink detected.') : throughLink;
    return resolveContainedPath(root || runRecordFolder(), defaultName) ?? refuse(unsafe);
  }
  const path = expandHome(output_path.trim());
  // A caller bound to a root gets only a contained `.md` file; others may name a path elsewhere,
  // with any ending.
  if (root) {
    const file = resolveContainedPath(root, path);
    if (file?.endsWith('.md')) return file;
    refuse(uiText('Unsafe output_path: must remain inside docs/runs/ as a .md file without symlinks.'));
  }
  if (!path || path.includes('\0')) refuse(uiText('Unsafe output_path.'));
  const file = resolve(path);
  return hasSymlinkSegment(file, dirname(file)) ? refuse(throughLink) : file;
}

async function askBoard(): Promise<Pick<Run, 'host_interface' | 'twin' | 'inventory'>> {
  const board = await findBoard();
  const { host_interface } = board;
  if (!board.connected) return { host_interface, twin: {}, inventory: { connected: false } };
  // `usingBoard` lets `board_twin` reuse the board just found instead of running the full
  // discovery again. The two questions go out one after the other, twin first.
  return usingBoard(board, async () => ({
    host_interface,
    twin: await board_twin(),
    inventory: await board_inventory(),
  }));
}
