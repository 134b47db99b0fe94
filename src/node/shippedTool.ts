import { statSync } from 'node:fs';
import { join } from 'node:path';

/** A script for Node on every system, so it has no ending on Windows either. */
export const TOOL_NAME = 'kestcli';

const PACKAGING_NAMES: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'win' };

/** The companion tool among the files of an application. */
export function findShippedTool(root: string): string | undefined {
  const { platform, arch } = process;
  const folders = [`${PACKAGING_NAMES[platform] ?? platform}-${arch}`, `${platform}-${arch}`, ''];
  return folders.map((folder) => join(root, 'out', 'cli', folder, TOOL_NAME)).find(isFile);
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
