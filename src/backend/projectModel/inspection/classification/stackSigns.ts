/*
 * Derives from a surveyed folder which stacks it shows, mostly by file names, reading contents
 * only where names are not enough. The signs depend on one another: Tauri or a `Cargo.toml` rules
 * out Node, Electron needs Node, and Python gives way to the other stacks gathered in `hasOther`.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { readNodePackage } from '../../buildFiles/nodePackage';
import type { Survey } from '../survey';

/** Signs of the stacks that are looked for first. */
export interface StackSigns {
  kernelModule: boolean;
  tauri: boolean;
  node: boolean;
  electron: boolean;
  python: boolean;
}

export function readStackSigns(survey: Survey): StackSigns {
  const { folder, audit, has } = survey;
  const hasCargo = has('Cargo.toml');
  const kernelModule = has('Kbuild') || audit.moduleSource !== undefined;
  // `Cargo.toml` is read only when none of the three paths exists.
  const tauri =
    ['src-tauri/tauri.conf.json', 'tauri.conf.json', 'src-tauri/Cargo.toml'].some(has) ||
    (hasCargo && readFileSync(join(folder, 'Cargo.toml'), 'utf8').includes('tauri'));
  const node = has('package.json') && !tauri && !hasCargo;
  const hasOther =
    node ||
    kernelModule ||
    ['Cargo.toml', 'go.mod', 'CMakeLists.txt'].some(has) ||
    [survey.c, survey.cpp, survey.deviceTrees].some((files) => files.length > 0);
  return {
    kernelModule,
    tauri,
    node,
    electron: node && readNodePackage(folder).uses.electron,
    python: !hasOther && (['pyproject.toml', 'requirements.txt'].some(has) || survey.python.length > 0),
  };
}
