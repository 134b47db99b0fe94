/*
 * Runs one program on the board under a diagnosis script and reports what came of it. The target
 * and the given arguments are checked before the board is contacted; without a connection the
 * answer carries a USB probe instead. Otherwise `examine` works under `aloneOnBoard`: it loads the
 * registry, settles which path and arguments are meant, runs the script and sorts its output into
 * a report or an error.
 */
import type { DiagnosisAnswer } from '../../../shared/answers/desktop';
import { uiText } from '../../../shared/language/authoredText';
import type { UsbProbeResult } from '../../../shared/projects/board';
import { splitShellWords } from '../../process/quoting';
import { isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../process/safeValues';
import { answerRefusals, refuse } from '../../refusal';
import { aloneOnBoard } from '../link/boardLock';
import { findBoard } from '../link/boardOperation';
import { runnerFor } from '../link/boardShell';
import { probe_usb_connections } from '../link/usbProbe';
import { diagnosisScript, readDiagnosis } from './diagnosisReport';
import { foreignText, isOwnEntry } from './owner';
import { ownerOf } from './projectIdentity';
import { _load_target_registry, appOf, entriesOf } from './registry';
import { SAFE_STATE, SANDBOX } from './running/processScripts';
import { hasControlCharacters } from './running/systemdUnit';

export interface DiagnosisRequest {
  /** The first of these three that is given names an application of the registry, or a program by its path. */
  target_bin_or_app_id?: string | null;
  binary_path?: string | null;
  app_id?: string | null;
  /** Where the project puts an application that the registry may not know yet. */
  planned_path?: string;
  /** The folder of the project that the application must come from. */
  of_project?: string;
  /** The arguments as a shell would read them, or else word by word. */
  args_str?: string | null;
  args?: readonly string[];
}

export interface AppDiagnosis extends DiagnosisAnswer {
  ssh_reachable?: false;
  usb_fallback?: UsbProbeResult;
}

const UNSAFE_ARGUMENTS = 'Diagnostic arguments must not contain newline or NUL control characters.';

/** Runs a program on the board to find out whether it crashes, and where. */
export async function diagnose_app(request: DiagnosisRequest = {}): Promise<AppDiagnosis> {
  const { target_bin_or_app_id, binary_path, app_id, args_str, args = [] } = request;
  // `||` passes over empty strings as well as null, so an empty first name gives way to the next
  // one.
  const target = (target_bin_or_app_id || binary_path || app_id || `${SANDBOX}/am64x-device-service`).trim();
  const hasText = typeof args_str === 'string';
  // When `args_str` is a string, even an empty one, `args` is ignored. The text is checked whole,
  // before it is split into words.
  if (hasControlCharacters(hasText ? [args_str] : args)) {
    return { ok: false, target_bin_path: target, error: UNSAFE_ARGUMENTS };
  }
  if (!isSafeTargetIdToken(target) && !isSafeRemoteAbsPath(target)) {
    const error = `Unsafe target_bin_path '${target}': must be a safe app id or clean absolute path.`;
    return { ok: false, target_bin_path: target, error };
  }

  const board = await findBoard();
  if (!board.connected) {
    const error = uiText('Target SSH unreachable; inspect X20 UART / X21 XDS110 JTAG probe state.');
    return { ok: false, ssh_reachable: false, usb_fallback: await probe_usb_connections(), error };
  }
  const { ssh_target } = board;
  const words = hasText ? splitShellWords(args_str) : args;
  const work = { name: `diagnosis of ${target}`, seconds: 120 };
  // The registry is loaded inside this call too, so the entry is read while the board is held and
  // not before a wait for it.
  const found = await answerRefusals(() =>
    aloneOnBoard(ssh_target, work, () => examine(ssh_target, target, words, request)),
  );
  return { ssh_target, ...found };
}

async function examine(
  host: string,
  target: string,
  given: readonly string[],
  { planned_path, of_project }: DiagnosisRequest,
): Promise<AppDiagnosis> {
  const entries = entriesOf(await _load_target_registry(host));
  // An id wins over a path; the second search finds an application that was named by its program.
  const entry =
    entries.find(({ id }) => id === target) ??
    entries.find(({ target_bin_path }) => target_bin_path === target);
  // Owners are compared only when the registry has an entry and the caller names a project. A
  // program without an entry has no owner to compare.
  const owner = entry && of_project && (await ownerOf(of_project));
  if (owner && !(await isOwnEntry(entry, owner))) refuse(foreignText(entry, owner));
  const registered = entry && appOf(entry);
  // The registry's path comes first, then the planned one, then the target itself. An id 'blink'
  // registered at '/opt/blink' gives that path; with neither entry nor plan, 'blink' is left and
  // fails the path check below.
  const target_bin_path = registered?.binary || planned_path || target;
  // An empty list means the registered arguments, so a program registered with some cannot be run
  // here with none.
  const args = given.length > 0 ? given : (registered?.args ?? []);
  const failed = (error: string) => ({ ok: false, target_bin_path, error });
  if (!isSafeRemoteAbsPath(target_bin_path)) {
    return failed(
      `Unsafe target_bin_path '${target_bin_path}': must be an absolute path without traversal or control characters.`,
    );
  }
  // Checked again because the arguments may now be those of the registry, which the check in
  // `diagnose_app` has not seen.
  if (hasControlCharacters(args)) return failed(UNSAFE_ARGUMENTS);

  const run = runnerFor(host);
  const { rc, stdout, stderr } = await run(diagnosisScript(target_bin_path, args), 22);
  const { report, ...progress } = readDiagnosis(stdout);
  if (progress.lacksProgram) return failed(`Binary not found on target: ${target_bin_path}`);
  // Comes before the verdicts below, so that once the program has begun, the board is put into
  // this state even when the diagnosis itself fails.
  if (progress.hasBegun) await run(SAFE_STATE, 5);
  if (!progress.isConclusive) return failed(stderr || `Exit code ${rc}`);
  // `failed` is spread last so that its `ok: false` and error stand, whatever the report holds;
  // the rest of the report is still passed on.
  if (progress.lacksDebugger) return { ...report, ...failed('gdb not found on target.') };
  return { ok: true, target_bin_path, args, ...report };
}
