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
