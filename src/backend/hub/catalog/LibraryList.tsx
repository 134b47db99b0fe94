import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { Message, SearchField, Working } from '../../../ui';
import { useHub } from '../page/HubPage';
import { stackLabel } from '../page/stacks';
import { activeProjectAtom } from '../page/state';
import type { LibraryDocument } from './answers';
import { DocumentRow } from './DocumentRow';
import { bannerText, type Place } from './places';
import type { Documents } from './useDocuments';

interface LibraryListProps {
  place: Place;
  library: Documents;
  search: string;
  onSearch: (search: string) => void;
  selected: LibraryDocument | undefined;
  onSelect: (document: LibraryDocument) => void;
  onDelete: (document: LibraryDocument) => void;
}

/** The documents of one section of the library. */
export function LibraryList(props: LibraryListProps) {
  const { place, library, search, onSearch, selected, onSelect, onDelete } = props;
  const { answer, documents } = library;
  if (answer?.ok === false) {
    return (
      <section id="docPanelLocal" className="library-list">
        <Message tone={answer.error_code === 'not_available' ? 'run' : 'err'}>{answer.error}</Message>
      </section>
    );
  }
  return (
    <section id="docPanelLocal" className="library-list">
      {answer && <Banner place={place} count={documents.length} />}
      <SearchField
        id="inpDocLibSearch"
        aria-label={t('ui.doclib.searchPlaceholder')}
        placeholder={t('ui.doclib.searchPlaceholder')}
        value={search}
        onChange={onSearch}
      />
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

function Banner({ place, count }: { place: Place; count: number }) {
  const { parameters } = useHub();
  const project = useAtomValue(activeProjectAtom);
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
