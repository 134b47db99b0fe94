import { join, relative } from 'node:path';
import { isFile } from '../../paths/fileTests';
import type { HostSystem } from '../hostSystem';
import { textIfReadable } from './readText';

const ENTRIES = ['api_server.py', 'app.py', 'main.py', 'server.py', 'run.py'];

/** The file with which a Python program begins. */
export function pythonEntry(folder: string, sources: readonly string[]): string {
  const usual = ENTRIES.find((name) => isFile(join(folder, name)));
  const [first] = sources;
  return usual ?? (first ? relative(folder, first).replaceAll('\\', '/') : 'app.py');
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
