// How long windows wait for their projects: GET /api/projects with 50 projects, alone and while one of them is built.
//   node bench/projects.mjs
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from '../scripts/build.mjs';
import { freePort } from './freePort.mjs';

const PROJECTS = 50;
/**
 * Both series, alone and during a build, must keep 95 % of their answers below this, or the script
 * exits with 1.
 */
const LIMIT_MS = 50;
const root = fileURLToPath(new URL('..', import.meta.url));

// The backend below runs from dist, which this fills.
await build();
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
/**
 * Input is a pipe because closing it is the only signal to stop that the backend gets here, at the
 * very end.
 */
const backend = spawn(
  process.execPath,
  [join(root, 'dist/backend/setup_project.js'), '--serve', '--parent-watchdog', '--port', await freePort()],
  {
    env: { ...process.env, KEST_REPO_ROOT: root, KEST_DATA_DIR: folder },
    stdio: ['pipe', 'pipe', 'inherit'],
  },
);
try {
  // Runs without a pause, so all projects are on the disk before the first request goes out.
  writeProjects();
  // The address in the first output has to end in a slash, since the paths are joined straight to
  // it.
  const [address] = await new Promise((resolve) =>
    backend.stdout.once('data', (line) => resolve(String(line).match(/http\S+/))),
  );
  const get = () => fetch(`${address}api/projects`).then((answer) => answer.json());
  // Timed apart, so that the slower first answer does not count in the spread of the others.
  const first = await timed(get);
  console.log(`first answer, every artifact new: ${first.toFixed(1)} ms`);
  const alone = report('alone', await measure(get, 3000));

  // Not awaited here: the build has to run while the next series is measured.
  const building = fetch(`${address}api/projects/build-deploy`, {
    method: 'POST',
    body: JSON.stringify({ id: 'project-0', deploy: false }),
  }).then((answer) => answer.json());
  // The build command loops until the clock shows four seconds more, which takes over 3 seconds,
  // so it outlasts these 3000 ms.
  const during = report('during a build', await measure(get, 3000));
  const { build_deploy: result, error } = await building;
  // Without a build that worked, the second series would say nothing about waiting during one.
  if (!result?.built) throw new Error(`The build failed: ${error}`);
  process.exitCode = Math.max(alone, during) < LIMIT_MS ? 0 : 1;
} finally {
  backend.stdin.end();
  rmSync(folder, { recursive: true, force: true });
}

function writeProjects() {
  const projects = Array.from({ length: PROJECTS }, (_, number) => {
    const path = join(folder, 'projects', `project-${number}`);
    mkdirSync(join(path, 'src'), { recursive: true });
    mkdirSync(join(path, '.agents'));
    writeFileSync(join(path, 'AGENTS.md'), '# Project\n');
    writeFileSync(join(path, 'src/main.c'), 'int main() { return 0; }\n');
    // Random content gives each project an artifact that differs from all others, 100 MB in total.
    writeFileSync(join(path, 'app'), randomBytes(2_000_000));
    writeFileSync(join(path, '.agents/doc-manifest.json'), JSON.stringify({ documents: [] }));
    // A build that keeps the processor busy for as long as it is measured.
    const build_cmd =
      'end=$(($(date +%s) + 4)); while [ $(date +%s) -lt $end ]; do cc src/main.c -o app; done';
    const target = { id: 'app', lang: 'c', cwd: '.', build_cmd, host_artifact: 'app' };
    writeFileSync(
      join(path, 'ipc-deploy.json'),
      JSON.stringify({ schema_version: '2.0.0', targets: [target] }),
    );
    const host = {
      project_type: 'desktop-app',
      target_profile: 'desktop.host-os.native',
      abi: 'host-native',
    };
    return {
      id: `project-${number}`,
      name: `Project ${number}`,
      path,
      lang: 'c',
      imported_existing: true,
      ...host,
    };
  });
  writeFileSync(join(folder, 'studio-state.json'), JSON.stringify({ projects }));
}

async function timed(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * One request follows the other, never two at once. The time is checked before each start, so the
 * last one may end a little late, and there is at least one.
 */
async function measure(work, duration) {
  const end = performance.now() + duration;
  const times = [];
  while (performance.now() < end) times.push(await timed(work));
  return times.sort((a, b) => a - b);
}

/** Prints the spread and answers the time that 19 of 20 answers keep to. */
function report(name, times) {
  // Rounds down to a time that was really measured: of 20 sorted times 0.95 gives index 18, the
  // 19th, and a share of 1 gives the last.
  const at = (share) => times[Math.floor((times.length - 1) * share)];
  console.log(
    `${name}: ${times.length} answers, median ${at(0.5).toFixed(1)} ms, 95 % ${at(0.95).toFixed(1)} ms, longest ${at(1).toFixed(1)} ms`,
  );
  return at(0.95);
}
