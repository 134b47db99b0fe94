import { posix } from 'node:path';
import { shellSingleQuote } from '../../../process/quoting';
import { isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../../process/safeValues';
import { appOf, dropEntries, entriesOf } from '../registry';
import { pidFile } from '../running/lifecycle';
import {
  findProcesses,
  MARK_FUNCTIONS,
  PID_FILE_FUNCTIONS,
  PROCESS_FUNCTIONS,
  SAFE_STATE,
  SANDBOX,
  STATE_FOLDER,
  STILL_RUNNING,
} from '../running/processScripts';
import { type ControlAnswer, type ControlledBoard, digestIn, outputOf } from './controlled';

/** For scripts that have asked `$pids` to end, and gone on whether they did or not. */
const VERDICT = `! any_alive $pids || { echo '${STILL_RUNNING}' >&2; exit 3; }`;

/** Ends all that the link has started, and empties the sandbox. What has a pid file may be older than the marks. */
export async function cleanSandbox({ run, registry, save }: ControlledBoard): Promise<ControlAnswer> {
  const registered = entriesOf(registry)
    .map(appOf)
    .filter(({ id, binary }) => isSafeTargetIdToken(id) && isSafeRemoteAbsPath(binary))
    .map(({ id, binary }) => {
      return `{ [ "$pid_file" = ${shellSingleQuote(pidFile(id))} ] && owned "$pid" ${shellSingleQuote(binary)}; }`;
    });
  const isOurs = ['is_recorded "$pid"', `paths_of "$pid" | grep -q '^${SANDBOX}/'`, ...registered].join(
    ' || ',
  );
  const script = `${PROCESS_FUNCTIONS}${MARK_FUNCTIONS}${PID_FILE_FUNCTIONS}
pids= mark=
for pid_file in ${STATE_FOLDER}/*.pid; do
  pid=$(recorded_pid)
  if alive "$pid" && { ${isOurs}; }; then pids="$pids $pid"; fi
done
end_marked $pids
${SAFE_STATE}
for pid_file in ${STATE_FOLDER}/*.pid; do alive "$(recorded_pid)" || forget_pid; done
rm -rf ${SANDBOX}/* ${SANDBOX}/.[!.]* ${SANDBOX}/..?* && mkdir -p ${SANDBOX} || exit 1
${VERDICT}`;
  outputOf(await run(script, 8));
  dropEntries(registry, (entry) => appOf(entry).binary.startsWith(`${SANDBOX}/`));
  await save();
  return { ok: true, detail: `Cleaned ${SANDBOX} sandbox and restored hardware safe state` };
}

/** Registers a program that came onto the board by other means, or that its project gives away. */
export async function adopt(
  path: string,
  wantedId: string | undefined,
  { run, registry, save }: ControlledBoard,
): Promise<ControlAnswer> {
  const name = (wantedId || posix.basename(path)).trim();
  const id = name.replace(/[^A-Za-z0-9._-]+/g, '-').replace(/^[^A-Za-z0-9]+/, '') || 'adopted-app';
  const digest = outputOf(await run(`sha256sum 2>/dev/null < ${shellSingleQuote(path)} || true`, 6));
  const known = entriesOf(registry).find(({ target_bin_path }) => target_bin_path === path);
  const { mode = 'oneshot', args = [], systemd_unit } = known ?? {};
  dropEntries(registry, ({ target_bin_path }) => target_bin_path === path);
  registry.applications.push({
    id,
    name: id,
    project_id: 'adopted-on-board',
    lang: 'native',
    mode,
    target_bin_path: path,
    args,
    configs: [],
    host_sha256: digestIn(digest),
    deployed_at: new Date().toISOString(),
    ...(systemd_unit ? { systemd_unit } : {}),
  });
  await save();
  return { ok: true, id, target_bin_path: path };
}

/** Ends and deletes a program that the registry does not know. */
export async function removeUnmanaged(path: string, { run }: ControlledBoard): Promise<ControlAnswer> {
  const script = `${PROCESS_FUNCTIONS}
${findProcesses(path)}
[ -z "$pids" ] || kill $pids 2>/dev/null
wait_gone $pids
${SAFE_STATE}
rm -f ${shellSingleQuote(path)} || exit 1
${VERDICT}`;
  outputOf(await run(script, 6));
  return { ok: true, removed_path: path };
}
