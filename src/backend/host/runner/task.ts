import { join } from 'node:path';
import { COMMAND_CODES } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS } from '../../../node/process/runCommand';
import type { HostTaskAnswer, HostTaskKind, HostTaskReceipt } from '../../../shared/answers/host';
import { errorText } from '../../../shared/errorText';
import { _strip_ansi_and_redact, withoutShellComplaints } from '../../debug/cleanOutput';
import { reasonIn } from '../../debug/failureReason';
import { _ensure_debug_runtime_dir } from '../../debug/runtime/runtimeFolder';
import { _inspector_shell_argv } from '../commands/shell';
import { StreamedCommand } from '../commands/streamedCommand';
import { placeOf, type TargetExecutionScope } from '../executionScope';
import { BUILD_LOG, resetLogFile } from '../output/logFiles';
import { missingTests } from '../output/testCounts';
import { recordFailedTask } from './failures';

/** Of each stream. Escapes take much more room than what is left of them. */
const CAPTURED_CHARS = 65_536;
/** With which newer tools tell by themselves that they have found no test. */
const NO_TESTS_CODE = 5;
const RECEIPT_CHARS = 16_000;
const TEST_GRACE_MS = 80;

export interface TaskPlan {
  scope: TargetExecutionScope;
  kind: HostTaskKind;
  command: string;
  lang: string;
  env: NodeJS.ProcessEnv;
  timeoutMs: number;
}

/** One typecheck, build or test of a target. It begins at once and ends in a receipt, whatever happens. */
export class Task {
  readonly startedAt = new Date();
  readonly outcome: Promise<{ receipt: HostTaskReceipt; answer: HostTaskAnswer }>;
  private readonly output = { stdout: '', stderr: '' };
  private running: StreamedCommand | undefined;

  constructor(readonly plan: TaskPlan) {
    this.outcome = this.run();
  }

  /** A build, which a typecheck often is too, has time to remove the files that it has half written. */
  stop(): void {
    this.running?.stop(this.plan.kind === 'test' ? TEST_GRACE_MS : BUILD_GRACE_MS);
  }

  private async run() {
    const { scope, kind, lang } = this.plan;
    try {
      this.running = this.start();
    } catch (error) {
      const receipt = this.receipt(COMMAND_CODES.notFound, [errorText(error)]);
      return { receipt, answer: { ...receipt, error: receipt.stderr } };
    }
    const receipt = await this.waitForReceipt(this.running);
    const { ok, stdout, stderr, exit_code } = receipt;
    if (kind === 'build') await writeBuildLog(scope, `${stdout}\n${stderr}`).catch(() => {});
    if (!ok) await recordFailedTask(scope, receipt, lang);
    const error = ok ? '' : reasonIn(receipt).slice(0, 1200) || `${kind} exited with code ${exit_code}`;
    return { receipt, answer: { ...receipt, ...placeOf(scope), error } };
  }

  private start(): StreamedCommand {
    const { scope, command, env } = this.plan;
    const argv = _inspector_shell_argv(command, env);
    return new StreamedCommand(argv, { cwd: scope.workDir, env }, (text, stream) => {
      // Errors stand at the end.
      this.output[stream] = (this.output[stream] + text).slice(-CAPTURED_CHARS);
    });
  }

  private async waitForReceipt(running: StreamedCommand): Promise<HostTaskReceipt> {
    const { timeoutMs } = this.plan;
    let timedOut = false;
    const timer = setTimeout(() => {
      timedOut = true;
      this.stop();
    }, timeoutMs);
    const { code, error } = await running.ended;
    clearTimeout(timer);
    running.kill();
    this.running = undefined;
    if (timedOut) {
      return this.receipt(COMMAND_CODES.timedOut, [`Timed out after ${Math.round(timeoutMs / 1000)}s.`]);
    }
    if (error) return this.receipt(COMMAND_CODES.notFound, [error.message]);
    const missing = this.missingTests(code);
    return missing ? this.receipt(NO_TESTS_CODE, [missing]) : this.receipt(code ?? COMMAND_CODES.failed);
  }

  private missingTests(code: number | null): string {
    const { stdout, stderr } = this.output;
    // Of a long output the beginning is lost, and with it what has run.
    const isWhole = Math.max(stdout.length, stderr.length) < CAPTURED_CHARS;
    const mayBeEmpty = this.plan.kind === 'test' && (code === 0 || code === NO_TESTS_CODE);
    return mayBeEmpty && isWhole ? missingTests(`${stdout}\n${stderr}`) : '';
  }

  private receipt(exit_code: number, notes: string[] = []): HostTaskReceipt {
    const now = new Date();
    return {
      kind: this.plan.kind,
      command: this.plan.command,
      ok: exit_code === 0,
      running: false,
      exit_code,
      duration_ms: now.getTime() - this.startedAt.getTime(),
      started_at: this.startedAt.toISOString(),
      finished_at: now.toISOString(),
      stdout: _strip_ansi_and_redact(this.output.stdout, RECEIPT_CHARS),
      stderr: _strip_ansi_and_redact(
        [withoutShellComplaints(this.output.stderr), ...notes].join('\n'),
        RECEIPT_CHARS,
      ),
    };
  }
}

/** The receipt of a target that has nothing to build. */
export function nothingToBuild(): HostTaskReceipt {
  const now = new Date().toISOString();
  return {
    kind: 'build',
    command: '',
    ok: true,
    running: false,
    exit_code: 0,
    duration_ms: 0,
    started_at: now,
    finished_at: now,
    stdout: 'No build command required.',
    stderr: '',
  };
}

/** Fails only when the target's runtime folder is refused. */
export async function writeBuildLog(
  { rootDir, targetId }: TargetExecutionScope,
  text: string,
): Promise<void> {
  resetLogFile(join(await _ensure_debug_runtime_dir(rootDir, targetId), BUILD_LOG), text);
}
