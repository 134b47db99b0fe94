/*
 * Starts a program that has just been put in place and decides whether the deploy may keep it. A
 * service is judged by its health URL, or by its start when it has none; a one-shot runs to its
 * end and is judged by its exit code. Both answer a `Trial`, and one that is not ok makes the
 * caller roll back. Where no verdict can be reached, `failAt` throws instead, and that rollback is
 * not run.
 */
import { COMMAND_CODES } from '../../../../node/process/commandResult';
import type { BoardRunner } from '../../link/boardShell';
import { checkHealth, isAnswered } from '../running/health';
import { lastWordsOf, runBoardAppOnce, startBoardApp } from '../running/lifecycle';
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

export async function tryService(app: BuiltApplication, mustFail: boolean, run: BoardRunner): Promise<Trial> {
  const url = mustFail ? undefined : app.healthUrl;
  // Must be asked before the start: afterwards an answer at this URL could come from the new
  // program as well as from another one.
  const isTaken = url !== undefined && (await isAnswered(url, run));
  const start = await startBoardApp(app, run);
  if (start.transport_state === 'unknown') failAt('service_start', start);
  const { pid, stdout, stderr } = start;
  const verdict =
    start.ok && url
      ? await checkHealth(app, pid, { url, isTaken }, run)
      : { ok: start.ok && !mustFail, oracle_detail: start.error ?? 'Service PID alive', pid };
  if (verdict.ok) return { ...verdict, exit_code: 0, stdout, stderr };

  // The start of the version before will empty its log.
  const lastWords = await lastWordsOf(app, run);
  const rival = isTaken ? ` (another program already answered at ${url})` : '';
  const oracle_detail = `${verdict.oracle_detail}${rival}`;
  return { ...verdict, exit_code: 1, oracle_detail, stdout, stderr: lastWords || stderr };
}

export async function tryOneShot(app: BuiltApplication, mustFail: boolean, run: BoardRunner): Promise<Trial> {
  const { hasEnded, rc, stdout, stderr, overrun } = await runBoardAppOnce(app, run);
  if (overrun) failAt('oneshot_run', { ...overrun, stdout, stderr });
  // One that prints without end is cut off on this side, and has failed.
  if (!hasEnded && rc !== COMMAND_CODES.failed) {
    const error = stderr || 'Target execution acknowledgement was lost; reconcile before retrying.';
    failAt('oneshot_run', { transport_state: 'unknown', run_state: 'unknown', stdout, stderr, error });
  }
  // With `mustFail` a run that ends with 0 still counts as failed, while `exit_code` stays 0. If
  // it printed nothing, the detail reads 'Exit code 0'.
  const ok = rc === 0 && !mustFail;
  const oracle_detail = ok ? stdout.slice(0, 300) : stderr || stdout || `Exit code ${rc}`;
  return { ok, exit_code: rc, oracle_detail, pid: null, stdout, stderr };
}
