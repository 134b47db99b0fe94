/*
 * Builds a small test program for each requested language, sends it to the board, runs it there
 * and judges what it prints. A language passes through verify, which builds first and goes on to
 * the hardware only with a finished program and a known board. Failures of a build or an upload
 * come back as results with ok false, so one language does not keep the next from being tried. The
 * languages run one after another, and the turns keep two calls from using the same build folder
 * at once.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename, join, relative, resolve } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { replaceFile } from '../../../node/replaceFile';
import { uiText } from '../../../shared/language/authoredText';
import { Turns } from '../../../shared/turns';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';
import { answerRefusals } from '../../refusal';
import { recordIn } from '../jsonMembers';
import { aloneOnBoard } from '../link/boardLock';
import { findBoard } from '../link/boardOperation';
import { multilangVerifyDir, TARGET_MULTILANG_DIR } from '../link/boardPaths';
import { run_cmd, runOnBoard } from '../link/boardShell';
import { uploadStaged } from '../link/upload';
import { LANGUAGES, type Language, languagesOf, type VerificationBuild } from './languages';
import { splitVerification } from './verificationRecord';
import { resolve_zig_binary } from './zig';

/** Each language has one build folder. */
const folders = new Turns();

/** Proves, language by language, that what this computer builds runs on the board and drives its LEDs. */
export async function verify_language_build_and_deploy(lang = 'all', deploy_to_board = true) {
  // The default covers only a missing argument; an empty text needs the second "all".
  const requested_lang = lang.toLowerCase() || 'all';
  const languages = languagesOf(requested_lang);
  if (languages.length === 0) {
    const values = { lang: requested_lang };
    return {
      ok: false,
      error: uiText("Unknown language '{lang}'. Choose from: all, rust, go, c, cpp, c_cpp", values),
    };
  }
  // Looked up once for all languages. Without deployment it stays undefined, which the final
  // verdict tells apart from a board that was sought and not found.
  const board = deploy_to_board ? await findBoard() : undefined;
  const results = [];
  for (const language of languages) {
    // The turn spans the build, the reading of the program and its run, because another build in
    // that folder would replace the file in between.
    results.push(await folders.take(language, () => verify(language, board?.ssh_target)));
  }
  // With an offline board connected is false, so the total fails although each build may have
  // passed. In a run that only builds it is undefined, and the builds alone decide.
  return {
    ok: results.every(({ ok }) => ok) && board?.connected !== false,
    timestamp: new Date().toISOString(),
    requested_lang,
    deploy_to_board,
    board_connected: board?.connected ?? false,
    ssh_target: board?.ssh_target,
    board_model: board?.connected ? board.model : undefined,
    results,
  };
}

async function verify(language: Language, sshTarget: string | null | undefined) {
  const build = await _build_single_lang_verify_binary(language);
  if (!build.ok) return build;
  if (!sshTarget) {
    return {
      ...build,
      deployed: false,
      deploy_note: uiText('Skipped target deploy (board offline or --no-deploy)'),
    };
  }
  // The paths in the build's answer are relative to the root and have to be resolved before
  // reading.
  const program = await readFile(resolve(backendState.ROOT, build.binary_path));
  const work = { name: `test of ${language}`, seconds: 120 };
  const run = () => runOnHardware(sshTarget, language, program, build.binary_name);
  // The later spread wins: the ok of the hardware run replaces that of the build.
  return { ...build, ...(await answerRefusals(() => aloneOnBoard(sshTarget, work, run))) };
}

export async function _build_single_lang_verify_binary(lang: Language) {
  const startedAt = Date.now();
  const { source, otherFiles, program, command, shown, env, timeout }: VerificationBuild = LANGUAGES[lang];
  const cwd = join(multilangVerifyDir(), lang);
  // The sources are written anew before each build, so edits made in the build folder do not last.
  for (const [path, text] of [source, ...Object.entries(otherFiles ?? {})])
    await replaceFile(join(cwd, path), text);
  // Only zig has to be located first; other compilers are started by their plain name. The
  // resolved path replaces just the first word of the command.
  const compiler = command[0] === 'zig' ? await resolve_zig_binary(true) : command[0];
  if (!compiler) return { ok: false as const, lang, error: uiText('Zig cross-compiler not found') };

  // The language's own variables come last and override those of this process.
  const { rc, stdout, stderr } = await run_cmd([compiler, ...command.slice(1)], {
    timeout,
    cwd,
    env: { ...process.env, ...env },
  });
  const built = { lang, build_command: shown ?? command.join(' '), build_ms: Date.now() - startedAt };
  const file = join(cwd, program);
  // Both tests are needed: a compiler may end well without leaving the expected file, and a file
  // from an earlier build may still lie there after a failed one.
  if (rc !== 0 || !isFile(file)) {
    const error = stderr || stdout || uiText('Build failed with exit code {rc}', { rc });
    return { ok: false as const, ...built, error };
  }
  return {
    ok: true as const,
    ...built,
    source_path: relative(backendState.ROOT, join(cwd, source[0])),
    binary_path: relative(backendState.ROOT, file),
    binary_name: basename(file),
    size_bytes: (await stat(file)).size,
    host_sha256: await sha256_file(file),
    elf_file_info: (await run_cmd(['file', '-b', file], { timeout: 5 })).stdout,
  };
}

/**
 * Uploads beside the final path and moves the program into place only after its digest matched, so
 * a broken transfer leaves the previous program as it was.
 */
async function runOnHardware(ssh_target: string, language: Language, program: Buffer, name: string) {
  const startedAt = Date.now();
  const target_path = `${TARGET_MULTILANG_DIR}/${name}`;
  const staging = `${target_path}.staging`;
  const { ok, hostSha256, boardSha256 } = await uploadStaged(ssh_target, program, staging, {
    executable: true,
  });
  if (!ok) {
    // The second value may be an error message instead of a digest, for example when the board's
    // disk is full.
    const digests = { p0: hostSha256, p1: boardSha256 };
    return {
      ok,
      deployed: false,
      error: uiText('Target staging SHA-256 mismatch: host={p0}, target={p1}', digests),
    };
  }
  // Without the `exit` the shell would become the program, and a crash would look like a lost link.
  const command = `mv -f ${staging} ${target_path} && ${target_path}; exit $?`;
  // The status is that of the program, or that of mv when the move failed and the program never
  // started.
  const { rc, stdout, stderr } = await runOnBoard(ssh_target, command, { timeout: 15 });
  const output = splitVerification(stdout);
  const { lang, led_write_verified, safe_state_restored } = recordIn(output.hardware_verification);
  // A clean exit is not enough. The output must name the language that was asked for and report
  // both the LED write and the restored state as exactly true; a missing member fails.
  return {
    ok: rc === 0 && lang === language && led_write_verified === true && safe_state_restored === true,
    deployed: true,
    ssh_target,
    target_path,
    target_sha256: boardSha256,
    sha256_matched: true,
    deploy_and_run_ms: Date.now() - startedAt,
    exit_code: rc,
    stderr,
    ...output,
  };
}
