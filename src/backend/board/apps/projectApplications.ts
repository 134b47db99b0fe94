/*
 * Works out what a project folder can deploy and how each program is built; the build commands are
 * only put together as text. A manifest decides alone when there is one. Otherwise the first match
 * counts, in the order Cargo, Go, C++, C, and each guess starts from the same one-shot entry,
 * which Rust programs extend. The caller's id, path and mode are applied last, to manifest entries
 * and guesses alike.
 */
import { readFile } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { isJsonObject } from '../../../shared/jsonValues';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import { expandHome } from '../../paths/expandHome';
import { isFile } from '../../paths/fileTests';
import { shellSingleQuote } from '../../process/quoting';
import { manifestToBuild, targetList } from '../../projectModel/manifest/readManifest';
import { TARGET_BOARD_AGENT_BIN } from '../link/boardPaths';
import { resolve_zig_binary } from '../toolchains/zig';
import { SANDBOX } from './running/processScripts';

/** An entry of a deploy manifest, or what stands in for one. */
export type ProjectApplication = JsonObject;

type Given = string | null | undefined;

/** What a folder has to deploy: the entries of its manifest, or without one what its sources suggest. */
export async function _resolve_project_applications(
  project_dir: string,
  app_id?: Given,
  target_bin_path?: Given,
  mode?: Given,
): Promise<ProjectApplication[]> {
  const folder = resolve(expandHome(project_dir));
  const manifest = manifestToBuild(folder);
  const all = manifest ? targetList(manifest).filter(isJsonObject) : await guess(folder, app_id, mode);
  // An empty string counts as not given. Without an id the path and mode go to all entries, and
  // each is copied, so the manifest's own objects stay unchanged.
  return all
    .filter(({ id }) => !app_id || id === app_id)
    .map((entry) => ({
      ...entry,
      ...(target_bin_path ? { target_bin_path } : {}),
      ...(mode ? { mode } : {}),
    }));
}

/**
 * The order decides: a folder with both sources is built as C++.
 */
const ZIG_SOURCES = [
  { lang: 'cpp', compiler: 'c++', standard: 'c++17', source: 'src/main.cpp' },
  { lang: 'c', compiler: 'cc', standard: 'gnu11', source: 'src/main.c' },
];

async function guess(folder: string, app_id: Given, mode: Given): Promise<ProjectApplication[]> {
  const has = (file: string) => isFile(join(folder, file));
  if (has('Cargo.toml')) {
    // The agent is offered only when asked for by its id, so a plain deploy of the workspace
    // leaves it out.
    return cargoProgramNames(await readFile(join(folder, 'Cargo.toml'), 'utf8'))
      .filter((name) => name !== 'ipc-board-agent' || app_id === name)
      .map((name) => rustApplication(name, name === 'am64x-device-service' || mode === 'service'));
  }
  const name = basename(folder);
  // Quoted for the shell command only; the entry's artifact path stays plain. A folder
  // `/work/blink` gives the id `blink` and the artifact `target/blink`.
  const output = shellSingleQuote(`target/${name}`);
  if (has('go.mod')) {
    const build = `CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build -ldflags='-s -w' -o ${output} .`;
    return [oneShot(name, 'go', `mkdir -p target && ${build}`, `target/${name}`)];
  }
  const found = ZIG_SOURCES.find(({ source }) => has(source));
  if (!found) return [];
  const zig = shellSingleQuote((await resolve_zig_binary()) ?? 'zig');
  // Linked statically against musl, so the program needs no C library on the board.
  const options = `-target aarch64-linux-musl -std=${found.standard} -O2 -s -static`;
  const build = `${zig} ${found.compiler} ${options} ${found.source} -o ${output}`;
  return [oneShot(name, found.lang, `mkdir -p target && ${build}`, `target/${name}`)];
}

function cargoProgramNames(text: string): string[] {
  const programs = [...text.matchAll(/\[\[bin\]\]\s*name\s*=\s*"([^"]+)"/g)].map(([, name = '']) => name);
  if (programs.length > 0) return programs;
  // The search stops at the next `[`, so a name in a later table is not taken for the package's.
  return [/\[package\][^[]*?\bname\s*=\s*"([^"]+)"/.exec(text)?.[1] ?? 'am64x-app'];
}

function rustApplication(name: string, isService: boolean): ProjectApplication {
  const build = `cargo build --release --manifest-path Cargo.toml --target ${RUST_TARGET}`;
  const application = {
    ...oneShot(
      name,
      'rust',
      `${build} --bin ${shellSingleQuote(name)}`,
      `target/${RUST_TARGET}/release/${name}`,
    ),
    args: [],
    safe_state_cmd: `${TARGET_BOARD_AGENT_BIN} actuate --safe-state`,
  };
  if (!isService) return application;
  // These keys must follow the spread to replace the one-shot values. The port in `args` and in
  // the health check has to stay the same.
  return {
    ...application,
    mode: 'service',
    args: ['--bind', '0.0.0.0:8771'],
    health_check: { type: 'http', url: 'http://127.0.0.1:8771/api/settings' },
  };
}

function oneShot(name: string, lang: string, build_cmd: string, host_artifact: string): ProjectApplication {
  return {
    id: name,
    name,
    lang,
    build_cmd,
    host_artifact,
    target_bin_path: `${SANDBOX}/${name}`,
    mode: 'oneshot',
    health_check: { type: 'exit_zero' },
  };
}
