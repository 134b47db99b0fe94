/*
 * Finds the built program of a project and answers with its name, size and shortened digest. The
 * targets of the manifest are asked first; only when none of them leads to a file are the usual
 * names under the project's target folder tried. Both ways hand back a remembered object for the
 * file, which keeps its containment answers and its digest, so that frequent questions do not read
 * a large binary again.
 */
import { stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { sha256_file } from '../../node/digest';
import { RUST_TARGET } from '../../shared/projects/defaults';
import type { ProjectArtifactInfo } from '../../shared/projects/records';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type { JsonValue } from '../../shared/settings/records';
import { resolveContainedPath } from '../paths/containment';
import { rememberPerFile } from '../paths/fileMemory';
import { isDir } from '../paths/fileTests';
import { declaredTargets } from '../projectModel/manifest/readManifest';
import { normalizeTargetCwd } from '../projectModel/manifest/targetCwd';

/** The built program of a project, as its manifest names it or where the stacks put it. */
export async function _inspect_project_artifact(
  folder: string,
  lang: string,
  targets: readonly JsonValue[] = declaredTargets(folder),
): Promise<ProjectArtifactInfo> {
  const artifact = declaredArtifact(folder, targets) ?? usualArtifact(folder, lang);
  // A file that vanishes or cannot be read between the look and the reading counts as not built:
  // the answer is then `ready: false` instead of an error.
  const content = await artifact?.content().catch(() => undefined);
  return artifact && content
    ? {
        ready: true,
        binary_name: basename(artifact.file),
        size_bytes: content.size,
        sha256_short: content.sha256.slice(0, 14),
      }
    : { ready: false, binary_name: null, size_bytes: 0, sha256_short: null };
}

/** What was found out about a file. Another file in its place, also behind a link, is looked at anew. */
class Artifact {
  /**
   * By folder, because one file can be asked about from several bases. A `false` is kept too, as
   * `??` passes over `undefined` only.
   */
  private readonly inside = new Map<string, boolean>();
  private known: Promise<{ size: number; sha256: string }> | undefined;

  constructor(readonly file: string) {}

  liesIn(folder: string): boolean {
    const known = this.inside.get(folder) ?? resolveContainedPath(folder, this.file) !== undefined;
    this.inside.set(folder, known);
    return known;
  }

  /**
   * Keeps the promise rather than its result, so callers that come while the digest is still being
   * made wait for the same reading.
   */
  content() {
    this.known ??= readContent(this.file);
    return this.known;
  }
}

/** Windows ask all the time: one look tells that a file is there and still the same. */
const artifactAt = rememberPerFile((file) => new Artifact(file));

async function readContent(file: string) {
  const { size } = await stat(file);
  return { size, sha256: await sha256_file(file) };
}

/**
 * The first target whose file exists within its own working folder wins. With `host_artifact`
 * "../x" the path resolves outside that folder, and the search goes on with the next name.
 */
function declaredArtifact(folder: string, targets: readonly JsonValue[]): Artifact | undefined {
  for (const target of targets) {
    if (!isPlainObject(target) || typeof target.host_artifact !== 'string' || !target.host_artifact) continue;
    const base = join(folder, normalizeTargetCwd(target.cwd));
    const names = [target.host_artifact];
    // On Windows "out/app" is tried as written, then as "out/app.exe".
    if (process.platform === 'win32' && !target.host_artifact.endsWith('.exe')) {
      names.push(`${target.host_artifact}.exe`);
    }
    for (const name of names) {
      const artifact = artifactAt(resolve(base, name));
      if (artifact?.liesIn(base)) return artifact;
    }
  }
  return undefined;
}

const RUST_STACKS = ['rust', 'rust-api', 'rust-tauri', 'rust-egui'];
const BOARD_BUILD = `${RUST_TARGET}/release`;

function usualArtifact(folder: string, lang: string): Artifact | undefined {
  const place = join(folder, 'target');
  if (!isDir(place)) return undefined;
  // The order is the precedence. For `rust`, "am64x-app-rust" comes first, then the release
  // builds, and "desktop-app" only after those.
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
  for (const name of names) {
    const artifact = artifactAt(join(place, name));
    if (artifact) return artifact;
  }
  return undefined;
}
