import { posix } from 'node:path';
import { shellSingleQuote } from '../../../process/quoting';
import { RUNS_ON } from '../../../projectModel/rules/execModes';
import type { BoardRunner } from '../../link/boardShell';
import { type BoardAppObservation, parseBoardAppObservation } from './observation';
import {
  commandLine,
  MARK_FUNCTIONS,
  MARKED,
  markOf,
  PID_FILE_FUNCTIONS,
  PROCESS_FUNCTIONS,
  SAFE_STATE,
  STATE_FOLDER,
  STILL_RUNNING,
} from './processScripts';
import { HOME_FOLDER, type UnitProgram, unitDescription, unitFile, unitName } from './systemdUnit';
import { runToItsEnd, type ToldRun } from './toItsEnd';

/** An application on the board. It runs under systemd when it has a unit, and else with a pid file. */
export interface BoardApp extends UnitProgram {
  binary: string;
}

const ONE_SHOT_SECONDS = 15;
export const NOT_ALIVE = 'Target application did not remain alive with a verified PID.';
const FOREIGN_PID = 'Managed PID belongs to a different application';

/** A program whose pid could not be written down is not left running. */
const RECORD_OR_END = 'record_pid "$pid" || { kill "$pid"; forget_pid; false; }';

export async function startBoardApp(app: BoardApp, run: BoardRunner): Promise<BoardAppObservation> {
  const script = `${environment(app)}
if has_unit; then
  systemctl start "$unit" || exit 2
  pid=$(systemctl show -p MainPID --value "$unit") || exit 2
else
  pid=$(recorded_pid)
  if alive "$pid"; then
    is_ours "$pid" || { echo '${FOREIGN_PID}.' >&2; exit 2; }
    echo "KEST_APP_RUNNING $pid"; exit 0
  fi
  ${enterFolder(app)}
  ${MARKED} nohup "$binary" ${commandLine(app.args ?? [])} > "$log_file" 2>&1 < /dev/null &
  pid=$!
  ${RECORD_OR_END} || exit 2
fi
sleep 0.4
if alive "$pid" && { starts_ours || is_ours "$pid"; }; then echo "KEST_APP_RUNNING $pid"; exit 0; fi
echo '${NOT_ALIVE}' >&2; exit 3`;
  return parseBoardAppObservation(await run(script, 10), 'running');
}

/**
 * How many seconds a program may take to end that was asked to, and how many all of it. The program is asked only once:
 * many take a second signal for "at once".
 */
interface Patience {
  seconds: number;
  /** The same for a program that systemd runs, which sees to its end. */
  serviceSeconds: number;
  limit: number;
}

/** For a stop after which something follows that needs it. */
const UNTIL_IT_HAS_ENDED: Patience = { seconds: 30, serviceSeconds: 30, limit: 50 };
/** For a stop that somebody waits for. Of its limit, the way to the board and back needs the rest. */
export const ANSWERS_SOON: Patience = { seconds: 3, serviceSeconds: 5.5, limit: 8 };

export async function stopBoardApp(
  app: BoardApp,
  run: BoardRunner,
  { seconds, serviceSeconds, limit } = UNTIL_IT_HAS_ENDED,
): Promise<BoardAppObservation> {
  const script = `${environment(app)}
allow ${seconds * 10}
if has_unit; then
  allow ${serviceSeconds * 10}
  pid=$(systemctl show -p MainPID --value "$unit") || exit 2
  systemctl stop --no-block "$unit" || exit 2
  wait_gone "$pid"
  while case "$(systemctl is-active "$unit")" in active | *ing) ;; *) false ;; esac; do
    is_time || { alive "$pid" && echo "KEST_APP_RUNNING $pid"; exit 3; }
    sleep 0.1
  done
else
  pid=$(recorded_pid)
  ! alive "$pid" || is_ours "$pid" || { echo '${FOREIGN_PID}; stop refused.' >&2; exit 2; }
  end_marked "$pid"
fi
wait_gone "$pid" $pids || { echo "KEST_APP_RUNNING $one"; exit 3; }
forget_pid
echo KEST_APP_STOPPED`;
  return parseBoardAppObservation(await run(script, limit), 'stopped');
}

/**
 * The file of a unit that has the application's name and is another's; empty when there is none. In the way of a deploy
 * is only one in the first folder that starts another program, but a promotion replaces or hides any.
 */
export async function rivalUnitOf(app: BoardApp, run: BoardRunner, isPromotion = false): Promise<string> {
  const [folders, isFine] = isPromotion ? ['/etc /run /usr/lib /lib', 'false'] : ['/etc', 'has_unit'];
  const script = `${environment(app)}
for place in ${folders}; do
  unit_file=$place/systemd/system/$unit
  [ -f "$unit_file" ] || continue
  ${isFine} || grep -qxF ${shellSingleQuote(unitDescription(app.id))} "$unit_file" || echo "$unit_file"
  break
done`;
  return (await run(script, 6)).stdout;
}

/** What a service has printed last, until it is started again. */
export async function lastWordsOf(app: BoardApp, run: BoardRunner): Promise<string> {
  const script = `${environment(app)}
if has_unit; then
  journalctl -q -o cat -n 20 "_SYSTEMD_INVOCATION_ID=$(systemctl show -p InvocationID --value "$unit")"
else
  tail -n 20 "$log_file"
fi 2>/dev/null | tail -c 2000`;
  return (await run(script, 6)).stdout;
}

/** Stops an application for good: its outputs do not stay as it left them. */
export async function stopIntoSafeState(
  app: BoardApp,
  run: BoardRunner,
  patience?: Patience,
): Promise<BoardAppObservation> {
  const stop = await stopBoardApp(app, run, patience);
  if (stop.ok) await run(SAFE_STATE, 6);
  return stop;
}

export interface OneShotRun extends ToldRun {
  /** What became of a program that ran too long. */
  overrun?: Pick<BoardAppObservation, 'run_state' | 'pid' | 'transport_state'> & { error: string };
}

/**
 * Runs a program to its end. The end of the connection would not end it, so it is kept in the pid file too. One that was
 * adopted has no project in which its mode could be changed.
 */
export async function runBoardAppOnce(
  app: BoardApp,
  run: BoardRunner,
  isAdopted = false,
): Promise<OneShotRun> {
  const steps = {
    first: `${environment(app)}
pid=$(recorded_pid)
if alive "$pid"; then
  if is_ours "$pid"; then echo '${STILL_RUNNING}'; else echo '${FOREIGN_PID}.'; fi >&2
  exit 2
fi
${enterFolder(app)}`,
    program: `${MARKED} "$binary" ${commandLine(app.args ?? [])}`,
    onceStarted: RECORD_OR_END,
    onceEnded: '[ "$(recorded_pid)" != "$pid" ] || forget_pid',
  };
  const result = await runToItsEnd(steps, ONE_SHOT_SECONDS, run);
  if (result.hasEnded || !result.timedOut) return result;
  const { ok, run_state, pid, transport_state, error } = await stopIntoSafeState(app, run);
  const stopped = `was stopped on the board.${isAdopted ? '' : RUNS_ON}`;
  const outcome = ok ? stopped : `could not be stopped: ${error}`;
  const told =
    transport_state === 'connected'
      ? `The program ran longer than ${ONE_SHOT_SECONDS}s and ${outcome}`
      : `The board has not told within ${ONE_SHOT_SECONDS}s how the program ended: ${error}`;
  return { ...result, overrun: { run_state, pid, transport_state, error: told } };
}

/** The login begins in the home folder. One that is gone holds up nothing, as with systemd. */
const enterFolder = ({ cwd }: BoardApp) =>
  cwd && cwd !== HOME_FOLDER ? `cd ${shellSingleQuote(cwd)} 2>/dev/null` : '';

/** The names and functions by which a script on the board knows the application. */
export function environment({ id, binary }: BoardApp): string {
  if (!/^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(id)) throw new Error('Invalid board application id.');
  if (!binary.startsWith('/') || binary.includes('\0')) throw new Error('Invalid board application path.');
  const names = {
    binary,
    folder: posix.dirname(binary),
    name: posix.basename(binary),
    unit: unitName(id),
    unit_file: unitFile(id),
    mark: markOf(id, binary),
    pid_file: `${STATE_FOLDER}/${id}.pid`,
    log_file: `${STATE_FOLDER}/${id}.log`,
  };
  const variables = Object.entries(names).map(([name, value]) => `${name}=${shellSingleQuote(value)}`);
  return `${variables.join('; ')}${PROCESS_FUNCTIONS}${MARK_FUNCTIONS}${PID_FILE_FUNCTIONS}${OWN_FUNCTIONS}`;
}

/** Functions that tell this application from others, also from one of its name that has a unit. */
const OWN_FUNCTIONS = String.raw`
is_ours() { owned "$1" "$binary" || marked "$1" || is_recorded "$1"; }
# In full, or from its folder.
names_ours() {
  case " $(tr "\n\t\"'();&|=" ' ') " in
    *" $binary "* | *" $folder "*"/$name "*) ;;
    *) false ;;
  esac
}
unit_command() {
  sed -n -e ':more' -e '/\\$/{' -e 'N' -e 's/\\\n/ /' -e 'b more' -e '}' \
    -e 's/^[[:blank:]]*ExecStart[[:blank:]]*=[[:blank:]]*[-@:+!]*//p' "$unit_file"
}
# What a unit starts, also through a shell or a script, is known by that, and may run under another name.
starts_ours() (
  [ -f "$unit_file" ] || exit
  unit_command | names_ours && exit
  set -f
  for word in $(unit_command); do
    [ "$(head -c 2 "$word")" = '#!' ] && names_ours < "$word" && exit
  done
  exit 1
) 2>/dev/null
has_unit() {
  [ -f "$unit_file" ] || return
  starts_ours || { main=$(systemctl show -p MainPID --value "$unit") && alive "$main" && is_ours "$main"; }
}
`;
