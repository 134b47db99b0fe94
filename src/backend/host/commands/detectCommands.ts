import { basename, dirname, join, resolve } from 'node:path';
import { whichSync } from '../../../node/process/which';
import type { HostCommands } from '../../../shared/answers/host';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { partsWithoutSources } from '../../../shared/projects/typeScriptParts';
import type { JsonValue } from '../../../shared/settings/records';
import { quotePosix } from '../../../shared/shellQuoting';
import { isDir, isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { findPythonEnvironment } from '../../process/pythonEnvironment';
import { textIfReadable } from '../../projectModel/buildFiles/readText';
import { PLAIN_WORD, writableCommand } from '../../projectModel/hostSystem';
import { readDeployManifest } from '../../projectModel/manifest/readManifest';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { _detect_project_lang } from '../../projectModel/stacks/stackGuess';
import type { TargetExecutionScope } from '../executionScope';
import { proposedStart } from './proposedStart';
import { pythonStart } from './pythonStart';
import { pythonTests } from './pythonTests';
import { onlyStartsBuild } from './startsBuild';
import { withPythonOf } from './windowsPython';

const IS_WINDOWS = process.platform === 'win32';
const SCRIPT = /\.[cm]?js$/i;
/** The program is there without it. */
export const ONLY_CHECKS = /^node --check /;

/** Tests that go on watching unless they are told otherwise, and how they are told. */
const WATCHING_TESTS: [tests: RegExp, option: string][] = [
  [/\b(react-scripts|craco|react-app-rewired) test\b|^(?=.*\bjest\b).* --watchAll\b/, '--watchAll=false'],
  [/^(?!.*watch).*\bng test\b|^(?=.*\bjest\b).* --watch\b/, '--watch=false'],
];

/** A target's working folder. */
interface Folder {
  path: string;
  artifact: string;
  /** The Python environment that the project brings. */
  environment: string | undefined;
  has(...files: string[]): boolean;
}

/** What one kind of project proposes, given what has been found before it. */
type Source = (folder: Folder, found: HostCommands) => Partial<HostCommands>;

/** An earlier one wins. */
const SOURCES: Source[] = [nodePackage, cargo, go, python, make, bareArtifact];

/** How a target is run, checked, tested and built: as its manifest says, else as the files in its folder suggest. */
export async function resolve_host_commands(scope: TargetExecutionScope): Promise<HostCommands> {
  const { workDir, rootDir, spec } = scope;
  const target = spec ?? firstApplication(workDir);
  const folder: Folder = {
    path: workDir,
    artifact: trimmed(target.host_artifact),
    environment: findPythonEnvironment({ folder: workDir, project: rootDir }),
    has: (...files) => files.some((name) => isFile(join(workDir, name))),
  };
  const found: HostCommands = {
    run: trimmed(target.dev_cmd) || trimmed(target.run_cmd),
    typecheck: trimmed(target.typecheck_cmd),
    test: trimmed(target.test_cmd),
    build: trimmed(target.build_cmd),
    run_needs_build: false,
    lang: trimmed(target.lang) || (await _detect_project_lang(workDir, 'unknown')),
    install_hint: '',
  };
  for (const source of SOURCES) {
    const proposed = source(folder, found);
    for (const name of ['run', 'typecheck', 'test', 'build', 'install_hint'] as const) {
      found[name] ||= proposed[name] ?? '';
    }
  }
  const pythonThere = (command: string) => withPythonOf(folder.environment, command);
  const ownBuild = trimmed(target.build_cmd);
  found.run = proposedStart(found.run, target, scope) || found.run;
  const args = Array.isArray(target.args) ? target.args.map((value) => quoted(String(value))) : [];
  return {
    ...found,
    typecheck: pythonThere(found.typecheck),
    test: pythonThere(found.test),
    build: pythonThere(found.build),
    run: found.run && [forThisShell(pythonThere(found.run), workDir), ...args].join(' '),
    run_needs_build:
      ownBuild !== '' &&
      !ONLY_CHECKS.test(ownBuild) &&
      (await onlyStartsBuild(found.run, workDir, {
        artifact: folder.artifact,
        lang: found.lang,
        build: ownBuild,
      })),
  };
}

function firstApplication(folder: string): TargetRecord {
  const applications = readDeployManifest(folder)?.applications;
  const first = Array.isArray(applications) ? applications[0] : undefined;
  return isJsonObject(first) ? first : {};
}

function nodePackage({ path, artifact, has }: Folder, { build, lang }: HostCommands): Partial<HostCommands> {
  if (!has('package.json')) return {};
  const { scripts, main, dependencies, devDependencies } = readJsonRecord(join(path, 'package.json')) ?? {};
  const script = (name: string) => (isJsonObject(scripts) ? trimmed(scripts[name]) : '');
  const npmRun = (name: string) => script(name) && `npm run ${name}`;
  // Nobody has named it as what is started: another program in the folder comes first.
  const isOnlyChecked = lang === 'ts-react-web' && ONLY_CHECKS.test(build);
  return {
    install_hint: when(
      (dependencies || devDependencies) && !hasPackages(path, [dependencies, devDependencies]),
      'npm install',
    ),
    run:
      npmRun('dev') ||
      when(script('start'), 'npm start') ||
      when(trimmed(main), `node ${word(trimmed(main))}`) ||
      when(SCRIPT.test(artifact) && !isOnlyChecked, after(build, `node ${word(artifact)}`)) ||
      npmRun('serve'),
    build: npmRun('build'),
    typecheck:
      npmRun('typecheck') ||
      npmRun('check') ||
      when(has('tsconfig.json'), typeScriptCheck(path, [dependencies, devDependencies])) ||
      npmRun('build'),
    test: when(script('test') && !isDefaultNpmPlaceholderTest(script('test')), testsOnce(script('test'))),
  };
}

/** Those of a workspace's member mostly lie in a folder above it. */
function hasPackages(folder: string, lists: (JsonValue | undefined)[]): boolean {
  if (isDir(join(folder, 'node_modules'))) return true;
  const names = lists.filter(isJsonObject).flatMap(Object.keys);
  const isAbove = (name: string, place: string): boolean =>
    isDir(join(place, 'node_modules', name)) || (dirname(place) !== place && isAbove(name, dirname(place)));
  return names.length > 0 && names.every((name) => isAbove(name, dirname(folder)));
}

/** The compiler's notes for its next run would lie in the project. Some options are refused without `composite`. */
const WITHOUT_NOTES =
  '--composite false --incremental false --tsBuildInfoFile null --declarationMap false --emitDeclarationOnly false --declarationDir null --inlineSources false';

function typeScriptCheck(folder: string, packages: (JsonValue | undefined)[]): string {
  const tool = packages.some((list) => isJsonObject(list) && list['vue-tsc']) ? 'vue-tsc' : 'tsc';
  // Until the compiler can be started, npx would fetch and run "tsc", a package that is not the compiler.
  const check = `npx ${when(!isFile(join(folder, 'node_modules/.bin', tool)), '--no-install ')}${tool} --noEmit`;
  const parts = partsWithoutSources(textIfReadable(join(folder, 'tsconfig.json')));
  if (!parts) return check;
  const isReady = parts.length > 0 && parts.every((part) => isWhole(join(folder, part)));
  if (!isReady) return `${check} ${WITHOUT_NOTES}`;
  const readsTemplates = isNewAngular(folder);
  const checkOf = (part: string) =>
    readsTemplates && basename(part) === 'tsconfig.app.json' ? 'npx ngc --noEmit' : check;
  return parts.map((part) => `${checkOf(part)} -p ${word(part)} ${WITHOUT_NOTES}`).join(' && ');
}

/** Its own compiler reads the templates, too. It refuses in an application what the build refuses, but right tests. */
function isNewAngular(folder: string): boolean {
  const compiler = readJsonRecord(join(folder, 'node_modules/@angular/compiler-cli/package.json'));
  return Number.parseInt(trimmed(compiler?.version), 10) >= 20;
}

/** A part that refers to others can only be checked once those are built. */
function isWhole(part: string): boolean {
  const text = textIfReadable(isDir(part) ? join(part, 'tsconfig.json') : part);
  return text !== '' && !/"references"\s*:/.test(text);
}

export function isDefaultNpmPlaceholderTest(script: string): boolean {
  return script.includes('no test specified') && script.includes('exit 1');
}

/** Waiting for changes afterwards, the tests would never end. */
function testsOnce(script: string): string {
  // Of several commands the last would get the option.
  const runner = /[&|;]/.test(script) ? undefined : WATCHING_TESTS.find(([tests]) => tests.test(script));
  return runner ? `npm test -- ${runner[1]}` : 'npm test';
}

function cargo({ has }: Folder): Partial<HostCommands> {
  if (!has('Cargo.toml', 'src-tauri/Cargo.toml')) return {};
  const manifest = when(!has('Cargo.toml'), ' --manifest-path src-tauri/Cargo.toml');
  return {
    run: manifest ? 'cargo tauri dev' : 'cargo run',
    typecheck: `cargo check${manifest}`,
    test: `cargo test${manifest}`,
    build: `cargo build${manifest}`,
  };
}

function go({ has }: Folder): Partial<HostCommands> {
  if (!has('go.mod', 'main.go')) return {};
  return { run: 'go run .', typecheck: 'go vet ./...', test: 'go test ./...', build: 'go build ./...' };
}

function python({ path, environment, has }: Folder, { lang, run }: HostCommands): Partial<HostCommands> {
  const isNamed = lang === 'python-desktop' || lang === 'python-api';
  const entry = ['app.py', 'api_server.py', 'main.py', 'src/main.py', 'manage.py'].find((name) => has(name));
  // A package of which nothing starts only brings tools, such as for styles.
  const isBesideTools = lang === 'ts-react-web' && run === '' && has('requirements.txt', 'manage.py');
  if (!isNamed && !(isBesideTools && entry) && !has('pyproject.toml', 'app.py', 'api_server.py')) return {};
  const interpreter = whichSync('python3') ? 'python3' : 'python';
  const tests = pythonTests(path, environment);
  return {
    run: entry && (writableCommand(pythonStart(path, entry)) || `${interpreter} ${entry}`),
    typecheck: `${interpreter} -m compileall -q${exceptIn(environment, path)} .`,
    test: when(tests, `${interpreter} ${tests}`),
  };
}

/** What is installed there is not the project's, and has files that are no Python yet. */
function exceptIn(environment: string | undefined, folder: string): string {
  if (!environment || dirname(environment) !== folder) return '';
  const slash = IS_WINDOWS ? '[\\\\/]' : '/';
  return ` -x ${quoted(`^.${slash}${basename(environment)}${slash}`)}`;
}

function make({ path, artifact, has }: Folder, found: HostCommands): Partial<HostCommands> {
  if (found.lang !== 'c' && found.lang !== 'cpp' && !has('Makefile')) return {};
  const makefile = textIfReadable(join(path, 'Makefile'));
  const rule = (name: string) => when(new RegExp(`^${name}[ \\t]*:`, 'm').test(makefile), `make ${name}`);
  const build = found.build || when(makefile, 'make');
  return {
    build,
    typecheck: build,
    test: rule('test'),
    run: rule('run') || when(artifact && !ONLY_CHECKS.test(build), after(build, executable(artifact))),
  };
}

function executable(artifact: string): string {
  if (!IS_WINDOWS) return word(/^\.?\//.test(artifact) ? artifact : `./${artifact}`);
  return word(artifact).replaceAll('/', '\\');
}

function bareArtifact({ path, artifact }: Folder): Partial<HostCommands> {
  if (artifact === '') return {};
  const file = resolve(path, artifact);
  const name = PLAIN_WORD.test(file) ? `"${file}"` : quoted(file);
  return { run: SCRIPT.test(file) ? `node ${name}` : name };
}

/** Windows' command interpreter does not take "./" for the working folder. */
function forThisShell(command: string, folder: string): string {
  return IS_WINDOWS ? command.replace(/^\.\/\S*/, (program) => quoted(resolve(folder, program))) : command;
}

const when = (condition: unknown, command: string) => (condition ? command : '');
const after = (build: string, command: string) => (build ? `${build} && ${command}` : command);
const word = (name: string) => (PLAIN_WORD.test(name) ? name : quoted(name));
const quoted = (text: string) => (IS_WINDOWS ? `"${text.replaceAll('"', '""')}"` : quotePosix(text));
