import { sha256_file } from '../../../node/digest';
import type { TargetArtifactFacts } from '../../../shared/answers/host';
import { resolveContainedPath } from '../../paths/containment';
import { rememberPerFile } from '../../paths/fileMemory';
import { isFile, statOf } from '../../paths/fileTests';

const LARGEST_HASHED = 64 * 1024 * 1024;
const NONE: TargetArtifactFacts = { artifact_ready: false, artifact_sha256: null, artifact_size_bytes: null };

const digestOf = rememberPerFile((path) => sha256_file(path).catch(() => undefined));

/** What a build has left in a target's working folder. */
export async function describeArtifact(folder: string, hostArtifact: string): Promise<TargetArtifactFacts> {
  const path = resolveArtifactFilePath(folder, hostArtifact);
  const file = path === undefined ? undefined : statOf(path);
  if (path === undefined || !file?.isFile()) return NONE;
  const digest = file.size > LARGEST_HASHED ? null : await digestOf(path);
  if (digest === undefined) return NONE;
  return { artifact_ready: true, artifact_sha256: digest, artifact_size_bytes: file.size };
}

/** Where the artifact is or will be; nothing when that is outside the folder or behind a link. */
export function resolveArtifactFilePath(folder: string, hostArtifact: string): string | undefined {
  const artifact = resolveContainedPath(folder, hostArtifact);
  if (process.platform !== 'win32' || !artifact || isFile(artifact) || artifact.endsWith('.exe'))
    return artifact;
  const program = resolveContainedPath(folder, `${hostArtifact}.exe`);
  return program && isFile(program) ? program : artifact;
}
