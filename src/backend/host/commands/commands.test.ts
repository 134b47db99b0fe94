/*
 * Pins the shell commands that are chosen for a project. Many cases take one path: a tree of files
 * is laid out, the folder and a target id are resolved to a scope, and the commands found for that
 * scope are compared, so reading the manifest and detecting the project are tested together. Some
 * cases go on to run the chosen command in a real shell, because its text alone does not show that
 * quoting holds or that a check writes nothing. The tests at the end call the helpers for shells,
 * environments and Windows directly.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, readdirSync, symlinkSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { HostCommands } from '../../../shared/answers/host';
import { projectTree, type Tree } from '../../paths/projectTree.fixture';
import { resolveTargetExecution } from '../executionScope';
import { HERE } from '../hostBackend.fixture';
import { shown } from '../projectPrograms';
import { resolve_host_commands } from './detectCommands';
import { buildCleanHostEnv, environmentOf } from './environment';
import { _inspector_shell_argv } from './shell';
import { withPythonThere } from './windowsPython';

const npm = (description: object) => ({ 'package.json': JSON.stringify(description) });
/**
 * This manifest has an applications list and its target has no id. Tests that tell targets apart
 * by id write a targets list instead, so both forms are read.
 */
const declared = (target: object) => ({ 'ipc-deploy.json': JSON.stringify({ applications: [target] }) });
/**
 * The mock takes the place of the model's inspect function and would answer undefined, so no
 * inspected model adds to what the files say. An empty id names no particular target.
 */
const commandsOf = async (folder: string, target = '') =>
  resolve_host_commands(await resolveTargetExecution(folder, target, vi.fn()));

/**
 * Windows keeps a python3.exe in this folder that opens the store where no Python is installed, so
 * finding it does not prove that there is an interpreter.
 */
const STORE = 'C:\\Users\\a\\AppData\\Local\\Microsoft\\WindowsApps\\python3.exe';

// A row names only the fields that matter to it, and an empty string asserts that no such command
// is offered. Several rows mix two kinds of project to fix which one wins: with package.json and
// Cargo.toml together, the dev script gives the run command, while the check and the tests come
// from cargo, since the npm test script only says that there are none.
test.each<[Tree, Partial<HostCommands>]>([
  [{}, { run: '', typecheck: '', test: '', build: '', lang: 'unknown', install_hint: '' }],
  [
    {
      ...npm({ scripts: { dev: 'x', test: 'echo no test specified && exit 1' }, dependencies: {} }),
      'Cargo.toml': '',
    },
    { run: 'npm run dev', typecheck: 'cargo check', test: 'cargo test', install_hint: 'npm install' },
  ],
  [
    {
      ...npm({ main: 'my $app.js', scripts: { build: 'x', test: 'x' } }),
      'tsconfig.json': '',
      // While npm is at work, the command comes last.
      'node_modules/typescript/': '',
    },
    {
      run: "node 'my $app.js'",
      typecheck: 'npx --no-install tsc --noEmit',
      test: 'npm test',
      build: 'npm run build',
    },
  ],
  [
    {
      ...npm({ name: 'electronics-shop', devDependencies: { 'vue-tsc': '3' } }),
      'tsconfig.json':
        '{ "files": [], "references": [{ "path": "./app.json" }, { "path": "tools" }] } // both',
      'app.json': '{}',
      'tools/tsconfig.json': '{}',
    },
    {
      typecheck: expect.stringMatching(
        /^npx --no-install vue-tsc --noEmit -p .\/app.json .* && npx --no-install vue-tsc --noEmit -p tools /,
      ),
      lang: 'ts-react-web',
    },
  ],
  [
    {
      ...npm({}),
      'tsconfig.json': '{ "files": [], "references": [{ "path": "a" }] }',
      'a/tsconfig.json': '{ "references": [{ "path": "../b" }] }',
      'node_modules/.bin/tsc': '',
    },
    { typecheck: expect.stringMatching(/^npx tsc --noEmit --composite false /) },
  ],
  [{ ...npm({}), ...declared({ host_artifact: 'a.mjs', build_cmd: 'b' }) }, { run: 'b && node a.mjs' }],
  [
    { ...npm({ scripts: { serve: 'x' } }), ...declared({ host_artifact: 'a.html' }) },
    { run: 'npm run serve' },
  ],
  [
    { 'src-tauri/Cargo.toml': '' },
    { run: 'cargo tauri dev', test: 'cargo test --manifest-path src-tauri/Cargo.toml' },
  ],
  [{ 'main.go': '' }, { run: 'go run .', typecheck: 'go vet ./...', lang: 'go' }],
  [
    {
      ...npm({ scripts: { build: 'tailwindcss' } }),
      ...declared({ lang: 'ts-react-web', host_artifact: 'dist/index.html' }),
      'manage.py': 'execute_from_command_line(a)',
    },
    { run: 'python3 manage.py runserver', build: 'npm run build' },
  ],
  [{ 'app.py': '' }, { run: 'python3 app.py', typecheck: 'python3 -m compileall -q .', test: '' }],
  [
    { 'app.py': '', 'a_test.py': '' },
    { test: expect.stringMatching(/^python3 -m (pytest|unittest discover)$/) },
  ],
  [
    { Makefile: 'all:\nrun :\ntest:' },
    { run: 'make run', typecheck: 'make', test: 'make test', build: 'make' },
  ],
  [
    { Makefile: 'all:', ...declared({ host_artifact: 'build/app' }) },
    { run: 'make && ./build/app', test: '' },
  ],
  [declared({ lang: 'c', host_artifact: '`a` b' }), { run: "'./`a` b'" }],
  [declared({ dev_cmd: ' dev ', run_cmd: 'run', args: [1] }), { run: "dev '1'" }],
])('the commands of %j', async (files, commands) => {
  // The comparison ignores fields that a row leaves out. Two details are easy to break: the name
  // electronics-shop must not pass for Electron, and 'my $app.js' has to stay in single quotes, or
  // the shell would put a variable's value in place of $app.
  expect(await commandsOf(projectTree(files))).toMatchObject(commands);
});

// Between the two versions only the tool for the application part changes. The part for the specs
// is checked by tsc in both.
test.each([
  ['20.3.1', 'ngc tsc'],
  ['19.2.0', 'tsc tsc'],
])('of Angular %s, the parts are checked by %s', async (version, tools) => {
  // The file node_modules/.bin/tsc matters to the pattern below: with it the command reads "npx
  // tsc", without it "npx --no-install" comes first, as in the table above, and nothing would
  // match.
  const folder = projectTree({
    ...npm({}),
    'tsconfig.json':
      '{ "files": [], "references": [{ "path": "./tsconfig.app.json" }, { "path": "./tsconfig.spec.json" }] }',
    'tsconfig.app.json': '{}',
    'tsconfig.spec.json': '{}',
    'node_modules/.bin/tsc': '',
    'node_modules/@angular/compiler-cli/package.json': JSON.stringify({ version }),
  });
  const { typecheck } = await commandsOf(folder);
  // Picks the tool out of each joined command in order: "npx ngc --noEmit -p a && npx tsc --noEmit
  // -p b" gives "ngc tsc". When nothing matches, the result is undefined and the test fails.
  expect(typecheck.match(/(?<=npx )\w+(?= --noEmit -p)/g)?.join(' ')).toBe(tools);
});

// The manifest names index.js as what is built but gives no command to start it. Node then gets
// the full path, also beside a Makefile without a run target, while a Python program in the folder
// goes first.
test.each<[run: string, files: Tree]>([
  ['node "{folder}/index.js"', {}],
  ['node "{folder}/index.js"', { Makefile: 'all:' }],
  ['python3 app.py', { 'app.py': '' }],
])('%s starts where the script was found, but is not named as what starts', async (run, files) => {
  const target = { lang: 'ts-react-web', build_cmd: 'node --check index.js', host_artifact: 'index.js' };
  const folder = projectTree({ ...npm({}), ...declared(target), 'index.js': '', ...files });
  // The folder's path is known only once the tree has been laid out, so the placeholder is filled
  // in here.
  expect((await commandsOf(folder)).run).toBe(run.replace('{folder}', folder));
});

test('the packages of a workspace count for its members, a mark before a file does not', async () => {
  const member = { 'a/package.json': `\uFEFF${JSON.stringify({ dependencies: { vite: '*', vue: '*' } })}` };
  // JSON.parse refuses a text that begins with a byte order mark. Both the manifest and the
  // member's package.json have one, so the test also fails when only one of the two readers drops
  // it.
  const targets = `\uFEFF${JSON.stringify({ targets: [{ ...HERE, id: 'a', cwd: 'a' }] })}`;
  const hintIn = async (files: Tree) =>
    (await commandsOf(projectTree({ ...member, 'ipc-deploy.json': targets, ...files }))).install_hint;
  // The member in folder a needs vite and vue, and both are looked for in the node_modules above
  // it. One that is missing is enough to keep the hint.
  expect(await hintIn({ 'node_modules/vite/': '' })).toBe('npm install');
  expect(await hintIn({ 'node_modules/vite/': '', 'node_modules/vue/': '' })).toBe('');
});

// Npm hands what follows the two dashes to the end of the script. For "react-scripts test &&
// eslint src" the option would therefore reach eslint and not the tests, so none is added. A
// script that already says --no-watch, or plain jest, which does not watch, also stays as it is.
test.each([
  ['react-scripts test', ' -- --watchAll=false'],
  ['cross-env A=1 jest --watchAll --verbose', ' -- --watchAll=false'],
  ['ng test', ' -- --watch=false'],
  ['ng test --no-watch', ''],
  ['jest', ''],
  ['react-scripts test && eslint src', ''],
])('tests that watch for changes end: %s', async (script, option) => {
  const { test: command } = await commandsOf(projectTree(npm({ scripts: { test: script } })));
  expect(command).toBe(`npm test${option}`);
});

// A build has to come first when the command starts the very thing that the build leaves, such as
// target/app. It need not when the command builds by itself, as cargo run does, when the build
// command is empty, or when the build only checks index.js and so cannot have made dist/index.js.
test.each<[object, boolean]>([
  [{}, true],
  [{ host_artifact: 'my app' }, true],
  [{ host_artifact: 'target/app.js', run_cmd: 'node target/app.js' }, true],
  [{ host_artifact: 'server.js', run_cmd: 'node server.js' }, false],
  [{ run_cmd: 'cargo run' }, false],
  [{ dev_cmd: 'make watch' }, false],
  [{ build_cmd: '' }, false],
  [{ build_cmd: 'node --check index.js', run_cmd: 'node dist/index.js' }, false],
])('a command that only starts what was built needs a build first: %j', async (target, run_needs_build) => {
  // The row is spread last, so that it can replace the defaults and, with an empty build_cmd, take
  // the build away.
  const app = { ...HERE, id: 'app', lang: 'c', build_cmd: 'make', host_artifact: 'target/app', ...target };
  const folder = projectTree({ 'ipc-deploy.json': JSON.stringify({ targets: [app] }) });
  expect(await commandsOf(folder)).toMatchObject({ run_needs_build });
});

// Scripts are followed to the program that starts in the end: "npm start -- 2" leads to "npm run
// live" and on to node with ./dist/main, which needs a build. No build is asked for when the
// script makes one itself, as with a prestart or "npm run build &&", when a development server
// works from the sources, or when dist is only the value of an option. A script that calls itself
// must come to an end too, and counts as false.
test.each<[command: string, scripts: Record<string, string>, needsBuild: boolean]>([
  ['npm run preview', { preview: 'vite preview' }, true],
  ['yarn preview', { preview: 'PORT=3 vite preview' }, true],
  ['pnpm preview --host', { preview: 'astro preview' }, true],
  ['npm start', { start: 'next start' }, true],
  ['npm start', { start: 'vinxi start' }, true],
  ['npm start', { start: 'serve -s build' }, true],
  ['npx http-server@14 dist', {}, true],
  ['npm start', { start: 'node dist/index.js' }, true],
  ['npm start -- 2', { start: 'npm run live', live: 'NODE_ENV=x node -r dotenv/config ./dist/main' }, true],
  ['npm start', { start: 'electron .' }, true],
  ['npm start', { start: 'dotenv -e .env -- node services/api/dist/main.js' }, true],
  ['npm start', { start: 'npm start -w api' }, true],
  ['yarn workspace api watch', { watch: 'node dist' }, false],
  ['./target/app 2', {}, true],
  ['java -jar target/app.jar "a;b" 2>&1', {}, true],
  ['npm start', { start: 'node lib', build: 'babel -D src -d ./lib' }, true],
  ['npm start', { start: 'node app.js', build: 'esbuild src/app.js --outfile=app.js' }, true],
  ['npm start', { start: 'node app.js', build: 'esbuild page.js --outfile=public/page.js' }, false],
  ['npm start', { start: 'vite --host' }, false],
  ['npm start', { start: 'ng serve' }, false],
  ['npm start', { start: 'webpack serve --output-path dist' }, false],
  ['npm start', { start: 'node server.js --files dist' }, false],
  ['npm start', { start: 'nodemon --exec "node dist/index.js"' }, false],
  ['npm start', { start: 'node dist/index.js', prestart: 'tsc' }, false],
  ['npm run preview', { preview: 'npm run build && vite preview' }, false],
  ['npm start', { start: 'tsc; node dist/index.js' }, false],
  ['node api.mjs & vite preview', {}, false],
  ['npm start', { start: 'npm start' }, false],
])('%s with %j starts only what was built before: %s', async (run_cmd, scripts, run_needs_build) => {
  const app = { ...HERE, id: 'app', lang: 'ts-node-api', build_cmd: 'npm run build', run_cmd };
  const targets = [{ ...app, host_artifact: 'index.js' }];
  // The member has scripts of its own under names that the root may use as well. "yarn workspace
  // api watch" must find tsx here: the root's watch script, "node dist", would wrongly ask for a
  // build. "npm start -w api" leads to node dist/index.js here and does ask for one.
  const member = { scripts: { start: 'node dist/index.js', watch: 'tsx watch src/index.ts' } };
  const files = {
    ...npm({ main: 'dist/index.js', scripts: { build: 'tsc', ...scripts } }),
    'api/package.json': JSON.stringify(member),
  };
  const folder = projectTree({ ...files, 'ipc-deploy.json': JSON.stringify({ targets }) });
  expect(await commandsOf(folder)).toMatchObject({ run_needs_build });
});

// Both scripts lie in build and exist on disk. Only Git's index tells them apart, so neither the
// folder's name nor the presence of a file can decide this.
test('a script that Git keeps was not built, wherever it lies', async () => {
  const targets = ['kept', 'made'].map((id) => ({
    ...{ ...HERE, id, lang: 'ts-react-web', build_cmd: 'npm run build', run_cmd: `node build/${id}.js` },
  }));
  const files = { 'build/kept.js': '', 'build/made.js': '' };
  const folder = projectTree({ ...files, 'ipc-deploy.json': JSON.stringify({ targets }) });
  execFileSync('git', ['init', '-q'], { cwd: folder });
  // Adding the file is enough for Git to know it. A commit would need a user name and address,
  // which the computer may not have set.
  execFileSync('git', ['add', 'build/kept.js'], { cwd: folder });
  expect(await commandsOf(folder, 'kept')).toMatchObject({ run_needs_build: false });
  expect(await commandsOf(folder, 'made')).toMatchObject({ run_needs_build: true });
});

// For a service the rule of the test above does not hold: although Git keeps the started file, the
// build is still run first. In the second row the script starts build/index.js while the manifest
// names dist/index.js, which changes nothing.
test.each(['dist/index.js', 'build/index.js'])(
  'a service is built first, also when Git keeps %s',
  async (file) => {
    const target = {
      ...HERE,
      id: 'a',
      lang: 'ts-node-api',
      build_cmd: 'npm run build',
      run_cmd: 'npm run start',
    };
    const manifest = JSON.stringify({ targets: [{ ...target, host_artifact: 'dist/index.js' }] });
    const scripts = { start: `node ${file}`, build: 'esbuild' };
    const folder = projectTree({ ...npm({ scripts }), [file]: '', 'ipc-deploy.json': manifest });
    execFileSync('git', ['init', '-q'], { cwd: folder });
    execFileSync('git', ['add', '.'], { cwd: folder });
    expect(await commandsOf(folder)).toMatchObject({ run_needs_build: true });
  },
);

/**
 * This text and the next end with a line break, so that rows can append statements. Both only
 * define an app and do not serve it, which is why a file with nothing more is expected to start
 * through uvicorn or flask.
 */
const FASTAPI = 'from fastapi import FastAPI\napp = FastAPI()\n';
const FLASK = 'from flask import Flask\napp = Flask(__name__)\n';
/** Each begins at the margin, and ends no function. */
const AT_MARGIN =
  '# as fast as it can\n    text = """\nwhile stocks last\n"""\n    while True:\n        send(text)\n';
/**
 * Code behind this guard runs when the file is started and not when it is imported, so it marks a
 * file that is meant to be started.
 */
const MAIN = 'if __name__ == "__main__":\n    print()\n';

// A file that only defines an app is served by its framework's command, one that starts something
// itself is run plainly, and a mere module gives way to the program beside it. Where the call
// stands matters: app.run inside a function or a comment does not start the server, while in a try
// block at the margin it does. A package such as app/ is named with its dots from the top, but a
// plain src folder is passed as --app-dir.
test.each<[command: string, own: string, files: Tree]>([
  ['python3 -m uvicorn main:app', 'main.py', { 'main.py': FASTAPI }],
  ['python3 main.py', 'main.py', { 'main.py': `${FASTAPI}${MAIN}`, 'app.py': MAIN }],
  [
    'python3 -m uvicorn app.main:app',
    'app/dependencies.py',
    { 'app/__init__.py': '', 'app/dependencies.py': '', 'app/main.py': `from .routers import a\n${FASTAPI}` },
  ],
  [
    'python3 -m uvicorn --app-dir src --factory main:create_app',
    'src/a.py',
    { 'src/a.py': '', 'src/main.py': 'def create_app():\n    return FastAPI()' },
  ],
  ['python3 -m flask --app hello run', 'hello.py', { 'hello.py': FLASK }],
  [
    'python3 -m flask --app flaskr run',
    'flaskr/auth.py',
    { 'flaskr/auth.py': '', 'flaskr/__init__.py': 'def create_app(test_config=None):\n    app = Flask("a")' },
  ],
  [
    'python3 -m flask --app wsgi run',
    'config.py',
    {
      'config.py': '',
      'wsgi.py': 'from shop import create_app\napp = create_app()',
      'requirements.txt': 'Flask',
    },
  ],
  [
    'python3 manage.py runserver',
    'manage.py',
    { 'manage.py': `execute_from_command_line(sys.argv)\n${MAIN}` },
  ],
  ['python3 src/main.py', 'src/game.py', { 'src/game.py': MAIN, 'src/main.py': 'import game\ngame.run()' }],
  ['python3 -m src.main', 'src/game.py', { 'src/game.py': '', 'src/main.py': 'import src.game\nstart()' }],
  ['python3 main.py', 'main.py', { 'main.py': 'print("asks the server")', 'server.py': MAIN }],
  ['python3 main.py', 'app.py', { 'app.py': 'prepare()', 'main.py': 'from app import App\nApp().open()' }],
  ['python3 seed.py', 'seed.py', { 'seed.py': 'print("seeded")', 'other.py': MAIN }],
  ['python3 config.py', 'config.py', { 'config.py': '', 'reset_db.py': `import config\n${MAIN}` }],
  [
    'python3 -m flask --app app run',
    'app.py',
    {
      'app.py': `${FLASK}def order():\n    Thread(target=send).start()\n\n# ${MAIN}#     app.run()`,
      'init_db.py': `import app\n${MAIN}`,
    },
  ],
  ['python3 -m flask --app app run', 'app.py', { 'app.py': `${FLASK}def mail():\n${AT_MARGIN}` }],
  [
    'python3 -m flask --app app run',
    'app.py',
    { 'app.py': `MARK = '"""'  # or ''' in some\n${FLASK}def mail():\n    """Sends it."""\n` },
  ],
  [
    'python3 -m shop',
    'shop/__main__.py',
    { 'shop/__main__.py': 'import shop.till', 'shop/__init__.py': 'prepare()' },
  ],
  [
    'python3 main.py',
    'main.py',
    { 'main.py': 'print()', 'server.py': 'prepare()', 'src/app.py': 'import main' },
  ],
  ['python3 bot.py', 'bot.py', { 'bot.py': MAIN, 'app.py': FLASK }],
  ['python3 -m flask --app site run', 'site.py', { 'site.py': FLASK, 'fill.py': 'import site\nfill()' }],
  ['python3 main.py', 'api.py', { 'api.py': FASTAPI, 'main.py': `from api import app\n${MAIN}` }],
  ['python3 main.py', 'models.py', { 'models.py': '', 'main.py': 'from models import User\nsell()' }],
  [
    'python3 manage.py runserver',
    'fill.py',
    { 'fill.py': MAIN, 'manage.py': 'execute_from_command_line(a)' },
  ],
  ['python3 src/main.py', 'src/board.py', { 'src/board.py': '', 'src/main.py': 'import game\ngame.play()' }],
  [
    'python3 main.py',
    'main.py',
    {
      'main.py': `${FLASK}Thread(target=lambda: app.run(port=1)).start()\nfor value in sensor():\n    log(value)`,
    },
  ],
  ['python3 main.py', 'main.py', { 'main.py': `${FLASK}webview.create_window("a", app)\nwebview.start()` }],
  ['python3 main.py', 'main.py', { 'main.py': `${FLASK}try:\n    app.run(port=1)\nfinally:\n    close()` }],
  ['python3 -m flask --app main run', 'main.py', { 'main.py': `${FLASK}def main():\n    app.run()\n` }],
  [
    'python3 -m flask --app main run',
    'main.py',
    { 'main.py': `${FLASK}Thread(target=poll).start()\nwith app.app_context():\n    run_migrations()` },
  ],
  ['python3 lost.py', 'lost.py', { 'lost.py': 'a = 1' }],
  [
    'cd src && python3 -c "from greet.cli import main; raise SystemExit(main())"',
    'src/greet/api.py',
    {
      'src/greet/api.py': 'a = 1',
      'pyproject.toml': `[project.scripts]\n${'# '.repeat(99)}\ngreet = "greet.cli:main"`,
    },
  ],
])('a Python program starts with %s where %s was found', async (expected, own, files) => {
  // The build checks the file and copies it to target/a.py, so the manifest offers two places to
  // start the same program from: the original and the copy.
  const build_cmd = `mkdir -p target && python3 -m py_compile ${own} && cp ${own} target/a.py`;
  const target = { ...HERE, id: 'a', lang: 'python-api', build_cmd, host_artifact: 'target/a.py' };
  // The manifests differ in run_cmd alone, so a different answer can come only from the command.
  const startOf = async (run_cmd: string) => {
    const manifest = JSON.stringify({ targets: [{ ...target, run_cmd }] });
    return (await commandsOf(projectTree({ ...files, 'ipc-deploy.json': manifest }))).run;
  };
  expect(await startOf(`python3 ${own}`)).toBe(expected);
  // The copy does not find the modules beside the original.
  expect(await startOf('python3 target/a.py')).toBe(expected);
  // Neither the files nor the build command mention written.py, and a command that starts it is
  // kept word for word.
  expect(await startOf('python3 written.py')).toBe('python3 written.py');
});

/**
 * Here pytest is installed, but nothing tells it which Django settings to use.
 */
const DJANGO_TESTS = {
  '.venv/bin/pytest': '',
  'manage.py': '',
  'tests/test_a.py': 'from django.test import TestCase',
};

test.each<[args: string, files: Tree]>([
  ['-m pytest', { '.venv/bin/pytest': '', 'tests/test_a.py': '' }],
  ['-m unittest discover', { 'tests/test_a.py': 'def test_a(): pass' }],
  ['-m unittest discover -s tests', { 'tests/test_a.py': 'import unittest' }],
  ['-m unittest discover', { 'tests/test_a.py': 'import unittest', 'tests/__init__.py': '' }],
  ['manage.py test', DJANGO_TESTS],
  ['-m pytest', { ...DJANGO_TESTS, 'pytest.ini': '[pytest]\nDJANGO_SETTINGS_MODULE = shop.settings' }],
])('the tests of a project with its own Python run by %s in %j', async (args, files) => {
  const { test: command } = await commandsOf(
    projectTree({ 'app.py': '', '.venv/pyvenv.cfg': '', '.venv/bin/python': '', ...files }),
  );
  expect(command).toMatch(new RegExp(`^python3? ${args}$`));
});

test('an environment from another system has no Python for the tests', async () => {
  const tools = projectTree({ pytest: '' });
  // Without the right to execute, the file would not count as a program on PATH.
  chmodSync(join(tools, 'pytest'), 0o755);
  vi.stubEnv('PATH', `${tools}:${process.env.PATH}`);
  // The changed PATH would otherwise reach the tests that follow in this process.
  onTestFinished(() => void vi.unstubAllEnvs());
  const testsWith = async (python: string) => {
    const files = { 'app.py': '', 'test_a.py': '', 'venv/pyvenv.cfg': '', [`venv/${python}`]: '' };
    return (await commandsOf(projectTree(files))).test;
  };
  // Scripts/python.exe is how Windows lays out an environment. It cannot run here, so it is passed
  // over and the pytest on PATH is used. The second environment has a Python that fits but no
  // pytest of its own, and the one on PATH does not count for it.
  expect(await testsWith('Scripts/python.exe')).toMatch(/-m pytest$/);
  expect(await testsWith('bin/python')).toMatch(/-m unittest discover$/);
});

test('only the sources of the project itself are checked', async () => {
  const check = async (source: string) => {
    // The template is no valid Python, so a check that went through the whole folder would fail
    // although app.py is correct.
    const environment = { '.venv/pyvenv.cfg': '', '.venv/lib/template.py': '{{ name }} =' };
    const folder = projectTree({ 'app.py': source, ...environment });
    const { typecheck } = await commandsOf(folder);
    // The command is really run, as only its exit status shows both sides: the environment is left
    // out, and an error in the project's own source is still found.
    return spawnSync('sh', ['-c', typecheck], { cwd: folder }).status;
  };
  expect(await check('a = 1')).toBe(0);
  expect(await check('a =')).toBe(1);
});

test('a part of a TypeScript project may say how its types are written, and the check writes none', async () => {
  // All but types steer what the compiler writes or how parts are built. Some are refused without
  // another option, as inlineSources is without source maps, so turning the output off must not
  // make these settings errors themselves.
  const compilerOptions = {
    ...{ composite: true, declarationMap: true, emitDeclarationOnly: true, inlineSources: true, types: [] },
    ...{ outDir: 'dist', declarationDir: 'types', tsBuildInfoFile: 'notes' },
  };
  const files = {
    ...npm({}),
    'tsconfig.json': '{ "files": [], "references": [{ "path": "./app.json" }] }',
    'app.json': JSON.stringify({ compilerOptions, files: ['a.ts'] }),
    'a.ts': 'export const a: number = "";',
  };
  const folder = projectTree(files);
  // The check needs a real compiler, and the link lends the new folder the one installed where the
  // tests run.
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  const { typecheck } = await commandsOf(folder);
  const { stdout } = spawnSync('sh', ['-c', typecheck], { cwd: folder, encoding: 'utf8' });
  // The planted mistake, a text given to a number, is the only error allowed. A clash between
  // options would show up as a second code.
  expect(stdout.match(/error TS\d+/g)).toEqual(['error TS2322']);
  // Neither dist, types nor notes may have appeared. The link was made by the test, so it is added
  // to the expected names.
  expect(readdirSync(folder).sort()).toEqual([...Object.keys(files), 'node_modules'].sort());
});

const AT_TOP = '.';

test.each<[command: string, file: string, scripts: Record<string, string>, files?: string[], cwd?: string]>([
  ['npm run start', 'app.js', { start: 'node ./bin/www' }, ['app.js']],
  ['npm run start', 'src/app.js', { start: 'node src/main.js' }, ['src/app.js', 'src/main.js']],
  ['npm run start', 'index.js', { start: 'node dist/server.js', build: 'tsc' }],
  ['npm run start', 'dist/index.js', { start: 'nest start', build: 'nest build' }],
  ['npm run start', 'dist/index.js', { start: 'node -r dotenv/config dist', build: 'tsc' }],
  ['npm run start', 'index.js', { start: 'tsx src/index.ts' }, ['index.js']],
  ['npm run start', 'server.js', { start: 'cross-env KEY=k node server.js' }, ['server.js']],
  ['npm run start', 'api.js', { start: 'dotenv -e .env -- node api' }, ['api.js']],
  ['npm run start', 'api.js', { start: 'node gateway.js' }, ['gateway.js']],
  ['node jobs.js', 'jobs.js', { start: 'node server.js' }, ['jobs.js', 'server.js']],
  ['node dist/worker.js', 'dist/worker.js', { start: 'node dist/server.js', build: 'tsc' }],
  ['npm run dev', 'index.js', { dev: 'tsx watch src/index.ts' }],
  ['npm run dev', 'server.js', { dev: 'node --env-file=.env --watch server.js' }, ['server.js']],
  ['node server.js', 'server.js', { dev: 'node --watch server.js' }, ['server.js']],
  ['node server.js', 'server.js', { start: 'nodemon -w src --exec "node server"' }, ['server.js']],
  ['node dist/main.js', 'dist/main.js', { dev: 'tsx src/main.ts', build: 'tsc' }],
  ['node server.js', 'server.js', { start: 'pm2 start server.js' }, ['server.js']],
  ['node server.js', 'server.js', { start: 'nohup node --env-file=.env server.js &' }, ['server.js']],
  ['node server.js', 'server.js', { start: 'npm run up', up: 'docker compose up -d' }, ['server.js']],
  ['node app.js', 'app.js', { start: './up.sh' }, ['app.js']],
  ['node app.js', 'app.js', { start: 'node ./bin/www' }, ['app.js'], AT_TOP],
  ['node dist/index.js', 'dist/index.js', { start: 'node dist/server.js', build: 'tsc' }, [], AT_TOP],
  ['npm run start', 'server.js', { start: 'node --env-file=.env server.js' }, ['server.js'], AT_TOP],
])(
  'a service starts with %s where %s is stored, with %j and %j',
  async (run, file, scripts, files = [], cwd = 'api') => {
    const target = {
      ...HERE,
      id: 'a',
      cwd,
      lang: 'ts-node-api',
      run_cmd: `node ${file}`,
      host_artifact: file,
    };
    // Only the files that a row lists exist. Outputs such as dist/index.js are missing on purpose,
    // as before a first build, so the choice has to come from the scripts. With AT_TOP the joined
    // path is simply package.json.
    const folder = projectTree({
      'ipc-deploy.json': JSON.stringify({ targets: [target] }),
      [join(cwd, 'package.json')]: JSON.stringify({ scripts }),
      ...Object.fromEntries(files.map((name) => [join(cwd, name), ''])),
    });
    expect(await commandsOf(folder)).toMatchObject({ run });
  },
);

test('a further target of a folder starts the file that it names', async () => {
  const files = {
    'app.py': MAIN,
    'worker.py': 'class Worker: pass',
    'jobs.py': 'from app import app\nwith app.app_context():\n    work()',
    'page.py': FLASK,
    'src/server.mjs': 'listen()',
    'src/worker.mjs': 'work()',
  };
  // The order of the keys is the order in which they were written, which lets the expected
  // commands below be matched by position.
  const targets = Object.keys(files).map((file, at) => {
    const id = `target${at}`;
    return file.endsWith('.py')
      ? {
          ...HERE,
          id,
          lang: 'python-api',
          run_cmd: `python3 ${file}`,
          build_cmd: `python3 -m py_compile ${file} && :`,
        }
      : { ...HERE, id, lang: 'ts-node-api', run_cmd: `node ${file}`, host_artifact: file };
  });
  const manifest = { 'ipc-deploy.json': JSON.stringify({ targets }) };
  const folder = projectTree({
    ...npm({ scripts: { start: 'node src/server.mjs' } }),
    ...files,
    ...manifest,
  });
  const commands = await Promise.all(targets.map(({ id }) => commandsOf(folder, id)));
  // No target may be drawn to its neighbour: jobs.py imports from app.py and still starts itself,
  // and worker.mjs is kept although the start script names server.mjs. Only page.py changes its
  // command, because it defines a Flask app without serving it.
  expect(commands.map(({ run }) => run)).toEqual([
    'python3 app.py',
    'python3 worker.py',
    'python3 jobs.py',
    'python3 -m flask --app page run',
    'node src/server.mjs',
    'node src/worker.mjs',
  ]);
});

test('names and arguments reach the program as they are', async () => {
  // A shell that read these would put in the home folder and the output of id, and the apostrophe
  // would end a text in single quotes.
  const args = ["it's $HOME", '`id`'];
  const files = {
    ...declared({ host_artifact: 'a.cjs', args }),
    'a.cjs': 'console.log(process.argv.slice(2) + "")',
  };
  const { run } = await commandsOf(projectTree(files, 'My $(Project) 工具'));
  // No folder is set for the shell, so the command must reach a.cjs from elsewhere, through a name
  // with blanks and $(). The script joins its arguments with a comma just as join does, so equal
  // texts mean that both arrived unchanged.
  expect(execFileSync('sh', ['-c', run], { encoding: 'utf8' }).trim()).toBe(args.join());
});

test("a program that is not on PATH is left to the user's shell", () => {
  const env = { PATH: '.:/bin', SHELL: '/bin/mine' };
  // The leading blank must not hide that the program is sh, and it stays in the command that is
  // handed over.
  expect(_inspector_shell_argv(' sh a', env)).toEqual(['/bin/sh', '-c', ' sh a']);
  // An interactive login shell reads the user's startup files, where tools such as nvm make their
  // programs known.
  expect(_inspector_shell_argv('nvm-only a', env)).toEqual(['/bin/mine', '-ilc', 'nvm-only a']);
});

test("a project's own Python comes before every other, also behind a change of the folder", async () => {
  // The .venv folder is empty and must be passed over for venv, which has a configuration and a
  // Python. Neither lies in api, where the program works, so the search has to go up to the root.
  const tree = { 'api/src/': '', 'venv/pyvenv.cfg': '', 'venv/bin/python3': '', '.venv/': '' };
  const rootDir = projectTree(tree);
  const scope = { rootDir, workDir: join(rootDir, 'api'), targetId: '', spec: null, key: '', runtimeRel: '' };
  const VIRTUAL_ENV = join(rootDir, 'venv');
  const env = await environmentOf(scope, 'python3 a.py', {
    PATH: '/bin',
    PYTHONHOME: '/',
    SHELL: '/bin/mine',
  });
  expect(env).toMatchObject({ VIRTUAL_ENV, PATH: expect.stringContaining(`${VIRTUAL_ENV}/bin:`) });
  // This variable would send the environment's Python to the standard library of another
  // installation.
  expect(env).not.toHaveProperty('PYTHONHOME');
  // The program is looked for behind "cd src &&" and behind A=1. Taking the first word instead
  // would give both commands the same shell.
  const shellOf = (command: string) => _inspector_shell_argv(command, env)[0];
  expect(['cd src && A=1 python3 -m a', 'cd src && nvm-only a'].map(shellOf)).toEqual([
    '/bin/sh',
    '/bin/mine',
  ]);
  // Poetry chooses the environment itself, so the project's own is not forced on it.
  expect(await environmentOf(scope, 'poetry run a')).not.toMatchObject({ VIRTUAL_ENV });
});

// The store's entry does not count as a Python, so the second row falls through to py. When
// nothing better is there, the command stays as it was.
test.each([
  [{ python: 'C:\\Python\\python.exe' }, 'python a.py && python -m b && echo python3'],
  [{ python3: STORE, python: STORE, py: 'C:\\Windows\\py.exe' }, 'py a.py && py -m b && echo python3'],
  [{ python3: STORE }, 'python3 a.py && python3 -m b && echo python3'],
])('on Windows the Python that is there starts: %j', (installed: Record<string, string>, expected) => {
  const command = 'python3 a.py && python3 -m b && echo python3';
  // Only the word that starts a program is replaced: the python3 after echo is an argument and
  // must survive.
  expect(withPythonThere(command, 'win32', (name) => installed[name])).toBe(expected);
});

test('on Windows a deployed program gets a window, and its arguments as they are', () => {
  // With /s, cmd.exe takes away the outermost quotes and leaves the inner ones. These keep the
  // path with its blank in one piece and stop the & from beginning a second command.
  expect(shown(['C:\\my app\\a.exe', 'x&y'], {}, 'win32')).toEqual([
    ...['cmd.exe', '/d', '/s', '/c'],
    '""C:\\my app\\a.exe" "x&y""',
  ]);
});

test("a request cannot hand Pelm's own variables to a program", async () => {
  const env = await buildCleanHostEnv({ KEST_DATA_DIR: 'a', VARNET_DATA_DIR: 'b', RUST_BACKTRACE: 'full' });
  // A variable whose name merely looks alike, such as VARNET_DATA_DIR, passes through, and so does
  // the value given for RUST_BACKTRACE.
  expect([env.KEST_DATA_DIR, env.VARNET_DATA_DIR, env.RUST_BACKTRACE]).toEqual([undefined, 'b', 'full']);
});
