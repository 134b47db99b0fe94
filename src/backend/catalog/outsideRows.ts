/*
 * Reduces rows of unknown origin to those whose known members have the expected forms.
 * `wellFormed` drops what is no record, takes out members that say nothing, and then applies one
 * of the row checks, which look up each member's form in a table. Members that no table names pass
 * unchecked, so whoever reads them has to test them.
 */
import { isJsonObject } from '../../shared/jsonValues';
import { isPlainObject } from '../../shared/settings/plainObjects';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import type { DocCatalogEntry, HardwareProfileEntry, SkillToolEntry } from './records';

/**
 * Servers, package folders and downloads may hold anything. A row that has a known member in another form than the
 * catalogs expect is left out, so that everything that reads the catalogs can rely on their types. A member that is
 * null says nothing, nor does a name or description that is no text: the row is then shown by its id.
 */
export function wellFormed<T>(
  rows: readonly JsonValue[],
  isForm: (row: JsonObject) => row is JsonObject & T,
) {
  // Empty members go before the check; otherwise a `board_id` of null would fail as text and cost
  // the whole row.
  return rows.filter(isJsonObject).map(withoutEmptyMembers).filter(isForm);
}

export function isProfileRow(row: JsonObject): row is JsonObject & HardwareProfileEntry {
  return hasForms(row, PROFILE_MEMBERS) && typeof row.id === 'string' && isCapabilities(row);
}

/**
 * The layer may be any text here, and the merge maps it to a known one.
 */
export type OutsideDocument = Omit<Partial<DocCatalogEntry>, 'layer'> & { layer?: string };

/**
 * No id is required at this point: the merge takes `doc_id` or `id` and checks it there.
 */
export function isDocumentRow(row: JsonObject): row is JsonObject & OutsideDocument {
  return hasForms(row, DOCUMENT_MEMBERS);
}

export type OutsideSkill = SkillToolEntry & { installed_version?: string };

export function isSkillRow(row: JsonObject): row is JsonObject & OutsideSkill {
  return hasForms(row, SKILL_MEMBERS) && typeof row.id === 'string' && row.id !== '';
}

/**
 * For example, `{ name: 7, board_id: null, version: '' }` becomes `{ version: '' }`: an empty text
 * is kept.
 */
function withoutEmptyMembers(row: JsonObject): JsonObject {
  const says = ([name, value]: [string, JsonValue]) =>
    value !== null && (typeof value === 'string' || !FOR_PEOPLE.has(name));
  return Object.fromEntries(Object.entries(row).filter(says));
}

const FOR_PEOPLE = new Set(['name', 'title', 'summary', 'description']);

type Form = keyof typeof FORMS;
/**
 * A misspelled member is a type error, but one left out of a table goes unnoticed and unchecked.
 */
type Members<T> = { [K in keyof T]?: Form };

const FORMS = {
  text: (value: unknown) => typeof value === 'string',
  flag: (value: unknown) => typeof value === 'boolean',
  texts: (value: unknown) => Array.isArray(value) && value.every((item) => typeof item === 'string'),
  record: isPlainObject,
};

const PROFILE_MEMBERS: Members<HardwareProfileEntry> = {
  package_id: 'text',
  soc: 'text',
  display: 'text',
  version: 'text',
  board_family: 'text',
  headless: 'flag',
  is_desktop: 'flag',
  peripherals: 'texts',
  disabled_in_dtb: 'texts',
  docs_included: 'texts',
  stack_capabilities: 'record',
};

const DOCUMENT_MEMBERS: Members<DocCatalogEntry> = {
  doc_id: 'text',
  id: 'text',
  tier: 'text',
  layer: 'text',
  project_types: 'texts',
  board_id: 'text',
  stacks: 'texts',
  module: 'text',
  platform: 'text',
  frontend: 'text',
  version: 'text',
  updated_at: 'text',
  rel_path: 'text',
  markdown: 'text',
};

const SKILL_MEMBERS: Members<SkillToolEntry> = {
  skill_name: 'text',
  board_id: 'text',
  version: 'text',
  latest_version: 'text',
  installed_version: 'text',
};

/**
 * A missing member passes, so a required one such as `id` needs its own test in the row check.
 */
function hasForms(row: JsonObject, members: Record<string, Form>): boolean {
  return Object.entries(members).every(([name, form]) => row[name] === undefined || FORMS[form](row[name]));
}

/**
 * Built while the module loads, so it has to stand below `FORMS`; the functions it calls are
 * hoisted.
 */
const CAPABILITIES = {
  native: FORMS.texts,
  hmi: FORMS.texts,
  available: recordOf(isNumber),
  runtimes: recordOf(FORMS.flag),
  service_requirements: recordOf(recordOf(isNumber)),
};

/**
 * Expects `hasForms` to have run first: a value that is no record passes here, and only that
 * earlier check turns it away.
 */
function isCapabilities({ stack_capabilities: capabilities }: JsonObject): boolean {
  if (!isPlainObject(capabilities)) return true;
  return Object.entries(CAPABILITIES).every(
    ([name, isForm]) => capabilities[name] === undefined || isForm(capabilities[name]),
  );
}

/**
 * Nests: for `service_requirements`, `{ a: { b: 512 } }` passes and `{ a: 512 }` does not. An
 * empty record passes.
 */
function recordOf(isForm: (value: unknown) => boolean) {
  return (value: unknown) => isPlainObject(value) && Object.values(value).every(isForm);
}

function isNumber(value: unknown): boolean {
  return typeof value === 'number';
}
