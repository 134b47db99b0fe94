// Creates a project of every stack in a running backend, builds each as it was created and runs what came out.
//   node bench/starters.mjs [stack …]
// Board programs run in qemu-aarch64-static where that is installed.
import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { esbuildRawTexts } from '../scripts/rawTexts.mjs';

const HERE = 'desktop.host-os.native';
const BOARD = 'phytec.phyboard-am64x-alpha.linux';
const PROJECTS = [
  ...['rust', 'go', 'c', 'cpp', 'ts-node-cli'].map((lang) => [lang, HERE, 'desktop-app', 'cli']),
  ...['ts-react-web', 'ts-react-electron', 'rust-tauri', 'rust-egui', 'python-desktop'].map((lang) => [
    lang,
    HERE,
    'desktop-app',
    'desktop-ui',
  ]),
  ...['rust-api', 'go-api', 'ts-node-api', 'python-api'].map((lang) => [
    lang,
    HERE,
    'backend-service',
    'service',
  ]),
  ...['rust', 'go', 'c', 'cpp'].map((lang) => [lang, BOARD, 'arm-embedded-app', 'cli']),
  ...['rust-api', 'go-api'].map((lang) => [lang, BOARD, 'backend-service', 'service']),
  ...['static', 'react'].map((frontend) => ['go', BOARD, 'arm-embedded-app', 'web', frontend]),
  ...['dts-overlay', 'kernel-module'].map((lang) => [lang, BOARD, 'bsp-driver-dts', 'bsp']),
];

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = mkdtempSync(join(tmpdir(), 'starters-'));
const program = join(folder, 'backend.mjs');
await build({
  entryPoints: [join(root, 'src/backend/cli.ts')],
  outfile: program,
  bundle: true,
  platform: 'node',
  format: 'esm',
  plugins: [esbuildRawTexts],
});
const backend = spawn(process.execPath, [program, '--serve', '--parent-watchdog', '--port', '0'], {
  env: { ...process.env, KEST_REPO_ROOT: root, KEST_DATA_DIR: folder },
  stdio: ['pipe', 'pipe', 'inherit'],
});
try {
  const [address] = await new Promise((resolve) => {
    backend.stdout.once('data', (line) => resolve(String(line).match(/http\S+/)));
  });
  const post = async (path, body) => {
    // While a build is waited for, the backend may give up an open connection.
    const request = { method: 'POST', headers: { connection: 'close' }, body: JSON.stringify(body) };
    const answer = await fetch(address + path, request);
    return answer.json();
  };
  const chosen = process.argv.slice(2);
  for (const [lang, profile, type, surface, frontend] of PROJECTS) {
    if (chosen.length > 0 && !chosen.includes(lang)) continue;
    const name = [lang, surface, frontend, profile === HERE ? 'here' : 'board'].filter(Boolean).join(' ');
    const { created, error } = await post('api/projects', {
      mode: 'new',
      name,
      lang,
      project_type: type,
      target_profile: profile,
      stack_config: { surface, ...(frontend && { frontend }) },
    });
    const outcome = created ? tryProject(created.path, profile) : `not created: ${error}`;
    const before = created && textsIn(created.path);
    if (created) await post('api/projects/sync-skill', { id: created.id });
    const changed = created ? differences(before, textsIn(created.path)) : [];
    console.log(`${name}: ${outcome}${changed.length > 0 ? `\n    changed by renewing: ${changed}` : ''}`);
  }
} finally {
  backend.stdin.end();
  rmSync(folder, { recursive: true, force: true });
}

/** Builds the first target as its manifest says and runs it. */
function tryProject(path, profile) {
  const { targets } = JSON.parse(readFileSync(join(path, 'ipc-deploy.json'), 'utf8'));
  const [{ build_cmd: command, run_cmd: start, host_artifact: artifact }] = targets;
  const built = spawnSync(command, { shell: true, cwd: path, encoding: 'utf8', timeout: 300_000 });
  if (built.status !== 0) return `NOT BUILT\n    ${command}\n    ${lastLines(built.stderr)}`;
  const { size } = statSync(join(path, artifact));
  const isProgram = !/\.\w+$/.test(artifact);
  const run = profile === HERE ? start : isProgram && `qemu-aarch64-static ${artifact}`;
  if (!run) return `built, ${size} bytes; ${lastLines(built.stdout)}`;
  const ran = spawnSync(`timeout 3 ${run}`, { shell: true, cwd: path, encoding: 'utf8' });
  return `built, ${size} bytes; ran with ${ran.status}: ${lastLines(ran.stdout + ran.stderr)}`;
}

function lastLines(text) {
  return text.trim().split('\n').slice(-2).join('\n    ').slice(0, 400);
}

function textsIn(path) {
  const names = readdirSync(path, { recursive: true }).filter(
    (name) => !/^(target|node_modules)\b/.test(name) && statSync(join(path, name)).isFile(),
  );
  return new Map(names.map((name) => [name, readFileSync(join(path, name), 'latin1')]));
}

/** The files that differ in more than their time stamps. */
function differences(before, after) {
  const plain = (text = '') => text.replace(/"updated_at": "[^"]*"/, '');
  const names = new Set([...before.keys(), ...after.keys()]);
  return [...names].filter((name) => plain(before.get(name)) !== plain(after.get(name)));
}
