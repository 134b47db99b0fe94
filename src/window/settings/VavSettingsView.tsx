/*
 * Shows the settings either as a form made from the schema or as raw text, beside a sidebar for
 * search and category choice. One pair of services is made when the view mounts and handed down,
 * so writes from different controls queue in the same editing object and report in the same
 * banner. Search text and mode are local state, while the chosen category lives in an atom that
 * code outside the view can set. A search overrides the category: the visible categories are
 * listed and the query goes on to their sections.
 */
import { useAtom } from 'jotai';
import { FileJson } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { say } from '../../shared/language';
import { VAV_SETTINGS_CATEGORIES } from '../../shared/settings/schema/sections';
import { Button, Message, SearchField } from '../../ui';
import { useFrameActions } from '../frame/actions';
import type { WindowContext } from '../state/context';
import { readSettings } from '../state/settings';
import type { SettingsServices } from './controls/controlProps';
import { SettingsEditing } from './editing';
import { CategoryList } from './form/CategoryList';
import { CategorySection } from './form/CategorySection';
import { ModelSettings } from './models/modelSettings';
import { activeSettingsCategoryAtom, DESKTOP_HIDDEN_SETTINGS_CATEGORIES } from './opening';
import { RawEditor } from './RawEditor';
import { type EditorMode, SettingsBar } from './SettingsBar';
import './settings.css';

/** The settings file, as a form made from its schema or as text. */
export function VavSettingsView({ window }: { window: WindowContext }) {
  // The initializer keeps the same services across renders. Making them anew on a render would
  // start an empty write queue and a banner atom that nothing else writes to.
  const [services] = useState(() => createServices(window));
  const { editing, models } = services;
  const [activeCategory, setActiveCategory] = useAtom(activeSettingsCategoryAtom);
  const [mode, setMode] = useState<EditorMode>('ui');
  const [search, setSearch] = useState('');
  const { onOpenWorkspace } = useFrameActions();
  // The void matters: an effect may return nothing or a cleanup function, so the promise must not
  // be returned.
  useEffect(() => void readSettings(window), [window]);
  // follow() returns the function that stops it, and the effect passes that on as its cleanup.
  useEffect(() => models.follow(), [models]);
  useEscape(onOpenWorkspace);
  const region = useKeyboard();

  const query = search.trim();
  // Hidden categories are dropped before the search is looked at, so a search cannot bring them
  // back.
  const visible = VAV_SETTINGS_CATEGORIES.filter(
    ({ id }) => window.persona !== 'kest-desktop' || !DESKTOP_HIDDEN_SETTINGS_CATEGORIES.has(id),
  );
  // With 'models' active, an empty search lists that one category, and the search "font" lists the
  // visible ones.
  const listed = visible.filter(({ id }) => query || activeCategory === 'all' || id === activeCategory);
  // Text mode opens in the window only when the stored choice is 'internal'. With another value,
  // or none, the file opens outside and the mode stays as it was.
  const changeMode = (next: EditorMode) => {
    if (next === 'ui' || editing.stored(['workbench', 'json_editor']) === 'internal') setMode(next);
    else void editing.openExternalJson();
  };

  return (
    <div ref={region} className="settings" data-tour-target="settings-workbench" tabIndex={-1}>
      <SettingsBar editing={editing} mode={mode} onModeChange={changeMode} />
      <aside className="settings-sidebar" data-tour-target="settings-sidebar">
        <SearchField
          data-tour-target="settings-search"
          aria-label={say('Search settings or key path…')}
          placeholder={say('Search settings or key path…')}
          value={search}
          onChange={(text) => {
            // The form is where results appear, so a search that is more than spaces leaves text
            // mode.
            setSearch(text);
            if (text.trim()) setMode('ui');
          }}
        />
        <CategoryList
          categories={visible}
          current={mode === 'ui' && !query ? activeCategory : undefined}
          onSelect={(id) => {
            // The search must be emptied too, or the query would go on overriding the category
            // just picked.
            setMode('ui');
            setSearch('');
            setActiveCategory(id);
          }}
        />
        <Button
          size="small"
          icon={<FileJson />}
          aria-pressed={mode === 'json'}
          onClick={() => changeMode('json')}
        >
          {say('Edit in settings.json')}
        </Button>
      </aside>
      <div className="settings-content" data-tour-target="settings-content">
        <Banner editing={editing} />
        <RawEditor editing={editing} isShown={mode === 'json'} />
        {mode === 'ui' && (
          <div key={activeCategory} className="settings-sections">
            {listed.map((category) => (
              <CategorySection key={category.id} category={category} query={query} services={services} />
            ))}
          </div>
        )}
      </div>
    </div>
  );
}

/**
 * Both services share one editing object, which puts model changes in the same queue as plain
 * ones.
 */
function createServices(window: WindowContext): SettingsServices {
  const editing = new SettingsEditing(window);
  return { editing, models: new ModelSettings(editing) };
}

/** An Escape that is meant for a field, a menu or a dialog leaves the screen open. */
function useEscape(close: () => void): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      // A match anywhere in the document is enough for the first three selectors; only the last
      // one asks where the focus is.
      const isTaken = document.querySelector(
        'dialog[open], .ui-popover, .settings-raw, :is(input, select, textarea):focus-within',
      );
      if (!isTaken) close();
    };
    // Capturing runs this before handlers deeper in the page, so a popover that closes on the same
    // Escape is still found. Removal needs the same capture flag to match.
    document.addEventListener('keydown', press, { capture: true });
    return () => document.removeEventListener('keydown', press, { capture: true });
  }, [close]);
}

/** Opened by a key, the screen takes the keyboard from what it hides. The search field would keep Escape. */
function useKeyboard(): RefObject<HTMLDivElement | null> {
  const region = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const focused = document.activeElement;
    // A visible element that has the focus keeps it. Otherwise the region takes it, which its
    // tabIndex of -1 allows.
    if (focused === document.body || !focused?.checkVisibility({ visibilityProperty: true })) {
      region.current?.focus();
    }
  }, []);
  return region;
}

/**
 * The atom is read here and not in the view, so a new message does not render the whole form
 * again. Dismissing sets null, which also lifts a refusal that would hold back later messages.
 */
function Banner({ editing }: { editing: SettingsEditing }) {
  const [banner, setBanner] = useAtom(editing.bannerAtom);
  if (!banner) return null;
  return (
    <Message tone={banner.type} className="settings-banner" onDismiss={() => setBanner(null)}>
      {banner.text}
    </Message>
  );
}
