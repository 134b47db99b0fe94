/*
 * Hands deploys and diagnoses on to the board's functions and keeps the project's debug context in
 * step with the outcome. A passing deploy clears the recorded failure and a failing one records
 * its first failed result, while a diagnosis records a crash or an error but clears nothing. Both
 * await the record before they return the board's answer unchanged. `diagnoseBoardProgram` can
 * also be called without a project, so it records nothing itself.
 */
import type { DeployAnswer, DiagnosisAnswer } from '../../../shared/answers/desktop';
import { app_deploy, type DeployRequest } from '../../board/apps/deploy';
import { diagnose_app } from '../../board/apps/diagnosis';
import { commandLine } from '../../board/apps/running/processScripts';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { firstText } from '../../debug/runtime/projectFacts';
import { forgetFailure, noteFailure, type Project } from './project';
import { manifestTargets, stackOf } from './targets';

const BOARD_PROJECT = 'arm-embedded-app';
const SAMPLE_SERVICE = 'am64x-device-service';

/** The board's deploy, with the project's debug context kept in step. */
export async function deployToBoard(project: Project, request: DeployRequest): Promise<DeployAnswer> {
  const answer: DeployAnswer = await app_deploy({ ...request, project_dir: project.folder });
  if (answer.ok) {
    await forgetFailure(project, { reason: 'verified_target_deploy_pass' });
    return answer;
  }
  // The list may be absent or hold no failed entry, so stage, exit code and error below each have
  // a fallback.
  const failed = answer.results?.find(({ ok }) => !ok);
  await noteFailure(project, {
    source: 'app_deploy',
    stage: failed?.stage ?? 'target_deploy',
    project_type: firstText('project_type', project.studioEntry, project.manifest) ?? BOARD_PROJECT,
    lang: failed?.lang || (await stackOf(project)),
    ssh_target: answer.ssh_target,
    target_bin_path: failed?.target_bin_path,
    exit_code: failed?.exit_code ?? 1,
    signal: _describe_exit_signal(failed?.exit_code),
    rolled_back: failed?.rolled_back ?? false,
    error: String(failed?.error || failed?.oracle_detail || answer.error || 'Target deploy failed'),
    stdout: failed?.stdout,
    stderr: failed?.stderr,
  });
  return answer;
}

/** The board's diagnosis; a crash or a failure goes into the project's debug context. */
export async function diagnoseOnBoard(
  project: Project,
  asked: string,
  args: string,
): Promise<DiagnosisAnswer> {
  const targets = manifestTargets(project);
  const [first] = targets;
  // The board knows by the name where the program lies now, and with which arguments it runs.
  const own = firstText('id', first) ?? firstText('target_bin_path', first) ?? asked;
  // An empty request and the sample's name both mean the project's own program: with a first
  // target of id `sensor`, either one becomes `sensor`.
  const isOwn = asked === '' || asked === SAMPLE_SERVICE;
  const spec = isOwn ? own : asked;
  // A path is planned only if a target has exactly this id.
  const plannedPath = firstText('target_bin_path', ...targets.filter(({ id }) => id === spec));
  const ofProject = isOwn && first ? project.folder : undefined;
  const answer = await diagnoseBoardProgram(spec, args, plannedPath, ofProject);
  // A crash is recorded even when the diagnosis itself went well, and a failed diagnosis even when
  // nothing crashed.
  if (answer.ok && !answer.crashed) return answer;
  const target_bin_path = answer.target_bin_path || spec;
  await noteFailure(project, {
    source: 'diagnose',
    stage: 'target_diagnose',
    project_type: firstText('project_type', project.studioEntry) ?? BOARD_PROJECT,
    lang: await stackOf(project),
    ssh_target: answer.ssh_target,
    // With other arguments it may not crash.
    command: `${target_bin_path} ${args.trim() || commandLine(answer.args ?? [])}`.trim(),
    target_bin_path,
    crashed: answer.crashed ?? false,
    signal: answer.signal ?? undefined,
    signal_reason: answer.signal_reason ?? undefined,
    error: String(answer.error || answer.signal_reason || ''),
    stack_frames: answer.stack_frames,
    debugger_output: answer.gdb_output,
    strace_tail: answer.strace_tail,
    dmesg_tail: answer.dmesg_tail,
  });
  return answer;
}

export function diagnoseBoardProgram(
  spec: string,
  args: string,
  planned_path?: string,
  of_project?: string,
): Promise<DiagnosisAnswer> {
  // With no program named, the sample's path is used: '' becomes
  // `/tmp/brenvik/am64x-device-service`.
  const target_bin_or_app_id = spec || `/tmp/brenvik/${SAMPLE_SERVICE}`;
  return diagnose_app({ target_bin_or_app_id, planned_path, of_project, args_str: args });
}
