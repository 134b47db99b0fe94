/*
 * Walks the settings schema as a tree of nodes, each a schema together with its path. Searching
 * and counting first reduce a node to its leaves, the schemas without properties, and then judge
 * each leaf by its texts or by its value against the default.
 */
import { say } from '../../../shared/language';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { JsonValue, Settings } from '../../../shared/settings/records';
import type { SettingsProperty } from '../../../shared/settings/schema/property';

/** A setting, or a group of them, at its place in the file. */
export interface SchemaNode {
  /**
   * Keys from the root of the file down to this node; joined with dots they are the name that the
   * form shows and the search looks through.
   */
  path: string[];
  schema: SettingsProperty;
}

export function childrenOf({ path, schema }: SchemaNode): SchemaNode[] {
  return Object.entries(schema.properties ?? {}).map(([name, child]) => ({
    path: [...path, name],
    schema: child,
  }));
}

/** A group matches through its settings alone. */
export function matchesSearch(node: SchemaNode, query: string): boolean {
  // An empty query matches any leaf, since every text contains the empty one. A text that the
  // schema leaves out counts as no match.
  const wanted = query.toLowerCase();
  return leavesOf(node).some(({ path, schema }) =>
    [path.join('.'), schema.title, schema.description, schema.type, schema.envReference].some((text) =>
      text?.toLowerCase().includes(wanted),
    ),
  );
}

export function countModified(node: SchemaNode, settings: Settings): number {
  return leavesOf(node).filter((leaf) => isModified(leaf, settings)).length;
}

export function isModified(node: SchemaNode, settings: Settings): boolean {
  // Values are compared as JSON text, so two arrays with equal items are equal although they are
  // different objects. A setting without a default is never modified.
  const standard = defaultOf(node);
  return (
    standard !== undefined && JSON.stringify(settingAt(settings, ...node.path)) !== JSON.stringify(standard)
  );
}

/** Credentials have none: they are not in the file. */
export function defaultOf({ path, schema }: SchemaNode): JsonValue | undefined {
  return schema.secretProvider ? undefined : settingAt(DEFAULT_SETTINGS_JSON, ...path);
}

export function formatJsonTypeBadge(schema: SettingsProperty): string {
  // The format is asked first because it says more than the type: a string with the format
  // 'secret' gets the secret badge, not plain 'string'. An empty enum falls through to the type,
  // and an array of strings becomes array<string>.
  if (schema.format === 'codex-oauth') return say('oauth (0o600 · auth.json)');
  if (schema.format === 'secret') return say('string (secret · 0o600)');
  if (schema.format === 'model-id') return say('string (catalog)');
  if (schema.enum?.length) return 'enum';
  return schema.type === 'array' && schema.items ? `array<${schema.items.type}>` : schema.type;
}

function leavesOf(node: SchemaNode): SchemaNode[] {
  // A node without properties is its own single leaf; a group with empty properties has none, so
  // it neither matches a search nor adds to a count.
  return node.schema.properties ? childrenOf(node).flatMap(leavesOf) : [node];
}
