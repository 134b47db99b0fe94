/*
 * Runs a compiler or the manifest's command and answers in one shape: exit code and output, the
 * command as people should read it, and the path where the file should be. A manifest build gets
 * its command and artifact from outside, while the board builds are picked from a table by stack
 * and set both themselves. A non-zero exit comes back as rc, and the artifact may be missing even
 * after rc 0, so the caller has to look for it.
 */
import { copyFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { CommandResult } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS, BUILD_TIMEOUT, runCommand } from '../../../node/process/runCommand';
import { uiText } from '../../../shared/language/authoredText';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { runBuildCommand } from '../../board/apps/buildCommand';
import { resolve_zig_binary } from '../../board/toolchains/zig';
import { resolveArtifactFilePath } from '../../host/targets/artifact';
import { isFile } from '../../paths/fileTests';
import type { CommandPlace } from '../../process/pythonEnvironment';
import { refuse } from '../../refusal';

export interface BuildResult extends Pick<CommandResult, 'rc' | 'stdout' | 'stderr'> {
  /** What to tell people that was run. */
  command: string;
  /** Where the built file should be now. */
  artifact: string;
}

const ZIG_TARGET = 'aarch64-linux-musl';
const LIMITS = { timeout: BUILD_TIMEOUT, graceMs: BUILD_GRACE_MS };

/** Builds with the command that the project's manifest gives. */
export async function buildByManifest(
  place: Required<CommandPlace>,
  hostArtifact: string,
): Promise<BuildResult> {
  const { folder, command } = place;
  const result = await runBuildCommand(place, { installZig: true });
  // Resolved after the command has run, so that what the build itself put in place counts. An
  // undefined path is refused whatever rc was.
  const artifact = resolveArtifactFilePath(folder, hostArtifact);
  if (artifact === undefined) {
    refuse(
      `Unsafe host_artifact '${hostArtifact}': must remain inside the project directory without symlinks.`,
      { stage: 'artifact_check' },
    );
  }
  return { ...result, command, artifact };
}

/** Builds a board program of a stack that needs no manifest for it. */
export function buildForBoard(folder: string, lang: string): Promise<BuildResult> {
  // The own-key test keeps inherited names out: 'constructor' would otherwise find a function of
  // Object.prototype and call it as a build.
  const build = Object.hasOwn(BOARD_BUILDS, lang) ? BOARD_BUILDS[lang] : undefined;
  return build ? build(folder) : refuse(uiText("Unsupported language '{p0}'", { p0: lang }));
}

const BOARD_BUILDS: Record<string, (folder: string) => Promise<BuildResult>> = {
  rust: buildRust,
  'rust-api': buildRust,
  go: buildGo,
  'go-api': buildGo,
  c: (folder) => buildWithZig(folder, 'cc', 'gnu11', 'main.c', 'am64x-app-c'),
  cpp: (folder) => buildWithZig(folder, 'c++', 'c++17', 'main.cpp', 'am64x-app-cpp'),
};

async function buildRust(folder: string): Promise<BuildResult> {
  const command = ['cargo', 'build', '--release', '--target', RUST_TARGET];
  const config = join(folder, '.cargo', 'config.toml');
  // The config is passed only if the file exists, since cargo would fail on a path that is not
  // there. The command shown to people leaves it out.
  const result = await runCommand([...command, ...(isFile(config) ? ['--config', config] : [])], {
    cwd: folder,
    ...LIMITS,
  });
  const release = join(folder, 'target', RUST_TARGET, 'release');
  // Asked only after cargo has run. The service is taken if its file exists; otherwise am64x-app
  // is named, whether it is there or not.
  const service = join(release, 'am64x-device-service');
  const artifact = isFile(service) ? service : join(release, 'am64x-app');
  return { ...result, command: command.join(' '), artifact };
}

async function buildGo(folder: string): Promise<BuildResult> {
  const artifact = join(folder, 'target', 'am64x-app-go');
  // Without cgo no C compiler for arm64 is needed. The three settings follow the spread, so they
  // win over the same names in the environment.
  const result = await runCommand(['go', 'build', '-ldflags=-s -w', '-o', artifact, '.'], {
    cwd: folder,
    ...LIMITS,
    env: { ...process.env, CGO_ENABLED: '0', GOOS: 'linux', GOARCH: 'arm64' },
  });
  // Names the common file that copyToCommonName makes, though the compiler itself writes
  // am64x-app-go.
  const command = "CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build -ldflags='-s -w' -o target/am64x-app .";
  return copyToCommonName({ ...result, command, artifact });
}

async function buildWithZig(
  folder: string,
  compiler: string,
  standard: string,
  source: string,
  binary: string,
): Promise<BuildResult> {
  // Linked statically against musl, the program needs no shared libraries on the board. For C the
  // line begins with cc and has -std=gnu11.
  const options = [compiler, '-target', ZIG_TARGET, `-std=${standard}`, '-O2', '-s', '-static'];
  const artifact = join(folder, 'target', binary);
  const zig = (await resolve_zig_binary(true)) ?? 'zig';
  const result = await runCommand([zig, ...options, join(folder, 'src', source), '-o', artifact], {
    cwd: folder,
    ...LIMITS,
  });
  const command = `zig ${options.join(' ')} src/${source} -o target/am64x-app`;
  return copyToCommonName({ ...result, command, artifact });
}

/** Other tools look for a board program under one name, whatever its stack. */
async function copyToCommonName(build: BuildResult): Promise<BuildResult> {
  // After a failure an older file may still be there, and copying it would pass it off as this
  // build's. The result keeps naming the stack's own file, not the copy.
  if (build.rc === 0 && isFile(build.artifact)) {
    await copyFile(build.artifact, join(dirname(build.artifact), 'am64x-app'));
  }
  return build;
}
