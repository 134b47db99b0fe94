/*
 * Checks side by side whether Rust, Go and Zig can build for the board, and joins the answers into
 * one summary. Each check looks at its tool's version first and then either compiles a tiny
 * program in a temporary folder or falls back on the last failure noted for that kind of source.
 * Passing and failing builds both update that shared record, so a later check without builds
 * repeats what the last build showed.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { backendState } from '../../context';
import { isInside } from '../../paths/containment';
import { failureText, run_cmd } from '../link/boardShell';
import { GO_FOR_BOARD } from './languages';
import { lastFailure, noteBuild } from './lastBuilds';
import { type CheckDepth, checkRust } from './rustCheck';
import { resolve_zig_binary } from './zig';

const TEST_SOURCES = {
  'main.go': 'package main\n\nimport "fmt"\n\nfunc main() { fmt.Println("ok") }\n',
  'main.c': '#include <stdio.h>\n\nint main(void) { puts("ok"); }\n',
  'main.cpp': '#include <iostream>\n\nint main() { std::cout << "ok\\n"; }\n',
};

interface TestBuild {
  ok: boolean;
  sha256: string | null;
  /** What a failed build said. */
  error?: string;
}

/** Whether this computer can build for the board. `lang` limits what is installed and built, never what is looked at. */
export async function check_or_setup_toolchain(
  install_missing = true,
  run_compile_check = true,
  lang = 'all',
) {
  // With lang 'c', the Zig check gets both permissions and Go and Rust get neither. Since 'c',
  // 'cpp' and 'c_cpp' all choose the same check, each of them builds both C and C++. A name that
  // is not known here chooses nothing, and the tools are merely looked at.
  const depthFor = (...names: string[]): CheckDepth => {
    const isChosen = ['all', ...names].includes(lang);
    return { installs: install_missing && isChosen, builds: run_compile_check && isChosen };
  };
  // build_error is taken out of the Rust result so that it appears under languages.rust and not at
  // the top level, where it could be read as the error of the whole check.
  const [{ build_error, ...rust }, go, c_cpp] = await Promise.all([
    checkRust(depthFor('rust')),
    checkGo(depthFor('go')),
    checkZig(depthFor('c', 'cpp', 'c_cpp')),
  ]);
  const rustSummary = {
    ready: rust.ready,
    compiler: rust.rustc,
    target: RUST_TARGET,
    linker: 'rust-lld',
    command: `cargo build --release --target ${RUST_TARGET}`,
    binary_sha256: rust.binary_sha256,
    build_error,
  };
  // The Rust fields are spread first because ready has to be replaced: at the top level it speaks
  // for all the languages together.
  return {
    ...rust,
    ready: rust.ready && go.ready && c_cpp.ready,
    languages: { rust: rustSummary, go, c_cpp },
  };
}

async function checkGo({ builds }: CheckDepth) {
  const version = await run_cmd(['go', 'version'], { timeout: 5 });
  // The board's settings come last so that they win over a GOOS or GOARCH already set in the
  // environment.
  const options = { timeout: 30, env: { ...process.env, ...GO_FOR_BOARD } };
  const command = (source: string, output: string) => ['go', 'build', '-ldflags=-s -w', '-o', output, source];
  const build =
    builds && version.rc === 0
      ? await testBuild('go', 'main.go', 'go-arm64-check', options, command)
      : notBuilt('main.go');
  return {
    ready: version.rc === 0 && build.ok,
    compiler: version.stdout,
    target: 'GOOS=linux GOARCH=arm64 CGO_ENABLED=0',
    command: "CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build -ldflags='-s -w'",
    binary_sha256: build.sha256,
    build_error: build.error,
  };
}

async function checkZig({ installs, builds }: CheckDepth) {
  const { ROOT } = backendState;
  const zig = await resolve_zig_binary(installs);
  const version = zig ? await run_cmd([zig, 'version'], { timeout: 5 }) : undefined;
  const runs = version?.rc === 0;
  const build = async (driver: string, language: 'c' | 'cpp') => {
    // A missing or broken compiler also ends here, perhaps with ok true; the ready below therefore
    // asks for runs as well.
    if (!zig || !runs || !builds) return notBuilt(`main.${language}`);
    const compiler = [zig, driver, '-target', 'aarch64-linux-musl', '-O2', '-static'];
    const command = (source: string, output: string) => [...compiler, source, '-o', output];
    return testBuild('zig', `main.${language}`, `${language}-arm64`, { timeout: 60 }, command);
  };
  const [c, cpp] = [await build('cc', 'c'), await build('c++', 'cpp')];
  return {
    ready: runs && c.ok && cpp.ok,
    compiler: runs ? `zig ${version.stdout} (zig cc / zig c++)` : 'not installed',
    zig_path: zig && isInside(ROOT, zig) ? relative(ROOT, zig) : (zig ?? null),
    targets: ['aarch64-linux-musl (static)', 'aarch64-linux-gnu.2.30 (target glibc 2.30)'],
    c_command: 'zig cc -target aarch64-linux-musl -O2 -static src/main.c -o app',
    cpp_command: 'zig c++ -target aarch64-linux-musl -O2 -static src/main.cpp -o app',
    c_binary_sha256: c.sha256,
    cpp_binary_sha256: cpp.sha256,
    build_error: c.error ?? cpp.error,
  };
}

function notBuilt(sourceName: keyof typeof TEST_SOURCES): TestBuild {
  const error = lastFailure(sourceName);
  return { ok: error === undefined, sha256: null, error };
}

/** Builds a program that prints "ok", in a folder that is gone afterwards. */
async function testBuild(
  tool: string,
  sourceName: keyof typeof TEST_SOURCES,
  outputName: string,
  options: { timeout: number; env?: NodeJS.ProcessEnv },
  command: (source: string, output: string) => string[],
): Promise<TestBuild> {
  const cwd = await mkdtemp(join(tmpdir(), `kest-${tool}-check-`));
  try {
    const [source, output] = [join(cwd, sourceName), join(cwd, outputName)];
    await writeFile(source, TEST_SOURCES[sourceName]);
    const run = await run_cmd(command(source, output), { ...options, cwd });
    const sha256 = await sha256_file(output).catch(() => null);
    // An exit code of 0 is not enough: the output must also exist and be readable, or the build
    // counts as failed.
    const ok = run.rc === 0 && sha256 !== null;
    const error = ok ? undefined : failureText(run);
    noteBuild(sourceName, error);
    return { ok, sha256, error };
  } finally {
    // This also runs when writing the source or starting the compiler throws, so no folder is left
    // behind.
    await rm(cwd, { recursive: true, force: true });
  }
}
