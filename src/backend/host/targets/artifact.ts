import { sha256_file } from '../../../node/digest';
import type { TargetArtifactFacts } from '../../../shared/answers/host';
import { trimmed } from '../../../shared/jsonValues';
import { resolveContainedPath } from '../../paths/containment';
import { rememberPerFile } from '../../paths/fileMemory';
import { isFile, statOf } from '../../paths/fileTests';
import { readNodePackage } from '../../projectModel/buildFiles/nodePackage';
import { inferDefaultRunCmd } from '../../projectModel/manifest/defaultRunCommand';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { starts } from '../commands/startsBuild';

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

/**
 * Whether a build may be good without the target's artifact: the tools of pages and Node services put what they make
 * where they like, so its place was only guessed. What the program is started with has to be there.
 */
export function isGuessedArtifact(target: TargetRecord, folder: string): boolean {
  const artifact = trimmed(target.host_artifact);
  const isGuess =
    target.lang === 'ts-node-api'
      ? ['dist/index.js', readNodePackage(folder).main].includes(artifact)
      : target.lang === 'ts-react-web' && artifact === 'dist/index.html';
  const commands = [trimmed(target.dev_cmd), inferDefaultRunCmd(target, folder), 'npm start'];
  return isGuess && !commands.some((command) => starts(command, artifact, folder));
}

/** Where the artifact is or will be; nothing when that is outside the folder or behind a link. */
export function resolveArtifactFilePath(folder: string, hostArtifact: string): string | undefined {
  const artifact = resolveContainedPath(folder, hostArtifact);
  if (process.platform !== 'win32' || !artifact || isFile(artifact) || artifact.endsWith('.exe'))
    return artifact;
  const program = resolveContainedPath(folder, `${hostArtifact}.exe`);
  return program && isFile(program) ? program : artifact;
}
