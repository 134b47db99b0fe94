import { join } from 'node:path';
import type { JsonObject } from '../../shared/settings/records';
import { backendState, setRepoRoot } from '../context';
import { addFiles, projectTree, type Tree } from '../paths/projectTree.fixture';

/** A resources root of its own, with these files in it and an empty data folder. */
export function catalogWorld(files: Tree = {}): void {
  setRepoRoot(projectTree(files));
}

export function addToData(files: Record<string, string | JsonObject>): void {
  const texts = Object.entries(files).map(([path, content]) => [
    path,
    typeof content === 'string' ? content : JSON.stringify(content),
  ]);
  addFiles(backendState.DATA_DIR, Object.fromEntries(texts));
}

/** The source of a document with the facts that it states. */
export function documentSource(facts: JsonObject, text: string): string {
  const lines = Object.entries(facts).map(([name, value]) => `${name}: ${JSON.stringify(value)}`);
  return ['---', ...lines, '---', '', text].join('\n');
}

export const inData = (path: string) => join(backendState.DATA_DIR, path);
