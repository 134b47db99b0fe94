/*
 * Shows the documents of the chosen place with a banner and a filter above them. It holds no
 * state: the documents come ready from useDocuments, and each change of filter or selection goes
 * up to the dialog, which passes new props down. Until there is an answer it shows a working sign,
 * and a failed answer replaces the whole section by its error.
 */
import { useAtomValue } from 'jotai';
import type { LibraryDocument } from '../../shared/answers/library';
import { t } from '../../shared/language';
import { Choice, Message, SearchField, Working } from '../../ui';
import { useHub } from '../page/hubPage';
import { stackLabel } from '../page/stacks';
import { activeProjectAtom } from '../page/state';
import { DocumentRow, sourceName } from './DocumentRow';
import { bannerText, CATEGORY_PLACES, isCategory, type Place, placeName } from './places';
import type { DocumentFilter, Documents } from './useDocuments';

interface LibraryListProps {
  place: Place;
  library: Documents;
  filter: DocumentFilter;
  onFilter: (filter: DocumentFilter) => void;
  /**
   * Compared by doc_id and not as an object, so the row stays marked when a reload brings new
   * objects for the same documents.
   */
  selected: LibraryDocument | undefined;
  onSelect: (document: LibraryDocument) => void;
  /**
   * Only asks for the deletion; the parent opens the confirming dialog.
   */
  onDelete: (document: LibraryDocument) => void;
}

/** The documents of one section of the library. */
export function LibraryList(props: LibraryListProps) {
  const { place, library, filter, onFilter, selected, onSelect, onDelete } = props;
  const { answer, documents } = library;
  // The comparison with false matters, because answer is undefined while loading and that case
  // belongs to the normal view below. The filter is left out together with the list.
  if (answer?.ok === false) {
    return (
      <section id="docPanelLocal" className="library-list" aria-label={t('ui.doclib.tab.local')}>
        <Message tone="err">{answer.error}</Message>
      </section>
    );
  }
  return (
    <section id="docPanelLocal" className="library-list" aria-label={t('ui.doclib.tab.local')}>
      {answer && <Banner place={place} count={documents.length} />}
      <Filter place={place} filter={filter} onChange={onFilter} />
      {!answer && <Working>{t('ui.doclib.loading')}</Working>}
      {answer && documents.length === 0 && <p className="hub-note">{t('ui.doclib.empty')}</p>}
      <ul>
        {documents.map((document) => (
          <DocumentRow
            key={document.doc_id}
            document={document}
            isSelected={document.doc_id === selected?.doc_id}
            onSelect={() => onSelect(document)}
            onDelete={() => onDelete(document)}
          />
        ))}
      </ul>
    </section>
  );
}

interface FilterProps {
  place: Place;
  filter: DocumentFilter;
  onChange: (filter: DocumentFilter) => void;
}

/**
 * Each control replaces one field and spreads the others, so typing a search keeps the chosen
 * source. The choice of a catalogue is missing where the place is itself a category, since the
 * place has already settled that. The empty value of an option stands for no restriction.
 */
function Filter({ place, filter, onChange }: FilterProps) {
  return (
    <div className="library-filter">
      <SearchField
        id="inpDocLibSearch"
        aria-label={t('ui.doclib.searchPlaceholder')}
        placeholder={t('ui.doclib.searchPlaceholder')}
        value={filter.search}
        onChange={(search) => onChange({ ...filter, search })}
      />
      {!isCategory(place) && (
        <Choice
          aria-label={t('ui.doclib.filter.allCatalogs')}
          value={filter.catalog}
          onChange={(catalog) => onChange({ ...filter, catalog })}
        >
          <option value="">{t('ui.doclib.filter.allCatalogs')}</option>
          {CATEGORY_PLACES.map((category) => (
            <option key={category} value={category}>
              {placeName(category)}
            </option>
          ))}
        </Choice>
      )}
      <Choice
        aria-label={t('ui.doclib.filter.allSources')}
        value={filter.source}
        onChange={(source) => onChange({ ...filter, source })}
      >
        <option value="">{t('ui.doclib.filter.allSources')}</option>
        {SOURCES.map((source) => (
          <option key={source} value={source}>
            {sourceName(source)}
          </option>
        ))}
      </Choice>
    </div>
  );
}

/**
 * The values sent to the filter; the words beside them come from sourceName. A new source needs a
 * branch there too, or it would be labelled as bundled.
 */
const SOURCES = ['bundled', 'downloaded', 'imported'];

/**
 * Appears only once there is an answer, so the count is never a provisional zero. It is the number
 * of rows listed below.
 */
function Banner({ place, count }: { place: Place; count: number }) {
  const { parameters } = useHub();
  const project = useAtomValue(activeProjectAtom);
  // The facts are gathered for every place, and bannerText gets the place to choose the wording.
  // The project name can be undefined when no project is active, and the stack label is then asked
  // for an empty language. The brand follows the hub's own persona, also when the rail is set to
  // all personas.
  const facts = {
    count,
    projectName: project?.name,
    context: stackLabel(project?.lang ?? ''),
    persona: parameters.persona === 'kest-desktop' ? t('persona.desktop.brand') : t('persona.arm.brand'),
  };
  return (
    <p id="docLibContextBanner" className="hub-note">
      {bannerText(place, facts)}
    </p>
  );
}
