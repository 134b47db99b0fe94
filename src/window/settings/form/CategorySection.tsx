/*
 * Draws one category as a section with a header, and picks its body by the category's id: the
 * keymap and the language have panels of their own, the rest is drawn as rows from the schema.
 */
import type { SettingsSection } from '../../../shared/settings/schema/sections';
import type { SettingsServices } from '../controls/controlProps';
import { KeymapSettingsPanel } from '../keymap/KeymapSettingsPanel';
import { LanguageSettings, matchesLanguageSettingsQuery } from '../language/LanguageSettings';
import { renderCategoryIcon } from './categoryIcon';
import { SchemaRows } from './SchemaRows';
import { matchesSearch } from './schemaTree';

interface CategorySectionProps {
  category: SettingsSection;
  query: string;
  services: SettingsServices;
}

/** One category with what the search leaves of it. The keymap always stays, and filters its rows itself. */
export function CategorySection({ category, query, services }: CategorySectionProps) {
  const { id, schema, jsonRootKey, iconName } = category;
  // The category becomes the root group of the schema tree, so the paths of its settings begin
  // with its key in the file.
  const node = { path: [jsonRootKey], schema };
  const body =
    id === 'keybindings' ? (
      <KeymapSettingsPanel searchQuery={query} editing={services.editing} />
    ) : id === 'language' ? (
      matchesLanguageSettingsQuery(query) && <LanguageSettings />
    ) : (
      matchesSearch(node, query) && <SchemaRows node={node} query={query} services={services} />
    );
  // A category that the search rules out has false as its body here. It then loses its heading
  // too, instead of standing there empty.
  if (!body) return null;
  return (
    <section className="settings-section">
      <header>
        <div className="settings-name">
          {renderCategoryIcon(iconName)}
          <h2>{schema.title}</h2>
          <code>{`"${jsonRootKey}": { … }`}</code>
        </div>
        <p className="settings-description">{schema.description}</p>
      </header>
      {body}
    </section>
  );
}
