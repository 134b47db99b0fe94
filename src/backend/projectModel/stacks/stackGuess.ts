/*
 * Guesses a stack by going from telling marker files to ever weaker hints, and the first hit wins.
 * Marker files and the contents of package.json come first, then a table of file names, then the
 * extensions of source files, and at last the caller's fallback. The order carries meaning, since
 * many projects match several of these tests.
 */
import { extname, join } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { textIfReadable } from '../buildFiles/readText';
import { _iter_project_source_files } from '../discovery/sourceWalk';

/** A guess from a folder's files, for projects that name no stack. Quick on purpose: inspection looks closer. */
export async function _detect_project_lang(folder: string, fallback = 'rust'): Promise<string> {
  const has = (...names: string[]) => names.some((name) => isFile(join(folder, name)));
  if (has('Kbuild')) return 'kernel-module';
  if (hasDtsFiles(folder)) return 'dts-overlay';
  // Must come before the table: a Tauri project has a Cargo.toml too and would pass for plain
  // Rust.
  if (has('src-tauri/tauri.conf.json', 'tauri.conf.json')) return 'rust-tauri';
  if (has('package.json')) {
    if (/\belectron\b/.test(textIfReadable(join(folder, 'package.json')))) return 'ts-react-electron';
    return has('src/server.mjs') ? 'ts-node-api' : 'ts-react-web';
  }
  // Rows are tried from the top, so api_server.py beside a pyproject.toml gives python-api, not
  // python-desktop.
  const byFile = STACK_FILES.find(([, files]) => has(...files));
  if (byFile) return byFile[0];
  // The first file with a known extension decides, not the most frequent one.
  for (const file of await _iter_project_source_files(folder, 60)) {
    const stack = STACK_EXTENSIONS.get(extname(file));
    if (stack) return stack;
  }
  return fallback;
}

/** Whether the folder, or the "dts" folder in it, holds a device tree source. */
export function hasDtsFiles(folder: string): boolean {
  return [folder, join(folder, 'dts')].some((place) =>
    listFolder(place).some(({ name }) => name.endsWith('.dts')),
  );
}

const STACK_FILES: [stack: string, files: string[]][] = [
  ['python-api', ['api_server.py']],
  ['python-desktop', ['pyproject.toml', 'app.py']],
  ['rust', ['Cargo.toml']],
  ['go', ['go.mod', 'main.go']],
  ['cpp', ['src/main.cpp', 'main.cpp']],
  ['c', ['src/main.c', 'main.c']],
];

const STACK_EXTENSIONS = new Map([
  ['.dts', 'dts-overlay'],
  ['.dtsi', 'dts-overlay'],
  ['.dtso', 'dts-overlay'],
  ['.cpp', 'cpp'],
  ['.cc', 'cpp'],
  ['.cxx', 'cpp'],
  ['.c', 'c'],
  ['.go', 'go'],
  ['.rs', 'rust'],
  ['.tsx', 'ts-react-web'],
  ['.ts', 'ts-react-web'],
  ['.py', 'python-desktop'],
]);
