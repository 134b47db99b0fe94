import { shellSingleQuote } from '../../../process/quoting';
import { type BoardRunner, isUnacknowledged } from '../../link/boardShell';
import { runBoardAppOnce, startBoardApp } from '../running/lifecycle';
import { failAt } from './deployResult';
import type { BuiltApplication } from './hostBuild';

/** Whether a program that was put in its place works. */
export interface Trial {
  ok: boolean;
  exit_code: number;
  oracle_detail: string;
  pid: number | null;
  stdout: string;
  stderr: string;
}

const HEALTH_SECONDS = 6;
/** What ssh may take to connect. */
const LOGIN_SECONDS = 4;

export async function tryService(app: BuiltApplication, mustFail: boolean, run: BoardRunner): Promise<Trial> {
  const start = await startBoardApp(app, run);
  if (start.transport_state === 'unknown') failAt('service_start', start);
  let ok = start.ok && !mustFail;
  let oracle_detail = start.error ?? 'Service PID alive';
  if (ok && app.healthUrl) {
    const answer = await askForHealth(app.healthUrl, run);
    ok = answer !== '';
    oracle_detail = answer.slice(0, 200) || `HTTP health check failed: ${app.healthUrl}`;
  }
  const { pid, stdout, stderr } = start;
  return { ok, exit_code: ok ? 0 : 1, oracle_detail, pid, stdout, stderr };
}

/** A service may need a while before it listens. */
async function askForHealth(url: string, run: BoardRunner): Promise<string> {
  const script = `hundredths() { sed 's/ .*//; s/[.]//' /proc/uptime; }
end=$(($(hundredths) + ${HEALTH_SECONDS * 100}))
while [ "$(hundredths)" -lt "$end" ]; do
  answer=$(wget -qO- ${shellSingleQuote(url)} 2>/dev/null)
  case "$answer" in *[![:space:]]*) printf %s "$answer"; break ;; esac
  sleep 0.2
done`;
  return (await run(script, HEALTH_SECONDS + LOGIN_SECONDS)).stdout;
}

export async function tryOneShot(app: BuiltApplication, mustFail: boolean, run: BoardRunner): Promise<Trial> {
  const { rc, stdout, stderr, overrun } = await runBoardAppOnce(app, run);
  if (overrun) failAt('oneshot_run', { ...overrun, stdout, stderr });
  if (isUnacknowledged(rc)) {
    const error = stderr || 'Target execution acknowledgement was lost; reconcile before retrying.';
    failAt('oneshot_run', { transport_state: 'unknown', run_state: 'unknown', stdout, stderr, error });
  }
  const ok = rc === 0 && !mustFail;
  const oracle_detail = ok ? stdout.slice(0, 300) : stderr || stdout || `Exit code ${rc}`;
  return { ok, exit_code: rc, oracle_detail, pid: null, stdout, stderr };
}
