import { stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { sha256_file } from '../../node/digest';
import { RUST_TARGET } from '../../shared/projects/defaults';
import type { ProjectArtifactInfo } from '../../shared/projects/records';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { resolveContainedPath } from '../paths/containment';
import { rememberPerFile } from '../paths/fileMemory';
import { isDir, isFile } from '../paths/fileTests';
import { declaredTargets } from '../projectModel/manifest/readManifest';
import { normalizeTargetCwd } from '../projectModel/manifest/targetCwd';

/** The built program of a project, as its manifest names it or where the stacks put it. */
export async function _inspect_project_artifact(folder: string, lang: string): Promise<ProjectArtifactInfo> {
  const file = declaredArtifact(folder) ?? usualArtifacts(folder, lang).find(isFile);
  const content = file && (await contentOf(file)?.catch(() => undefined));
  return file && content
    ? {
        ready: true,
        binary_name: basename(file),
        size_bytes: content.size,
        sha256_short: content.sha256.slice(0, 14),
      }
    : { ready: false, binary_name: null, size_bytes: 0, sha256_short: null };
}

const contentOf = rememberPerFile(async (file) => {
  const { size } = await stat(file);
  return { size, sha256: await sha256_file(file) };
});

function declaredArtifact(folder: string): string | undefined {
  for (const target of declaredTargets(folder)) {
    if (!isPlainObject(target) || typeof target.host_artifact !== 'string' || !target.host_artifact) continue;
    const base = join(folder, normalizeTargetCwd(target.cwd));
    const names = [target.host_artifact];
    if (process.platform === 'win32' && !target.host_artifact.endsWith('.exe')) {
      names.push(`${target.host_artifact}.exe`);
    }
    for (const name of names) {
      const path = containmentOf(resolve(base, name))?.(base);
      if (path) return path;
    }
  }
  return undefined;
}

/** A file's real path, if it lies inside a base. A link that leads elsewhere makes it another file, which is asked anew. */
const containmentOf = rememberPerFile((file) => {
  const byBase = new Map<string, string | undefined>();
  return (base: string) => {
    if (!byBase.has(base)) byBase.set(base, resolveContainedPath(base, file));
    return byBase.get(base);
  };
});

const RUST_STACKS = ['rust', 'rust-api', 'rust-tauri', 'rust-egui'];
const BOARD_BUILD = `${RUST_TARGET}/release`;

function usualArtifacts(folder: string, lang: string): string[] {
  const place = join(folder, 'target');
  if (!isDir(place)) return [];
  const names = [
    ...(lang ? [`am64x-app-${lang}`] : []),
    ...(RUST_STACKS.includes(lang)
      ? [
          'release/desktop-tauri-app',
          'release/desktop-egui-app',
          'release/desktop-app',
          `${BOARD_BUILD}/am64x-device-service`,
          `${BOARD_BUILD}/am64x-app`,
        ]
      : []),
    'desktop-app',
    'desktop-app.exe',
    'desktop-web-bundle.html',
    'electron-desktop-bundle.json',
    'python-desktop-bundle.html',
    'backend-node-api-bundle.json',
    'backend-python-api-bundle.json',
    'k3-am642-custom-overlay.dtbo',
    'ipc_heartbeat_drv.ko.manifest.json',
    'am64x-app',
    `${BOARD_BUILD}/am64x-device-service`,
    `${BOARD_BUILD}/am64x-app`,
  ];
  return names.map((name) => join(place, name));
}
