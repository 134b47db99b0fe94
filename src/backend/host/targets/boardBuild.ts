import { COMMAND_CODES } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS } from '../../../node/process/runCommand';
import type { TargetBuildAnswer, TargetBuildFacts } from '../../../shared/answers/host';
import { errorText } from '../../../shared/errorText';
import { _strip_ansi_and_redact, lastCharacters, withoutSecrets } from '../../debug/cleanOutput';
import { clean_debug_runtime } from '../../debug/context/cleanContext';
import { reasonIn } from '../../debug/failureReason';
import { plainShellArgv } from '../commands/shell';
import { type CommandEnd, type Stream, StreamedCommand } from '../commands/streamedCommand';
import { recordFailure } from '../debugRuntime';
import { appendBoundedLog, resetLogFile } from '../output/logFiles';
import { WholeLines } from '../output/wholeLines';
import type { Target } from './projectContext';
import type { Outcome } from './road';

const TAIL_CHARS = 8192;
const SHOWN_ERROR_CHARS = 1024;

export interface BuildEnd {
  facts: TargetBuildFacts;
  outcome: Outcome<TargetBuildAnswer>;
}

/** The build of a board's target on this computer. It begins at once, and its log can be read while it runs. */
export class BoardBuild {
  /** Never fails. */
  readonly ended: Promise<BuildEnd>;
  private readonly startedAtMs = Date.now();
  private readonly tails = { stdout: '', stderr: '' };
  private readonly command: string;
  private running: StreamedCommand | undefined;
  private isCancelled = false;

  constructor(
    readonly target: Target,
    private readonly log: string,
    env: NodeJS.ProcessEnv,
  ) {
    this.command = target.spec.build_cmd.trim();
    this.ended = this.command ? this.run(env) : this.skip();
  }

  cancel(): void {
    this.isCancelled = true;
    this.running?.stop(BUILD_GRACE_MS);
  }

  private async skip(): Promise<BuildEnd> {
    const { id, cwd } = this.target.spec;
    resetLogFile(this.log, stamped(`Target '${id}' (${cwd}): no build_cmd required.`));
    return { facts: { ...this.facts(0), build_duration_ms: 0 }, outcome: { ok: true } };
  }

  private async run(env: NodeJS.ProcessEnv): Promise<BuildEnd> {
    const { id, cwd } = this.target.spec;
    resetLogFile(this.log, `${stamped(`Building target '${id}' in ${cwd}`)}$ ${this.command}\n`);
    const { code, error } = await this.execute(env).catch((error) => ({ code: null, error }));
    if (error) {
      appendBoundedLog(this.log, `\n[build spawn error] ${errorText(error)}\n`);
      return this.fail(COMMAND_CODES.failed, errorText(error));
    }
    if (code === 0) return this.pass();
    const exitCode = code ?? COMMAND_CODES.failed;
    appendBoundedLog(this.log, `\n${stamped(`Build failed (exit ${exitCode}).`)}`);
    const said = this.isCancelled
      ? 'Build cancelled on shutdown.'
      : _strip_ansi_and_redact(reasonIn(this.tails));
    return this.fail(exitCode, said || `Build exited with code ${exitCode}`);
  }

  private async execute(env: NodeJS.ProcessEnv): Promise<CommandEnd> {
    const linesOf = (stream: Stream) =>
      new WholeLines((text) => {
        appendBoundedLog(this.log, text);
        this.tails[stream] = lastCharacters(this.tails[stream] + withoutSecrets(text), TAIL_CHARS);
      });
    const lines = { stdout: linesOf('stdout'), stderr: linesOf('stderr') };
    const place = { cwd: this.target.scope.workDir, env };
    this.running = new StreamedCommand(plainShellArgv(this.command), place, (text, stream) =>
      lines[stream].add(text),
    );
    const end = await this.running.ended;
    this.running = undefined;
    lines.stdout.end();
    lines.stderr.end();
    return end;
  }

  private async pass(): Promise<BuildEnd> {
    const { rootDir, targetId } = this.target.scope;
    const facts = this.facts(0);
    appendBoundedLog(this.log, `\n${stamped(`Build succeeded (${facts.build_duration_ms} ms).`)}`);
    await clean_debug_runtime(rootDir, { reason: 'verified_target_build_pass', target_id: targetId });
    return { facts, outcome: { ok: true } };
  }

  private async fail(exit_code: number, error: string): Promise<BuildEnd> {
    const facts = this.facts(exit_code, lastCharacters(error, SHOWN_ERROR_CHARS));
    await recordFailure(this.target.scope.rootDir, {
      ...debugFactsOf(this.target),
      source: 'target_build',
      stage: 'build',
      command: this.command,
      exit_code,
      error,
      ...this.tails,
    });
    return { facts, outcome: { ok: false, stage: 'build', exit_code, error } };
  }

  private facts(code: number, error: string | null = null): TargetBuildFacts {
    return {
      build_state: code === 0 ? 'succeeded' : 'failed',
      last_build_at: new Date().toISOString(),
      build_duration_ms: Date.now() - this.startedAtMs,
      build_exit_code: code,
      build_error: error,
    };
  }
}

/** A line of Pelm's own in a target's log. */
export function stamped(text: string): string {
  return `[${new Date().toISOString()}] ${text}\n`;
}

/** What the record of a failure says about its target. */
export function debugFactsOf({ projectId, projectName, spec }: Target) {
  const { id, cwd, project_type, lang } = spec;
  return {
    project_id: projectId,
    project_name: projectName,
    project_type,
    target_id: id,
    target_cwd: cwd,
    lang,
  };
}
