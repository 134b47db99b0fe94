// What verification gates promise, on Linux:
//   node bench/gates.mjs projects  real projects pass their own tests in the sandbox, without network
//   node bench/gates.mjs copy      20,000 files against `cp -r`, a terminal's echo meanwhile, and a file of 3 GB
import { execSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import pty from '@lydell/node-pty';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const sh = (cwd, line) => execSync(line, { cwd, stdio: 'pipe' });

const contents = `export * from './runOrderedGates'; export * from './snapshot/readOnlyCopy';`;
const outfile = join(folder, 'gates.mjs');
const stdin = { contents, resolveDir: join(root, 'src/core/gates') };
await build({ stdin, outfile, bundle: true, format: 'esm', platform: 'node' });
const { materializeReadOnlySnapshot, runOrderedGates } = await import(outfile);
try {
  await { projects, copy }[process.argv[2] ?? 'projects']();
  console.log(`load of the machine: ${loadavg()[0].toFixed(1)}`);
} finally {
  rmSync(folder, { recursive: true, force: true });
}

async function projects() {
  await check('this project', root, 'npx vitest run src/core/gates/references');

  const npm = project('npm', {
    'package.json':
      '{ "scripts": { "test": "node --test" }, "dependencies": { "one": "file:one-1.0.0.tgz" } }',
    'one/package.json': '{ "name": "one", "version": "1.0.0" }',
    'one/index.js': 'module.exports = 1',
    'a.test.js': `require('assert').equal(require('one'), 1)`,
  });
  sh(npm, 'npm pack ./one && npm install --offline');
  await check('npm', npm, 'npm test');

  const workspace = project('workspace', {
    'package.json': '{ "workspaces": ["packages/*"] }',
    'packages/a/package.json': '{ "name": "a", "version": "1.0.0", "scripts": { "test": "node --test" } }',
    'packages/a/a.test.js': `require('assert').match(require('b'), /kest-gate-/)`,
    'packages/b/package.json': '{ "name": "b", "version": "1.0.0" }',
    'packages/b/index.js': 'module.exports = __filename',
  });
  sh(workspace, 'npm install --offline');
  await check('npm workspace', workspace, 'npm test -w a');

  const python = project('python', {
    'test_a.py':
      'import pip, unittest\nclass A(unittest.TestCase):\n  def test(self): assert ".venv" in pip.__file__',
  });
  sh(python, 'python3 -m venv .venv');
  await check('Python', python, '.venv/bin/python -m unittest', '.venv/bin/pip --version');

  const crate = (name) => `[package]\nname = "${name}"\nversion = "1.0.0"\nedition = "2021"\n`;
  const one = project('one', { 'Cargo.toml': crate('one'), 'src/lib.rs': 'pub const ONE: u8 = 1;' });
  const rust = project('rust', {
    'Cargo.toml': `${crate('a')}[dependencies]\none = { git = "file://${one}" }`,
    'src/lib.rs': '#[test] fn one() { assert_eq!(one::ONE, 1) }',
  });
  process.env.CARGO_HOME = join(folder, 'cargo');
  sh(one, 'git add . && git -c user.name=a -c user.email=a@example.com commit -m one');
  sh(rust, 'cargo fetch');
  await check('Rust', rust, 'cargo test');

  const nvm = join(folder, 'home/.nvm/versions/node/v20');
  const npmFolder = join(realpathSync(sh(root, 'command -v npm').toString().trim()), '../..');
  for (const name of ['bin', 'lib']) mkdirSync(join(nvm, name), { recursive: true });
  sh(
    nvm,
    `cp '${process.execPath}' bin && cp -rL '${npmFolder}' lib/npm && ln -s ../lib/npm/bin/npm-cli.js bin/npm`,
  );
  Object.assign(process.env, { HOME: join(folder, 'home'), PATH: `${nvm}/bin:${process.env.PATH}` });
  writeFileSync(join(npm, 'b.test.js'), `require('assert').match(process.execPath, /.nvm/)`);
  await check('Node under ~/.nvm', npm, 'npm test');
}

function project(name, files) {
  const path = join(folder, name);
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(dirname(join(path, file)), { recursive: true });
    writeFileSync(join(path, file), content);
  }
  sh(path, 'git init');
  return path;
}

async function check(name, path, ...commands) {
  const gates = commands.map((command) => {
    const [executable, ...argv] = command.split(' ');
    return { id: command, executable, argv, required: true };
  });
  const materialized = await materializeReadOnlySnapshot(path, gates, 'linux_bwrap');
  const batch = { batchId: name, gates, lockedIsolationMode: 'linux_bwrap', materialized };
  const { records, sandboxBlocked } = await runOrderedGates(batch).finally(materialized.cleanup);
  for (const { gateId, passed, durationMs, outputExcerpt } of records) {
    console.log(`${name}, ${gateId}: ${passed ? `passed in ${durationMs} ms` : `FAILED\n${outputExcerpt}`}`);
  }
  if (sandboxBlocked) console.log(`${name}: BLOCKED, ${sandboxBlocked.reason}`);
}

async function copy() {
  const large = project('large', { 'disk.img': '' });
  sh(large, 'truncate -s 3G disk.img');
  const before = process.memoryUsage.rss();
  await timeCopy('one file of 3 GB', large);
  console.log(
    `  memory: ${Math.round((process.resourceUsage().maxRSS * 1024 - before) / 1e6)} MB more at most`,
  );

  const bytes = randomBytes(13_500);
  const files = Array.from({ length: 20_000 }, (_, number) => [`src/${number % 400}/${number}`, bytes]);
  const many = project('many', Object.fromEntries(files));
  const began = performance.now();
  sh(many, 'cp -r src ../plain');
  console.log(`cp -r: ${Math.round(performance.now() - began)} ms`);
  const stopTyping = keepTyping();
  await timeCopy('20,000 files', many);
  const echoes = stopTyping().sort((a, b) => a - b);
  console.log(
    `  echo: median ${echoes[echoes.length >> 1].toFixed(1)} ms, worst ${echoes.at(-1).toFixed(0)} ms`,
  );
}

async function timeCopy(name, path) {
  const began = performance.now();
  const { cleanup } = await materializeReadOnlySnapshot(path, [], 'linux_bwrap');
  const ready = performance.now();
  await cleanup();
  console.log(
    `${name}: ready in ${Math.round(ready - began)} ms, removed in ${Math.round(performance.now() - ready)} ms`,
  );
}

/** A terminal on the event loop that copies, as in the core. An echo is timed from when its key was due. */
function keepTyping() {
  const terminal = pty.spawn('cat', [], {});
  const echoes = [];
  let due = performance.now();
  let timer;
  terminal.onData(() => {
    echoes.push(performance.now() - due);
    due = performance.now() + 20;
    timer = setTimeout(() => terminal.write('x'), 20);
  });
  terminal.write('x');
  return () => {
    clearTimeout(timer);
    terminal.kill();
    return echoes;
  };
}
