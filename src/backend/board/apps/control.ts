import { posix } from 'node:path';
import type { JsonObject } from '../../../shared/settings/records';
import { isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../process/safeValues';
import { answerRefusals, refuse } from '../../refusal';
import { aloneOnFoundBoard } from '../link/boardLock';
import { runnerFor } from '../link/boardShell';
import { APPLICATION_ACTIONS } from './control/applicationActions';
import { type ControlAnswer, type ControlledBoard, outputOf } from './control/controlled';
import { adopt, cleanSandbox, removeUnmanaged } from './control/housekeeping';
import { foreignText, isOwnEntry } from './owner';
import { ownerOf } from './projectIdentity';
import { _load_target_registry, appOf, type BoardRegistry, entriesOf, writeRegistry } from './registry';
import { hasControlCharacters, UNSAFE_ARGUMENTS } from './running/systemdUnit';

export type { ControlAnswer };

export interface ControlRequest {
  action?: string;
  app_id?: string | null;
  target_path?: string | null;
  /** The folder of the project that the application must come from. */
  of_project?: string;
}

/** The system's own programs lie elsewhere. */
const REMOVABLE = ['/tmp/', '/usr/local/bin/', '/opt/', '/home/root/'];

/** Carries out one action on the board's applications. */
export async function app_control(request: ControlRequest): Promise<ControlAnswer> {
  const { action = '', app_id, target_path } = request;
  const takesPath = action === 'adopt' || action === 'remove-unmanaged';
  const path = takesPath && target_path ? posix.normalize(target_path.trim()) : undefined;
  if (path !== undefined) {
    const isAllowed = action === 'adopt' || REMOVABLE.some((folder) => path.startsWith(folder));
    if (!isAllowed || !isSafeRemoteAbsPath(target_path) || !isSafeRemoteAbsPath(path)) {
      return { ok: false, error: `Unsafe target_path '${target_path}'.` };
    }
  }

  const work = { name: [action, app_id || target_path].filter(Boolean).join(' '), seconds: 60 };
  return aloneOnFoundBoard(work, async ({ ssh_target }) => {
    const registry = await _load_target_registry(ssh_target);
    const save = async () => void outputOf(await writeRegistry(ssh_target, registry));
    const board = { run: runnerFor(ssh_target), registry, save };
    if (action === 'clean') return { action, ...(await cleanSandbox(board)) };
    if (path === undefined) return controlApplication(request, board);
    const done = action === 'adopt' ? adopt(path, app_id ?? undefined, board) : removeUnmanaged(path, board);
    return { action, ...(await done) };
  });
}

async function controlApplication(request: ControlRequest, board: ControlledBoard): Promise<ControlAnswer> {
  const { action = '', app_id, target_path } = request;
  const entry = findEntry(board.registry, request);
  if (!entry) refuse(`Application '${app_id || target_path || null}' not found in target registry`);
  const owner = request.of_project && (await ownerOf(request.of_project));
  if (owner && !(await isOwnEntry(entry, owner))) refuse(foreignText(entry, owner));
  const app = appOf(entry);
  if (!isSafeTargetIdToken(app.id) || !isSafeRemoteAbsPath(app.binary)) {
    refuse('Refusing to control application with unsafe id or binary path.');
  }
  if (hasControlCharacters([...app.args, app.cwd])) refuse(UNSAFE_ARGUMENTS);
  const act = APPLICATION_ACTIONS.get(action) ?? refuse(`Unsupported action '${action}'`);
  return { ...(await answerRefusals(() => act({ ...board, app, entry }))), action, id: app.id };
}

/** A promoted application has left the path that its manifest names, so in the end the id decides. */
function findEntry(registry: BoardRegistry, { app_id, target_path }: ControlRequest): JsonObject | undefined {
  const named = entriesOf(registry).filter(({ id }) => !app_id || id === app_id);
  const atPath = named.find(({ target_bin_path }) => target_path && target_bin_path === target_path);
  return atPath ?? (app_id ? named[0] : undefined);
}
