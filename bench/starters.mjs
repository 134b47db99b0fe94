// Creates a project of every stack in a running backend, builds and runs each with one click as it was created, and
// renews its harness, which should change nothing.
//   node bench/starters.mjs [stack …]
// Board programs are built only, and run in qemu-aarch64-static where that is installed.
import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from '../scripts/build.mjs';
import { freePort } from './freePort.mjs';

/**
 * Starts one backend on a free port with a temporary data folder, then asks it to create, renew
 * and build a project for each chosen stack, one after another. A project's files are read before
 * and after the renewal, so both readings have to come before the build, which may write files of
 * its own. A refused creation or a failed build becomes part of the printed text, and the run goes
 * on with the next stack. The data folder is removed at the end even if a step throws.
 */
const HERE = 'desktop.host-os.native';
const BOARD = 'phytec.phyboard-am64x-alpha.linux';
/** Profile, project type, kind of application and stacks; a frontend for pages. */
const KINDS = [
  [HERE, 'desktop-app', 'cli', 'rust go c cpp ts-node-cli'],
  [HERE, 'desktop-app', 'desktop-ui', 'ts-react-web ts-react-electron rust-tauri rust-egui python-desktop'],
  [HERE, 'backend-service', 'service', 'rust-api go-api ts-node-api python-api'],
  [BOARD, 'arm-embedded-app', 'cli', 'rust go c cpp'],
  [BOARD, 'backend-service', 'service', 'rust-api go-api'],
  [BOARD, 'arm-embedded-app', 'web', 'go', 'static'],
  [BOARD, 'arm-embedded-app', 'web', 'go', 'react'],
  [BOARD, 'bsp-driver-dts', 'bsp', 'dts-overlay kernel-module'],
];

const root = fileURLToPath(new URL('..', import.meta.url));
await build();
const folder = mkdtempSync(join(tmpdir(), 'starters-'));
/**
 * Standard output is a pipe because the address is read from it. Standard input stays open for the
 * whole run and is closed only in the finally block.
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
  // The first chunk of output has to hold the address, taken from http up to the next white space.
  // Without it, null cannot be destructured and the run ends through the finally block.
  const [address] = await new Promise((resolve) => {
    backend.stdout.once('data', (line) => resolve(String(line).match(/http\S+/)));
  });
  const post = async (path, body) => {
    // The paths begin without a slash, so this relies on an address that ends with one.
    const answer = await fetch(address + path, { method: 'POST', body: JSON.stringify(body) });
    return answer.json();
  };
  const chosen = process.argv.slice(2);
  for (const [target_profile, project_type, surface, stacks, frontend] of KINDS) {
    for (const lang of stacks.split(' ')) {
      // Whole names are compared: go selects the four rows that list go, but not go-api.
      if (chosen.length > 0 && !chosen.includes(lang)) continue;
      const name = [lang, surface, frontend, target_profile === HERE ? 'here' : 'board']
        .filter(Boolean)
        .join(' ');
      const stack_config = { surface, ...(frontend && { frontend }) };
      const project = { mode: 'new', name, lang, project_type, target_profile, stack_config };
      console.log(`${name}: ${await tryProject(project, post)}`);
    }
  }
} finally {
  backend.stdin.end();
  rmSync(folder, { recursive: true, force: true });
}

async function tryProject(project, post) {
  const { created, error } = await post('api/projects', project);
  if (!created) return `NOT CREATED: ${error}`;
  const before = textsIn(created.path);
  await post('api/projects/sync-skill', { id: created.id });
  const changed = differences(before, textsIn(created.path));
  const renewal = changed.length > 0 ? `\n    CHANGED BY RENEWING: ${changed}` : '';

  const answer = await post('api/projects/build-deploy', { id: created.id });
  const result = answer.build_deploy;
  if (!result?.built) return `NOT BUILT: ${lastLines(answer.error)}${renewal}`;
  // A board project whose build is no ELF file shows the output from the answer instead.
  const isBoardProgram = project.target_profile === BOARD && result.elf_file_info.includes('ELF');
  const output = isBoardProgram ? emulate(created.path) : [result.stdout, result.stderr].join('\n');
  return `built in ${result.build_ms} ms, ok ${result.ok}: ${lastLines(output)}${renewal}`;
}

function emulate(path) {
  const { targets } = JSON.parse(readFileSync(join(path, 'ipc-deploy.json'), 'utf8'));
  const options = { cwd: path, encoding: 'utf8', timeout: 2000 };
  const { error, stdout } = spawnSync('qemu-aarch64-static', [targets[0].host_artifact], options);
  // An error is set when the emulator cannot be started (ENOENT) or is stopped after two seconds
  // (ETIMEDOUT), as a service that keeps running would be.
  return error ? `not run to its end (${error.code})` : stdout;
}

function lastLines(text = '') {
  return text.trim().split('\n').slice(-2).join('\n    ').slice(0, 300);
}

function textsIn(path) {
  const names = readdirSync(path, { recursive: true }).filter((name) => statSync(join(path, name)).isFile());
  // Latin-1 gives each byte its own character, so binary files compare exactly; UTF-8 would turn
  // different invalid bytes into the same replacement character.
  return new Map(names.map((name) => [name, readFileSync(join(path, name), 'latin1')]));
}

/** The files that differ in more than their time stamps. */
function differences(before, after) {
  // A file found on one side only is compared with an empty text, so added and removed files with
  // content are listed too.
  const plain = (text = '') => text.replace(/"updated_at": "[^"]*"/, '');
  const names = new Set([...before.keys(), ...after.keys()]);
  return [...names].filter((name) => plain(before.get(name)) !== plain(after.get(name)));
}
