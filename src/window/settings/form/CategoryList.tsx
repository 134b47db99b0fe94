/*
 * Draws the side navigation of the settings form: a button per category, then a last one for the
 * whole schema under the id 'all'. A click only hands the id to onSelect; which button is marked
 * follows from current, so the choice itself is kept by the parent. The badges read the settings
 * and the provider status from atoms, and so follow a change without the parent passing anything
 * on.
 */
import { useAtomValue } from 'jotai';
import { List } from 'lucide-react';
import type { ReactNode } from 'react';
import { say } from '../../../shared/language';
import type { SettingsSection } from '../../../shared/settings/schema/sections';
import { Count, tooltip } from '../../../ui';
import { providerStatusAtom, sectionOf, settingsAtom } from '../../state/settings';
import { renderCategoryIcon } from './categoryIcon';
import { countModified } from './schemaTree';

interface CategoryListProps {
  categories: readonly SettingsSection[];
  /** None while the search or the file's text is shown. */
  current: string | undefined;
  onSelect: (id: string) => void;
}

export function CategoryList({ categories, current, onSelect }: CategoryListProps) {
  const entry = (id: string, icon: ReactNode, title: string, subtitle: ReactNode, badge?: ReactNode) => (
    <button key={id} type="button" aria-current={id === current} onClick={() => onSelect(id)}>
      {icon}
      <span className="settings-category-name">
        {title}
        <small>{subtitle}</small>
      </span>
      {badge}
    </button>
  );
  return (
    <nav className="settings-categories">
      <h3>{say('CATEGORIES')}</h3>
      {categories.map((category) =>
        entry(
          category.id,
          renderCategoryIcon(category.iconName),
          category.title,
          <code>{category.jsonRootKey}.*</code>,
          <CategoryCount category={category} />,
        ),
      )}
      {entry('all', <List size={14} />, say('All Settings'), say('Full schema overview'))}
    </nav>
  );
}

function CategoryCount({ category: { id, jsonRootKey, schema } }: { category: SettingsSection }) {
  const settings = useAtomValue(settingsAtom);
  const credentials = useAtomValue(providerStatusAtom)?.credentials ?? [];
  // An entry under the keybindings root is an override in itself, so the entries are counted
  // without a look at the defaults. Other sections compare each setting with its default.
  const modified =
    id === 'keybindings'
      ? Object.keys(sectionOf(settings, jsonRootKey)).length
      : countModified({ path: [jsonRootKey], schema }, settings);
  // Credentials are counted by presence: three known with two present show 2. Before the provider
  // status is there the list is empty, which gives 0 and no badge. The variable's name has to
  // match the placeholder in both texts below.
  const p0 = id === 'credentials' ? credentials.filter(({ present }) => present).length : modified;
  if (p0 === 0) return null;
  const meaning =
    id === 'credentials'
      ? say('{p0} API keys configured', { p0 })
      : say('{p0} modified from default', { p0 });
  return <Count {...tooltip(meaning)}>{p0}</Count>;
}
