/*
 * Works out a start command for a target that runs on this computer. A command already given wins;
 * otherwise the target's stack selects a list of ways to start, which are tried in order until one
 * yields a command. Each way is a small function that looks at the build artifact or at files in
 * the working folder. An empty string means that no command is known.
 */
import { join } from 'node:path';
import { isJsonObject } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { hostSystem, writableCommand } from '../hostSystem';
import { _is_desktop_target } from '../rules/projectTypes';
import { LOCAL_DESKTOP } from './installPaths';
import { type TargetRecord, textOf } from './targetRecord';

/** How a target of this computer is started when nobody has said it. `folder` is its working folder on disk. */
export function inferDefaultRunCmd(target: TargetRecord, folder?: string): string {
  const { run_cmd: given, target_bin_path: installPath } = target;
  // Comes before the check for this computer, so a board target keeps its given command too. A
  // blank one counts as not given.
  if (typeof given === 'string' && given.trim() !== '') return given.trim();
  const stack = textOf(target.lang).toLowerCase();
  // Either sign is enough: the local install path, or a profile, ABI, language and type that mark
  // a desktop target.
  const runsHere =
    installPath === LOCAL_DESKTOP ||
    _is_desktop_target(
      textOf(target.target_profile),
      '',
      textOf(target.abi),
      textOf(target.lang),
      textOf(target.project_type),
    );
  if (!runsHere) return '';

  // The own-property check keeps a stack named like an inherited member, such as constructor, from
  // finding something that is no list. Unlisted stacks are started as native programs.
  const ways = (Object.hasOwn(WAYS_TO_START, stack) && WAYS_TO_START[stack]) || [nativeProgram];
  const artifact = textOf(target.host_artifact).trim();
  const program: Program = {
    artifact,
    // Without a folder no file is ever found, so only ways that rest on the artifact or on no
    // condition can succeed.
    has: (name) => folder !== undefined && isFile(join(folder, name)),
    folder,
  };
  // The first hit ends the search, which makes the order within each list its priority.
  for (const way of ways) {
    const command = way(program);
    if (command) return writableCommand(command);
  }
  return '';
}

interface Program {
  artifact: string;
  folder?: string;
  has(file: string): boolean;
}

/** A command, when the program can be started this way. */
type WayToStart = (program: Program) => string | undefined;

const file =
  (name: string, command: string): WayToStart =>
  ({ has }) =>
    has(name) ? command : undefined;

/**
 * The check for package.json comes first, so the script names are read only when a folder is known
 * and the file exists.
 */
const script =
  (name: string): WayToStart =>
  ({ has, folder = '' }) =>
    has('package.json') && scriptNames(folder).includes(name) ? `npm run ${name}` : undefined;

/**
 * The ending decides: dist/main.js is started with node, but dist/main gives nothing and the
 * search goes on.
 */
const artifactWith =
  (interpreter: string, ending: RegExp): WayToStart =>
  ({ artifact }) =>
    ending.test(artifact) ? `${interpreter} ${hostSystem.word(artifact)}` : undefined;

const nativeProgram: WayToStart = ({ artifact }) => {
  // Libraries, pages, data, overlays and kernel modules are build results that cannot be started
  // as programs.
  if (artifact === '' || /\.(rlib|html|json|dtbo|ko)$/.test(artifact)) return undefined;
  // A shell looks up a bare name in PATH, hence the prefix: app becomes ./app, while ./app stays
  // unchanged.
  return hostSystem.word(/^\.[/\\]/.test(artifact) ? artifact : `./${artifact}`);
};

/**
 * Built while the module loads, so the helper functions it calls must stay defined above it.
 */
const NODE_PROGRAM = [
  file('src/server.mjs', 'node src/server.mjs'),
  script('start'),
  artifactWith('node', /\.[cm]?js$/i),
];
const PYTHON_PROGRAM = [
  file('api_server.py', 'python3 api_server.py'),
  file('app.py', 'python3 app.py'),
  artifactWith('python3', /\.py$/),
];

/** For each stack whose programs are no executables of their own: the ways to start them, the best first. */
const WAYS_TO_START: Readonly<Record<string, WayToStart[]>> = {
  'ts-react-electron': [
    ({ has }) =>
      has('electron-main.mjs') && !has('package.json') ? 'npx electron electron-main.mjs' : undefined,
    script('dev'),
    script('start'),
    script('preview'),
    () => 'npx electron .',
  ],
  'ts-react-web': [file('server.mjs', 'node server.mjs'), script('preview'), script('start'), script('dev')],
  'ts-node-api': NODE_PROGRAM,
  'ts-node-cli': NODE_PROGRAM,
  'python-api': PYTHON_PROGRAM,
  'python-desktop': PYTHON_PROGRAM,
};

/**
 * A missing or unreadable record, or one without a scripts object, gives an empty list, and the
 * script ways then simply fail to match.
 */
function scriptNames(folder: string): string[] {
  const scripts = readJsonRecord(join(folder, 'package.json'))?.scripts;
  return isJsonObject(scripts) ? Object.keys(scripts) : [];
}
