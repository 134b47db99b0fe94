import { join, posix, relative } from 'node:path';
import { isFile } from '../../paths/fileTests';
import type { HostSystem } from '../hostSystem';
import { textIfReadable } from './readText';

export const ENTRIES = ['api_server.py', 'app.py', 'main.py', 'server.py', 'run.py'];
const PACKAGE_MARK = '__init__.py';
/** With these no program begins. */
const HELPERS = [PACKAGE_MARK, 'setup.py', 'conftest.py'];

/** Beside a program, these are about it. */
const SIDE_FILES = /(^|\/)((docs?|tests?|examples?)\/|test_[^/]*$|[^/]*_test\.py$)/;

/** The file with which a Python program begins. */
export function pythonEntry(folder: string, sources: readonly string[]): string {
  const usual = ENTRIES.find((name) => isFile(join(folder, name)));
  const files = sources.map((file) => relative(folder, file).replaceAll('\\', '/'));
  const named = (names: string[]) => (file: string) => names.includes(posix.basename(file));
  const programs = files.filter((file) => !named(HELPERS)(file));
  const own = programs.filter((file) => !SIDE_FILES.test(file));
  const likely = own.length > 0 ? own : programs;
  return usual ?? likely.find(named(['__main__.py'])) ?? likely[0] ?? files[0] ?? 'app.py';
}

/** How a Python program is started. What belongs to a package finds the rest of it only as a module of its `holder`. */
export function pythonRun(
  folder: string,
  entry: string,
  system: HostSystem,
  holder = packageHolder(folder, entry),
): string {
  if (holder === posix.dirname(entry)) return `python3 ${system.word(entry)}`;
  const path = posix.relative(holder, entry).replace(/(\/__main__)?\.py$/, '');
  const start = `python3 -m ${system.word(path.replaceAll('/', '.'))}`;
  return holder === '.' ? start : `cd ${system.word(holder)} && ${start}`;
}

/** The folder in which the package of a file lies, or the file itself. */
export function packageHolder(folder: string, file: string): string {
  let holder = posix.dirname(file);
  while (holder !== '.' && isFile(join(folder, holder, PACKAGE_MARK))) holder = posix.dirname(holder);
  return holder;
}

/** What a Python project says about itself, and its given sources. */
export function pythonText(folder: string, sources: readonly string[]): string {
  const descriptions = ['pyproject.toml', 'requirements.txt'].map((name) => join(folder, name));
  return [...descriptions, ...sources].map(textIfReadable).join('\n');
}

const SERVERS = ['fastapi', 'uvicorn', 'flask', 'aiohttp', 'BaseHTTPRequestHandler'];

export const isPythonServer = (text: string) => SERVERS.some((name) => text.includes(name));

/** How a Python program is checked and put where a build output is looked for. */
export function pythonBuild(folder: string, entry: string, slug: string, system: HostSystem) {
  if (isFile(join(folder, 'api_server.py'))) {
    return {
      build_cmd: 'python3 api_server.py --verify',
      host_artifact: 'target/backend-python-api-bundle.json',
    };
  }
  const source = system.word(entry);
  const copy = system.copy(source, `target/${slug}.py`);
  return {
    build_cmd: `${system.makeTargetFolder} && python3 -m py_compile ${source} && ${copy}`,
    host_artifact: `target/${slug}.py`,
  };
}
