import { posix } from 'node:path';
import type { JsonObject } from '../../../../shared/settings/records';
import { shellSingleQuote } from '../../../process/quoting';
import { refuse } from '../../../refusal';
import type { BoardRunner } from '../../link/boardShell';
import { appOf, dropEntries, entriesOf } from '../registry';
import { type BoardApp, environment } from '../running/lifecycle';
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
import { hasControlCharacters, UNSAFE_ARGUMENTS } from '../running/systemdUnit';
import { type ControlAnswer, type ControlledBoard, digestIn, outputOf } from './controlled';

/** For scripts that have asked `$pids` to end, and gone on whether they did or not. */
const VERDICT = `! any_alive $pids || { echo '${STILL_RUNNING}' >&2; exit 3; }`;

/**
 * Ends all programs in the sandbox, whoever has started them, and empties that. What the link has started may be a script
 * or run another program: it is known by its mark, by its record where it has cleared its environment, and else by its path.
 */
export async function cleanSandbox({ run, registry, save }: ControlledBoard): Promise<ControlAnswer> {
  const script = `${PROCESS_FUNCTIONS}${MARK_FUNCTIONS}${PID_FILE_FUNCTIONS}
marked() { tr '\\000' '\\n' < "/proc/$1/environ" | grep -q '^KEST_APP=[^:]*:${SANDBOX}/'; } 2>/dev/null
is_from_sandbox() {
  if is_recorded "$1"; then grep -q '^[^:]*:${SANDBOX}/' "$pid_file.life"; else paths_of "$1" | grep -q '^${SANDBOX}/'; fi
}
pids=$(ls -l /proc/[0-9]*/exe 2>/dev/null | sed -n 's|.*/proc/\\([0-9]*\\)/exe -> ${SANDBOX}/.*|\\1|p') mark=
for pid_file in ${STATE_FOLDER}/*.pid; do
  pid=$(recorded_pid)
  if alive "$pid" && is_from_sandbox "$pid"; then pids="$pids $pid"; fi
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
  const running = await takeOver({ id, binary: path }, run);
  const {
    mode = 'oneshot',
    args = [],
    cwd = '',
    previous_args = null,
    systemd_unit,
  } = { ...running, ...known };
  dropEntries(registry, ({ target_bin_path }) => target_bin_path === path);
  registry.applications.push({
    id,
    name: id,
    project_id: 'adopted-on-board',
    lang: 'native',
    mode,
    target_bin_path: path,
    args,
    previous_args,
    cwd,
    configs: [],
    host_sha256: digestIn(digest),
    deployed_at: new Date().toISOString(),
    ...(systemd_unit ? { systemd_unit } : {}),
  });
  await save();
  return { ok: true, id, target_bin_path: path };
}

/**
 * Answers how a program runs that is to be adopted, if it does. What somebody has started by hand is the application's own
 * from then on; what would not stay stopped is refused.
 */
async function takeOver(app: BoardApp, run: BoardRunner): Promise<JsonObject> {
  const look = `${environment(app)}
${findProcesses(app.binary)}
pid=$(recorded_pid)
if has_unit; then
  pid=$(systemctl show -p MainPID --value "$unit")
elif ! alive "$pid" || ! is_ours "$pid"; then
  set --
  for one in $pids; do
    parent=$(sed -n 's/^PPid:[[:blank:]]*//p' "/proc/$one/status")
    case " $pids " in *" $parent "*) ;; *) set -- "$@" "$one" ;; esac
  done
  [ $# -gt 0 ] || exit 0
  [ $# = 1 ] || { echo "$name runs $# times on the board (PID $*). End all but one, and adopt that." >&2; exit 3; }
  ! alive "$pid" || { echo "Another program on the board is called '${app.id}'. Stop it first." >&2; exit 3; }
  pid=$1
  for file in $(grep -lsF "/$name" /etc/systemd/system/*.service /usr/lib/systemd/system/*.service /lib/systemd/system/*.service); do
    [ "$(systemctl show -p MainPID --value "\${file##*/}")" = "$pid" ] || continue
    echo "$file on the board runs $name, and would start it again after a stop." >&2; exit 3
  done
fi
runs "$pid" || exit 0
readlink "/proc/$pid/cwd"
words_of "$pid" | sed -e "1,\${words_before}d" -e 's/^/=/'
echo "$pid"`;
  const [cwd = '', ...lines] = outputOf(await run(look, 8)).split('\n');
  const pid = lines.pop();
  if (!pid) return {};
  const args = lines.map((line) => line.slice(1).replaceAll('\u0001', '\n'));
  if (hasControlCharacters([cwd, ...args])) refuse(UNSAFE_ARGUMENTS);
  const record = `${environment(app)}
mkdir -p ${STATE_FOLDER}
has_unit || [ "$(recorded_pid)" = ${pid} ] || record_pid ${pid}`;
  outputOf(await run(record, 6));
  return { mode: 'service', args, cwd };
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
