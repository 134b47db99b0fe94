import { useAtomValue } from 'jotai';
import { BookOpen, FileUp, RefreshCw, Sprout } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Button, Dialog, Message, SearchField, Tag, Working } from '../../../ui';
import { useHub } from '../page/HubPage';
import { stackLabel } from '../page/stacks';
import { activeProjectAtom } from '../page/state';
import type { LibraryDocument } from './answers';
import './CatalogDialog.css';
import { DeleteDocumentDialog } from './DeleteDocumentDialog';
import { DocumentInspector } from './DocumentInspector';
import { DocumentRow } from './DocumentRow';
import { ImportDocumentDialog } from './ImportDocumentDialog';
import { LibraryRail } from './LibraryRail';
import { bannerText, type Place } from './places';
import { ServerCatalog } from './ServerCatalog';
import { useCatalogSync } from './useCatalogSync';
import { isCustom, useDocuments } from './useDocuments';

/** The documents that agents read, and what the resource server offers. */
export function CatalogDialog() {
  const hub = useHub();
  const [chosenPlace, setPlace] = useState<Place>();
  const [search, setSearch] = useState('');
  const [allPersonas, setAllPersonas] = useState(false);
  const [selected, setSelected] = useState<LibraryDocument>();
  const [opened, setOpened] = useState<'import' | LibraryDocument>();
  const [note, setNote] = useState<string>();
  const sync = useCatalogSync();

  const persona = allPersonas ? undefined : hub.parameters.persona;
  const { answer, documents, refresh } = useDocuments({ place: chosenPlace ?? 'active', search, persona });
  // Without a library the dialog opens on what can be had from the server.
  const hasLibrary = answer?.ok !== false || answer.error_code !== 'not_available';
  const place = chosenPlace ?? (hasLibrary ? 'active' : 'server');
  const isServer = place === 'server';
  const scope = scopeName(persona);

  const seed = async () => {
    const seeded = await hub.backend('POST /api/doc-library/seed', { overwrite: false });
    const counts = { seeded: seeded.seeded?.length ?? 0, skipped: seeded.skipped?.length ?? 0 };
    setNote(seeded.ok ? t('ui.doclib.seed.done', counts) : seeded.error);
    refresh();
  };
  const changed = (text: string) => {
    setNote(text);
    setOpened(undefined);
    setSelected(undefined);
    refresh();
  };

  return (
    <>
      <Dialog
        id="downloadsDialog"
        title={t('ui.doclib.title')}
        icon={<BookOpen />}
        width={1080}
        className="catalog-dialog"
        onClose={hub.closeDialog}
        tools={
          <>
            <Tag id="docLibScopeBadge">{scope}</Tag>
            <Button
              id="btnDocSyncShortcut"
              size="small"
              icon={<RefreshCw />}
              busy={sync.isBusy}
              onClick={() => void sync.run()}
            >
              {t('ui.doclib.kb.syncBtn')}
            </Button>
            {hasLibrary && (
              <Button
                id="btnDocImportOpen"
                size="small"
                icon={<FileUp />}
                onClick={() => setOpened('import')}
              >
                {t('ui.doclib.kb.importBtn')}
              </Button>
            )}
          </>
        }
        footerStart={
          <span id="docLibSummaryText" className="hub-note">
            {answer?.ok && !isServer && summaryText(documents)}
          </span>
        }
        footer={
          <>
            {hasLibrary && (
              <Button id="btnDocLibSeed" look="plain" icon={<Sprout />} onClick={seed}>
                {t('ui.doclib.action.seed')}
              </Button>
            )}
            <Button onClick={hub.closeDialog}>{t('ui.45d40f18ea79')}</Button>
          </>
        }
      >
        <LibraryRail
          place={place}
          count={documents.length}
          allPersonas={allPersonas}
          onSelect={(next) => {
            setPlace(next);
            setSelected(undefined);
          }}
          onAllPersonasChange={setAllPersonas}
          onRefresh={refresh}
        />
        {isServer ? (
          <ServerCatalog sync={sync} />
        ) : (
          <section id="docPanelLocal" className="library-list">
            <Banner place={place} count={documents.length} scope={scope} />
            <SearchField
              id="inpDocLibSearch"
              aria-label={t('ui.doclib.searchPlaceholder')}
              placeholder={t('ui.doclib.searchPlaceholder')}
              value={search}
              onChange={setSearch}
            />
            {note && (
              <Message tone="run" onDismiss={() => setNote(undefined)}>
                {note}
              </Message>
            )}
            {!answer && <Working>{t('ui.doclib.loading')}</Working>}
            {answer?.ok === false && <Message tone="err">{answer.error}</Message>}
            {answer?.ok && documents.length === 0 && <p className="hub-note">{t('ui.doclib.empty')}</p>}
            <ul>
              {documents.map((document) => (
                <DocumentRow
                  key={document.doc_id}
                  document={document}
                  isSelected={document.doc_id === selected?.doc_id}
                  onSelect={() => setSelected(document)}
                  onDelete={() => setOpened(document)}
                />
              ))}
            </ul>
          </section>
        )}
        <DocumentInspector document={selected} isServer={isServer} />
      </Dialog>
      {opened === 'import' && (
        <ImportDocumentDialog onClose={() => setOpened(undefined)} onImported={changed} />
      )}
      {opened && opened !== 'import' && (
        <DeleteDocumentDialog document={opened} onClose={() => setOpened(undefined)} onDeleted={changed} />
      )}
    </>
  );
}

function Banner({ place, count, scope }: { place: Place; count: number; scope: string }) {
  const project = useAtomValue(activeProjectAtom);
  const context = project ? stackLabel(project.lang ?? '') : '';
  return (
    <p id="docLibContextBanner" className="hub-note">
      {bannerText(place, { count, projectName: project?.name, context, scope })}
    </p>
  );
}

function scopeName(persona: string | undefined): string {
  if (!persona) return t('ui.doclib.scope.all');
  return persona === 'kest-desktop' ? t('ui.doclib.scope.desktop') : t('ui.doclib.scope.arm');
}

const summaryText = (documents: LibraryDocument[]) =>
  t('ui.doclib.summary', {
    total: documents.length,
    certified: documents.filter(({ badges = [] }) => badges.some((badge) => /certified$/i.test(badge)))
      .length,
    custom: documents.filter(isCustom).length,
  });
