import { shellSingleQuote } from '../../../process/quoting';
import type { BoardRunner } from '../../link/boardShell';
import { type BoardApp, environment } from './lifecycle';

export interface HealthAddress {
  url: string;
  /** Somebody answered there before the program was started, so an answer says nothing about it. */
  isTaken: boolean;
}

const HEALTH_SECONDS = 6;
/** What ssh may take to connect. */
const LOGIN_SECONDS = 4;

export async function isAnswered(url: string, run: BoardRunner): Promise<boolean> {
  return (await run(`${askFunction(url, 'timeout 2 ')}; ask`, 2 + LOGIN_SECONDS)).rc === 0;
}

/**
 * A service may need a while before it listens, and may leave that to a process that it starts. Where another one
 * answers, it has to outlive the whole check itself.
 */
export async function checkHealth(
  app: BoardApp,
  started: number | null,
  { url, isTaken }: HealthAddress,
  run: BoardRunner,
) {
  const script = `${environment(app)}
${askFunction(url)}
pid=${started}
lives() { alive "$pid"${isTaken ? '' : ' || { find_marked; set -- $pids; pid=$1; alive "$pid"; }'}; }
allow ${HEALTH_SECONDS * 10}
while lives && is_time; do
  ${isTaken ? '' : '! ask || break'}
  sleep 0.2
done
${isTaken ? 'ask' : ''}
! lives || [ -z "$answered" ] || echo "$pid $answer"`;
  const { stdout } = await run(script, HEALTH_SECONDS + LOGIN_SECONDS);
  const [passed, pid, answer = ''] = /^(\d+)([\s\S]*)$/.exec(stdout) ?? [];
  const verdict = `HTTP health check ${passed ? 'passed' : 'failed'}: ${url}`;
  const oracle_detail = answer.trim().slice(0, 200) || verdict;
  // A program that makes itself a daemon runs on under another number.
  return { ok: passed !== undefined, oracle_detail, pid: pid ? Number(pid) : started };
}

/** Many a service is well without a text. */
const askFunction = (url: string, limit = '') =>
  `answered=; ask() { answer=$(${limit}wget -qO- ${shellSingleQuote(url)} 2>/dev/null) && answered=yes; }`;
