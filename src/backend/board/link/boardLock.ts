import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { hostname } from 'node:os';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { childEnvironmentWithSafePath } from '../../../node/process/childEnvironment';
import { killGroup, spawnGroup } from '../../../node/process/childGroup';
import { errorText } from '../../../shared/errorText';
import { uiText } from '../../../shared/language/authoredText';
import type { ConnectedBoard } from '../../../shared/projects/board';
import { shellSingleQuote } from '../../process/quoting';
import { type Failure, refuse } from '../../refusal';
import { boardTurn, hasBoardTurn, withBoard } from './boardOperation';
import { isUnacknowledged, sshCommand } from './boardShell';

export interface SharedWork {
  /** What others are told who wait for it. */
  name: string;
  /** How long it waits for others. */
  seconds: number;
  /** Is told for whom it waits, when that takes long. */
  tell?(text: string): void;
}

const SIGN_OF_LIFE_MS = 4000;
/** A link that was cut says nothing, and the clock of the board may jump. */
const SILENCE_SECONDS = 15;

/** An operation that no other computer, window or agent may disturb. Without a board the answer says why. */
export function aloneOnFoundBoard<T>(
  work: SharedWork,
  run: (board: ConnectedBoard) => Promise<T>,
): Promise<T | Failure> {
  return withBoard((board) => aloneOnBoard(board.ssh_target, work, () => run(board)));
}

/**
 * Does what no other computer, window or agent may do on the board at the same time; who has a `boardTurn` already goes
 * on. A session of its own stands in the board's queue meanwhile; when its link breaks, it has left.
 */
export async function aloneOnBoard<T>(
  sshTarget: string,
  work: SharedWork,
  run: () => Promise<T>,
): Promise<T> {
  if (hasBoardTurn()) return run();
  const [program = '', ...words] = sshCommand(sshTarget, queueScript(`${work.name} from ${hostname()}`));
  const session = spawnGroup(program, words, { env: childEnvironmentWithSafePath() });
  // The end of its outputs tells the same.
  for (const part of [session, session.stdin]) part?.on('error', () => {});
  const signs = setInterval(() => session.stdin?.write('\n'), SIGN_OF_LIFE_MS);
  try {
    await turnOf(session, work);
    return await boardTurn(run);
  } finally {
    clearInterval(signs);
    await leave(session);
  }
}

/** Whoever asks next finds the board free. */
async function leave(session: ChildProcess): Promise<void> {
  const hasEnded = session.exitCode !== null || session.signalCode !== null || session.pid === undefined;
  if (hasEnded) return;
  const ended = once(session, 'exit');
  session.stdin?.end();
  const stuck = setTimeout(() => killGroup(session), SIGN_OF_LIFE_MS);
  await ended;
  clearTimeout(stuck);
}

async function turnOf(session: ChildProcess, { seconds, tell = toStderr }: SharedWork): Promise<void> {
  const { stdout, stderr } = session;
  if (!stdout || !stderr) return;
  const ended = once(session, 'close').catch(() => {});
  const failure = text(stderr).catch(errorText);
  let before = '';
  let isOver = false;
  const limit = setTimeout(() => {
    isOver = true;
    killGroup(session);
  }, seconds * 1000);
  try {
    for await (const line of createInterface({ input: stdout })) {
      if (line === 'TURN') return;
      before = line;
      tell(`Waiting for the board: ${before}.`);
    }
  } finally {
    clearTimeout(limit);
  }
  if (isOver && before) {
    refuse(uiText('The board is in use: {work}. Nothing was changed; try again later.', { work: before }));
  }
  await ended;
  // On a board that knows no queue, the work goes on without.
  if (isUnacknowledged(session.exitCode ?? 255))
    refuse((await failure).trim() || uiText('Board not connected'));
}

/** The tool's answer stands on the other output. */
export const toStderr = (line: string): void => void process.stderr.write(`${line}\n`);

/**
 * Each session draws a number, as a link that names its process, and has its turn once nobody with a lower one lives.
 * Who finds a higher one beside the own has drawn from an old list, and draws again. Dead numbers stay until a turn
 * begins: only then can nobody draw them anew.
 */
function queueScript(name: string): string {
  return `queue=/tmp/.kest-board-queue
who=${shellSingleQuote(name.replace(/\s+/g, ' ').slice(0, 80))}
numbers() { for link in "$queue".*; do [ ! -L "$link" ] || echo "\${link##*.}"; done; }
highest() { high=0; for one in $(numbers); do [ "$one" -le "$high" ] || high=$one; done; echo "$high"; }
draw() {
  for try in 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20; do
    mine=$(($(highest) + 1))
    ln -s "$$ $who" "$queue.$mine" 2>/dev/null || continue
    [ "$(highest)" != "$mine" ] || return 0
    rm -f "$queue.$mine"
  done
  mine=0
}
somebody_before() {
  for one in $(numbers); do
    [ "$one" -lt "$mine" ] && first=$(readlink "$queue.$one") || continue
    ! grep -qs kest-board-queue "/proc/\${first%% *}/cmdline" || return 0
  done
  return 1
}
draw
rounds=0 told=
while somebody_before; do
  [ $((rounds += 1)) -lt 15 ] || [ "$first" = "$told" ] || { told=$first; echo "\${first#* }"; }
  sleep 0.2
done
for one in $(numbers); do [ "$one" -ge "$mine" ] || rm -f "$queue.$one"; done
echo TURN
while read -t ${SILENCE_SECONDS} -r sign; do :; done
rm -f "$queue.$mine"`;
}
