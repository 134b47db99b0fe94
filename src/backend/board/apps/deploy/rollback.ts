import { shellSingleQuote } from '../../../process/quoting';
import { type BoardRunner, failureText } from '../../link/boardShell';
import { previousPath, stagingPath } from '../boardFiles';
import { type BoardApp, startBoardApp } from '../running/lifecycle';
import { type TransportState, transportOf } from '../running/observation';
import { SAFE_STATE } from '../running/processScripts';
import { rewriteUnit } from '../running/systemdUnit';
import { restoreConfigFile } from './configFiles';

/** What a deploy has done to the board so far. */
export interface Changes {
  binary: string;
  /** The program in its place is the old one still, or the new one: it has taken that of one that is kept, or is the first. */
  program: 'staged' | 'replaced' | 'added';
  overwrittenConfigs: readonly string[];
  unitRewritten: boolean;
  /** The service that was there before. */
  service: Required<BoardApp> | undefined;
}

export interface Rollback {
  rolled_back: boolean;
  pid: number | null;
  run_state: 'running' | 'failed';
  transport_state: TransportState;
  /** What did not work, to be appended to the reason of the rollback. */
  trouble: string;
}

/** Brings back what ran before. The new program must have been stopped. */
export async function rollBack(changes: Changes, run: BoardRunner): Promise<Rollback> {
  const { program, service } = changes;
  const steps = [undoProgram(changes), ...changes.overwrittenConfigs.map(restoreConfigFile)];
  let undone = await run(`${SAFE_STATE}; ${steps.join(' && ')}`, 8);
  const files = {
    rolled_back: undone.stdout.includes('ROLLED_BACK'),
    pid: null,
    run_state: 'failed',
  } as const;
  if (undone.rc === 0 && service && changes.unitRewritten) {
    undone = await rewriteUnit(service, run);
  }
  if (undone.rc !== 0) {
    const trouble = `; rollback unconfirmed: ${failureText(undone)}`;
    return { ...files, transport_state: transportOf(undone), trouble };
  }
  const isGone = program === 'added' && service?.binary === changes.binary;
  if (!service || isGone) return { ...files, transport_state: 'connected', trouble: '' };

  const { ok, pid, transport_state, error = 'unknown' } = await startBoardApp(service, run);
  if (ok) return { rolled_back: true, pid, run_state: 'running', transport_state, trouble: '' };
  return { ...files, transport_state, trouble: `; rollback restart unconfirmed: ${error}` };
}

function undoProgram({ program, binary }: Changes): string {
  const [file, staging, previous] = [binary, stagingPath(binary), previousPath(binary)].map(shellSingleQuote);
  return {
    staged: `rm -f ${staging}`,
    replaced: `mv -f ${previous} ${file} && echo ROLLED_BACK`,
    added: `rm -f ${file} && echo REMOVED_BAD`,
  }[program];
}
