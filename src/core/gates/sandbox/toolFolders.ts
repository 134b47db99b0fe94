import { existsSync, readlinkSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { searchFolders } from '../../../node/process/childEnvironment';
import { whichSync } from '../../../node/process/which';
import { isPathInsideOrEqual, safeRealpath } from '../../git/paths';
import { extractGatePrograms } from '../references/gateScripts';
import { PKG_MANAGERS } from '../references/packageScripts';
import { browserFolders } from './browserFolders';
import { PYTHON_ENVIRONMENTS, TOOL_FOLDER_VARIABLES } from './gateEnvironment';
import type { GateStart } from './launch';

const MOST_LINKS = 8;
/** By its name, and where its package puts it: some tools look only there. */
const GOOGLE_CHROME = ['google-chrome', '/opt/google/chrome/google-chrome'];

/** What a sandbox must let a gate read so that its tools run, wherever they are installed. */
export function toolFolders(start: GateStart, morePrograms: string[] = []): string[] {
  const { executable, env, copy } = start;
  // A relative path names a file of the copy, which has no say in what is opened.
  const program = isAbsolute(executable) ? whichSync(executable) : undefined;
  const environments = copy.dependencies.filter(({ path }) => PYTHON_ENVIRONMENTS.includes(basename(path)));
  const programs = [
    program,
    ...programsByName(start),
    env.NVM_BIN && join(env.NVM_BIN, 'node'),
    ...environments.map(({ live }) => interpreterOf(live)),
    ...morePrograms,
  ];
  const prefixes = programs
    .flatMap((file) => (file && existsSync(file) ? [file, safeRealpath(file)] : []))
    .map(resolveExecutablePrefix);
  const browsers = browserFolders().map(({ source }) => source);
  const named = [...TOOL_FOLDER_VARIABLES.map((name) => env[name]), ...browsers]
    .flatMap(searchFolders)
    .filter((folder) => existsSync(folder) && !isTooWide(folder))
    .flatMap((folder) => [resolve(folder), safeRealpath(folder)]);
  return [...new Set([...prefixes, ...named])];
}

/**
 * The gate's own and those of its scripts: `make test` may call a `cargo` that lies in the home folder. Tools that run
 * tasks or start servers call the project's package manager of their own accord, and those that test pages the browser.
 */
function programsByName({ executable, argv, cwd, copy }: GateStart): (string | undefined)[] {
  const root = safeRealpath(copy.snapshotDir);
  const gate = { executable, argv: [...argv], cwdRel: relative(root, safeRealpath(cwd)) };
  // Not on the gate's own PATH: a link in the copy would open what it leads to.
  return [...extractGatePrograms(root, [gate]), ...PKG_MANAGERS, ...GOOGLE_CHROME].map((name) =>
    whichSync(name),
  );
}

/** The Python that a virtual environment was made from. A link to any other program opens nothing. */
function interpreterOf(venv: string): string | undefined {
  let file = join(venv, 'bin/python');
  if (!whichSync(file)) return undefined;
  try {
    for (let links = 0; links < MOST_LINKS && dirname(file) === join(venv, 'bin'); links++) {
      file = resolve(dirname(file), readlinkSync(file));
    }
    return /^(?:python|pypy|graalpy)/i.test(basename(safeRealpath(file))) ? file : undefined;
  } catch {
    return undefined;
  }
}

/** A program's libraries lie beside its folder. Not so in `~/.cargo` or `~/.local`: there, tokens and keyrings do. */
function resolveExecutablePrefix(file: string): string {
  const holder = dirname(file);
  const above = dirname(holder);
  const isInHome = safeRealpath(dirname(above)) === safeRealpath(homedir());
  if (!isInHome && !isTooWide(above)) return above;
  return isTooWide(holder) ? file : holder;
}

/** Whether a folder is, or holds, one of those where everything of the user's lies together. */
export function isTooWide(folder: string): boolean {
  const gathering = [homedir(), join(homedir(), '.local/share'), tmpdir()];
  return gathering.some((place) => isPathInsideOrEqual(place, folder));
}
