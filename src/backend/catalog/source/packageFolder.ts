/*
 * Answers catalog and resource requests from JSON files in a folder on this computer, in the
 * result shape of the server fetches. Both readers go through readLocalPackageJson, which looks
 * the folder up at each call, keeps the path inside it and gives undefined for a file that is
 * absent, damaged or no JSON object. The readers turn that into a 404 result.
 */
import { readFile } from 'node:fs/promises';
import { isAbsolute, resolve } from 'node:path';
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { readEnvironment } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import type { ResourceBundle, ResourceCatalog, ResourceCategory, ServerFetchResult } from './records';
import { LOCAL_PACKAGE_SOURCE_URL, normalizeServerBaseUrl } from './serverAddress';

/** The folder on this computer that answers in the place of a resource server, if one is set. */
export function localPackageSourceDir(): string | undefined {
  const folder = readEnvironment('KEST_PACKAGE_SOURCE_DIR');
  // A relative path counts as not set, because its meaning would change with the working
  // directory.
  return isAbsolute(folder) && isDir(folder) ? resolve(folder) : undefined;
}

/**
 * Normalizing drops a path, so the reserved address followed by "/x" still matches. Without a
 * folder the answer is false even for the reserved address.
 */
export function isLocalPackageSource(address: string): boolean {
  return (
    normalizeServerBaseUrl(address) === LOCAL_PACKAGE_SOURCE_URL && localPackageSourceDir() !== undefined
  );
}

export async function readLocalPackageCatalog(): Promise<ServerFetchResult<ResourceCatalog>> {
  const catalog = await readLocalPackageJson('catalog.json');
  if (!catalog) return missing('package_source_missing', 'Local package source has no catalog.json.');
  // A member that is no array becomes an empty list, and rows that are no objects are dropped:
  // [{"id": "a"}, 1] keeps one row.
  const rows = (name: string) => {
    const list = catalog[name];
    return Array.isArray(list) ? list.filter(isJsonObject) : [];
  };
  const data = {
    ok: true,
    server_url: LOCAL_PACKAGE_SOURCE_URL,
    source: 'local-packages',
    hardware_profiles: rows('hardware_profiles'),
    documentation_library: rows('documentation_library'),
    skills_and_tools: rows('skills_and_tools'),
  };
  return { ok: true, status: 200, data };
}

export async function readLocalPackageResource(
  category: ResourceCategory,
  id: string,
): Promise<ServerFetchResult<ResourceBundle>> {
  const name = id.trim();
  // The check comes before the path is built, because the ID becomes part of a file name:
  // "../catalog" ends here with 400, not with 404.
  if (!isSafeCatalogId(name)) {
    return { ok: false, status: 400, error_code: 'invalid_id', error: `Invalid resource ID '${name}'.` };
  }
  const data = await readLocalPackageJson(`${category}/${name}.json`);
  return data
    ? { ok: true, status: 200, data }
    : missing('not_found', `Package source has no ${category} resource '${name}'.`);
}

export async function readLocalPackageJson(path: string): Promise<JsonObject | undefined> {
  const folder = localPackageSourceDir();
  const file = folder && resolveContainedPath(folder, path);
  if (!file || !isFile(file)) return undefined;
  try {
    const content: JsonValue = JSON.parse(await readFile(file, 'utf8'));
    return isJsonObject(content) ? content : undefined;
  } catch {
    return undefined;
  }
}

/**
 * The type parameter never lets this one failure fit the result types of both readers.
 */
const missing = (error_code: string, error: string): ServerFetchResult<never> => ({
  ok: false,
  status: 404,
  error_code,
  error,
});
