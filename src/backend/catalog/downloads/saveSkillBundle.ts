/*
 * Installs a skill bundle into its own folder below downloads/skills. The name is derived first,
 * because the folder and the messages depend on it. Paths, links, digests and the description are
 * then checked while the contents are held in memory; after that the folder is made, the files are
 * written and the record follows. A broken rule raises a Refusal, which becomes an answer with ok:
 * false, while other errors reach the caller.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Text } from '../../../node/digest';
import { replaceFile, replaceJsonFile } from '../../../node/replaceFile';
import { isSafeCatalogId, isSafeRelativePath } from '../../../shared/documents/safeNames';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { hasSymlinkSegment, resolveContainedPath } from '../../paths/containment';
import { Refusal, refuse } from '../../refusal';
import { isSkillRow, wellFormed } from '../outsideRows';
import type { ResourceBundle, StoredSkill } from '../source/records';
import { SKILL_META_FILE } from './downloadedSkills';

/** Stores a skill that a server sent. Everything is checked before the first file is written. */
export async function saveDownloadedSkillBundleToDisk(bundle: ResourceBundle): Promise<StoredSkill> {
  try {
    const name = nameOf(bundle);
    const skills = join(backendState.DOWNLOADS_DIR, 'skills');
    const folder = join(skills, name);
    const files = checkFiles(name, folder, bundle);
    checkBundleDigest(files, bundle.sha256);
    const meta = metaOf(name, bundle);
    // The record goes through the same test that the reader of downloaded skills applies, so a
    // skill is not stored that the reader would then leave out.
    if (wellFormed([meta], isSkillRow).length === 0)
      refuse(`The server sent a damaged description of skill '${name}'. Nothing was installed.`);

    await mkdir(folder, { recursive: true });
    // The place is looked at again now that the folder exists, before anything is written into it.
    if (!resolveContainedPath(skills, name)) {
      refuse(`Refusing to extract skill '${name}' outside skills directory.`);
    }
    for (const { path, content } of files) {
      const place =
        resolveContainedPath(folder, path) ??
        refuse(`Refusing to write skill file '${path}' outside skill directory.`);
      await replaceFile(place, content);
    }
    // The record comes last because isSkillDownloadedOnDisk takes it as the sign of an installed
    // skill: a first install that breaks off earlier does not count as one. A bundled file of the
    // same name is replaced by it.
    await replaceJsonFile(join(folder, SKILL_META_FILE), meta);
    return { ok: true, saved_to: folder, skill_name: name, file_count: files.length };
  } catch (error) {
    // Failures of the disk, for example, are no refusals and are thrown on.
    if (error instanceof Refusal) return { ok: false, error: error.message };
    throw error;
  }
}

interface SkillFile {
  path: string;
  content: Buffer;
  sha256: string;
}

function nameOf({ skill_name, id }: ResourceBundle): string {
  // The name serves as a folder name, so runs of other characters become one hyphen and the start
  // must be a letter or digit: skill..my tool turns into .my tool, .my-tool and finally my-tool.
  const name = (trimmed(skill_name) || trimmed(id))
    .replace(/^skill\./, '')
    .replace(/[^A-Za-z0-9._-]+/g, '-')
    .replace(/^[^A-Za-z0-9]+/, '');
  return isSafeCatalogId(name) ? name : refuse('Invalid skill_name in server bundle.');
}

function checkFiles(name: string, folder: string, bundle: ResourceBundle): SkillFile[] {
  const entries = Array.isArray(bundle.files) ? bundle.files : [];
  if (entries.length === 0) refuse(`Skill bundle '${name}' contains zero files.`);
  // Links on the way to the skill's folder are looked for here, from the downloads folder down;
  // checkFile covers the part below it.
  if (hasSymlinkSegment(folder, backendState.DOWNLOADS_DIR)) {
    refuse(`Refusing to extract skill '${name}' through a symbolic link or junction.`);
  }
  const files = entries.map((entry) => checkFile(entry, folder));
  // The record's file is not among the entries, so its path needs a check of its own.
  if (hasSymlinkSegment(join(folder, SKILL_META_FILE), folder)) {
    refuse(`Refusing to write ${SKILL_META_FILE} through a symbolic link or junction.`);
  }
  return files;
}

function checkFile(entry: JsonValue, folder: string): SkillFile {
  const file = isJsonObject(entry) ? entry : {};
  const path = trimmed(file.rel_path);
  if (!isSafeRelativePath(path)) refuse(`Unsafe relative path '${path}' in skill bundle.`);
  if (hasSymlinkSegment(join(folder, path), folder)) {
    refuse(`Refusing to write skill file '${path}' through a symbolic link or junction.`);
  }
  // An entry without content gives an empty file. The digest is computed even if none was sent,
  // because the bundle's digest is built from it.
  const content = Buffer.from(trimmed(file.content_b64), 'base64');
  const sha256 = sha256Text(content);
  const expected = trimmed(file.sha256);
  // A digest is compared only if the server sent one, and its capitals do not matter.
  if (expected && expected.toLowerCase() !== sha256) {
    refuse(`SHA-256 mismatch in skill file '${path}': expected ${expected}, got ${sha256}.`);
  }
  return { path, content, sha256 };
}

/** The bundle's digest covers the names and digests of its files, in plain character order. */
function checkBundleDigest(files: readonly SkillFile[], sha256: JsonValue | undefined): void {
  const expected = trimmed(sha256);
  // Sorting makes the digest independent of the order in which the files were sent. Each line is a
  // path, a colon and the computed digest in small letters.
  const lines = files.map((file) => `${file.path}:${file.sha256}`).sort();
  const computed = sha256Text(lines.join('\n'));
  if (expected && expected.toLowerCase() !== computed) {
    refuse(`Skill bundle SHA-256 mismatch: expected ${expected}, got ${computed}.`);
  }
}

function metaOf(name: string, { skill, id, version: bundleVersion, sha256 }: ResourceBundle): JsonObject {
  const version = trimmed(bundleVersion) || '1.0.0';
  // The server's description is spread first, so the fields set here win over its own. Without an
  // id the name supplies one: my-tool becomes skill.my-tool.
  return {
    ...(isJsonObject(skill) && skill),
    id: trimmed(id) || `skill.${name}`,
    skill_name: name,
    installed_version: version,
    latest_version: version,
    version,
    sha256: trimmed(sha256),
    downloaded_at: new Date().toISOString(),
  };
}
