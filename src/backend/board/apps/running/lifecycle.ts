import type { CommandResult } from '../../../../node/process/commandResult';
import { shellSingleQuote } from '../../../process/quoting';
import type { BoardRunner } from '../../link/boardShell';
import { type BoardAppObservation, parseBoardAppObservation } from './observation';
import {
  commandLine,
  PID_FILE_FUNCTIONS,
  PROCESS_FUNCTIONS,
  SAFE_STATE,
  STATE_FOLDER,
  STILL_RUNNING,
} from './processScripts';
import { unitFile, unitName } from './systemdUnit';

/** An application on the board. It runs under systemd when there is a unit of its id, and else with a pid file. */
export interface BoardApp {
  id: string;
  binary: string;
  args?: readonly string[];
}

const ONE_SHOT_SECONDS = 15;
const FOREIGN_PID = 'Managed PID belongs to a different application';

/** A program whose pid could not be written down could never be stopped. */
const RECORD_OR_END = 'record_pid "$pid" || { kill "$pid"; forget_pid; exit 2; }';

export async function startBoardApp(app: BoardApp, run: BoardRunner): Promise<BoardAppObservation> {
  const script = `${environment(app)}
if [ -f "$unit_file" ]; then
  systemctl start "$unit" || exit 2
  pid=$(systemctl show -p MainPID --value "$unit") || exit 2
else
  pid=$(recorded_pid)
  if alive "$pid"; then
    owned "$pid" "$binary" || { echo '${FOREIGN_PID}.' >&2; exit 2; }
    echo "KEST_APP_RUNNING $pid"; exit 0
  fi
  nohup "$binary" ${commandLine(app.args ?? [])} > "$log_file" 2>&1 < /dev/null &
  pid=$!
  ${RECORD_OR_END}
fi
sleep 0.4
if alive "$pid" && owned "$pid" "$binary"; then echo "KEST_APP_RUNNING $pid"; exit 0; fi
echo 'Target application did not remain alive with a verified PID.' >&2; exit 3`;
  return parseBoardAppObservation(await run(script, 10), 'running');
}

export async function stopBoardApp(app: BoardApp, run: BoardRunner): Promise<BoardAppObservation> {
  const script = `${environment(app)}
if [ -f "$unit_file" ]; then
  pid=$(systemctl show -p MainPID --value "$unit") || exit 2
  systemctl stop "$unit" || exit 2
  if systemctl is-active --quiet "$unit"; then alive "$pid" && echo "KEST_APP_RUNNING $pid"; exit 3; fi
else
  pid=$(recorded_pid)
  if alive "$pid"; then
    owned "$pid" "$binary" || { echo '${FOREIGN_PID}; stop refused.' >&2; exit 2; }
    kill "$pid" 2>/dev/null
  fi
fi
wait_gone "$pid" || { echo "KEST_APP_RUNNING $pid"; exit 3; }
forget_pid
echo KEST_APP_STOPPED`;
  return parseBoardAppObservation(await run(script, 8), 'stopped');
}

/** Stops an application for good: its outputs do not stay as it left them. */
export async function stopIntoSafeState(app: BoardApp, run: BoardRunner): Promise<BoardAppObservation> {
  const stop = await stopBoardApp(app, run);
  if (stop.ok) await run(SAFE_STATE, 6);
  return stop;
}

export interface OneShotRun extends CommandResult {
  /** What became of a program that ran too long. */
  overrun?: Pick<BoardAppObservation, 'run_state' | 'pid' | 'transport_state'> & { error: string };
}

/** Runs a program to its end. The end of the connection would not end it, so it is kept in the pid file too. */
export async function runBoardAppOnce(app: BoardApp, run: BoardRunner): Promise<OneShotRun> {
  const script = `${environment(app)}
pid=$(recorded_pid)
if alive "$pid"; then
  if owned "$pid" "$binary"; then echo '${STILL_RUNNING}'; else echo '${FOREIGN_PID}.'; fi >&2
  exit 2
fi
"$binary" ${commandLine(app.args ?? [])} &
pid=$!
${RECORD_OR_END}
trap '' PIPE
wait "$pid"; status=$?
[ "$(recorded_pid)" != "$pid" ] || forget_pid
exit "$status"`;
  const result = await run(script, ONE_SHOT_SECONDS);
  if (!result.timedOut) return result;
  const { ok, run_state, pid, transport_state, error } = await stopIntoSafeState(app, run);
  const outcome = ok ? 'was stopped on the board.' : `could not be stopped: ${error}`;
  const told = `The program ran longer than ${ONE_SHOT_SECONDS}s and ${outcome}`;
  return { ...result, overrun: { run_state, pid, transport_state, error: told } };
}

export const pidFile = (id: string) => `${STATE_FOLDER}/${id}.pid`;

function environment({ id, binary }: BoardApp): string {
  if (!/^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(id)) throw new Error('Invalid board application id.');
  if (!binary.startsWith('/') || binary.includes('\0')) throw new Error('Invalid board application path.');
  const names = {
    binary,
    unit: unitName(id),
    unit_file: unitFile(id),
    pid_file: pidFile(id),
    log_file: `${STATE_FOLDER}/${id}.log`,
  };
  const variables = Object.entries(names).map(([name, value]) => `${name}=${shellSingleQuote(value)}`);
  return `${variables.join('; ')}${PROCESS_FUNCTIONS}${PID_FILE_FUNCTIONS}`;
}
