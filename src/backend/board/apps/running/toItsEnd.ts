import { randomUUID } from 'node:crypto';
import type { CommandResult } from '../../../../node/process/commandResult';
import type { BoardRunner } from '../../link/boardShell';
import { PROCESS_FUNCTIONS } from './processScripts';

/** Shell texts. The program is `$pid` as soon as it runs. */
interface Steps {
  /** Defines what the others use, and may `exit`: then nothing has run. */
  first: string;
  program: string;
  onceStarted?: string;
  onceEnded?: string;
}

export interface ToldRun extends CommandResult {
  /** The board has told that the program has ended, and `rc` is its own exit status. Else `rc` is that of the link. */
  hasEnded: boolean;
}

/**
 * Runs a program on the board to its end. A link that breaks has the status of a program that ends with 255, so the board
 * says how it ended, in a word that no program can know.
 */
export async function runToItsEnd(steps: Steps, seconds: number, run: BoardRunner): Promise<ToldRun> {
  const word = `ENDED-${randomUUID()}`;
  const result = await run(script(steps, word), seconds);
  const told = new RegExp(`${word} (\\d+)$`).exec(result.stdout);
  if (!told) return { ...result, hasEnded: false };
  return {
    ...result,
    rc: Number(told[1]),
    stdout: result.stdout.slice(0, told.index).trim(),
    hasEnded: true,
  };
}

/**
 * ssh waits until nobody holds its outputs open any more, and so for all that the program has left in the background.
 * The program therefore writes into pipes of its own. Soon after its end what they still bring is thrown away, since
 * nobody can write into a pipe without a reader and live on.
 */
function script({ first, program, onceStarted = '', onceEnded = '' }: Steps, word: string): string {
  return `${PROCESS_FUNCTIONS}${first}
tell_end() { printf '\\n${word} %s\\n' "$1"; exit "$1"; }
pipes=$(mktemp -d) && mkfifo "$pipes/out" "$pipes/err" || tell_end 2
relay() { trap 'kill "$!"; exec cat <&3 >/dev/null 2>&1' TERM; cat <&3 & wait "$!"; }
relay 3< "$pipes/out" & readers=$!
relay 3< "$pipes/err" >&2 & readers="$readers $!"
${program} > "$pipes/out" 2> "$pipes/err" &
pid=$!
trap '' PIPE
${onceStarted}
wait "$pid"; status=$?
rm -rf "$pipes"
${onceEnded}
allow 10
wait_gone $readers || kill $readers 2>/dev/null
tell_end "$status"`;
}
