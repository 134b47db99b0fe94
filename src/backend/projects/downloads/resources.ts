import type { UiText } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';

export type ResourceCategory = 'boards' | 'docs' | 'skills';

/** What a server says of one item, with its content. Whoever uses it checks each member. */
export type ResourceBundle = JsonObject;

/** What a server offers: lists of catalog rows, as unchecked as the bundles. */
export type ResourceCatalog = JsonObject;

export type ServerFetchResult<T extends JsonObject = JsonObject> =
  | { ok: true; status: number; data: T }
  | { ok: false; status: number; error_code?: string; error?: string; data?: JsonObject };

export type StoredSkill =
  { ok: true; saved_to: string; skill_name: string; file_count: number } | { ok: false; error?: string };

export type StoredDocument =
  { ok: true; stored_at: string } | { ok: false; status?: number; error_code?: string; error?: UiText };

/** What the downloads need of the catalogs: a server, or a folder in its place, and the stores on disk. */
export interface Resources {
  /** The server that an address names; empty when it names none. */
  serverOf(address: string): string;
  fetchCatalog(server: string): Promise<ServerFetchResult<ResourceCatalog>>;
  fetchBundle(
    server: string,
    category: ResourceCategory,
    id: string,
  ): Promise<ServerFetchResult<ResourceBundle>>;
  saveCatalog(catalog: ResourceCatalog): Promise<void>;
  /** What the last catalog sync brought. */
  savedCatalog(): ResourceCatalog | undefined;
  saveSkill(bundle: ResourceBundle): Promise<StoredSkill>;
  saveDocument(document: JsonObject): Promise<StoredDocument>;
  /** A document of the catalogs as a file of its own; nothing when they do not know it. */
  renderDocument(id: string): Promise<{ text: string; version: string; sha256: string } | undefined>;
  isSafeCatalogId(id: unknown): boolean;
  isSafeDocumentPath(path: unknown): boolean;
}
