/*
 * Draws the library dialog: a rail of places on the left, the list or the server catalogue in the
 * middle, and an inspector for the selected document. The state lives here and goes down as props,
 * while the children report back through callbacks. Place, filter and persona go into
 * useDocuments, whose result feeds the list, the rail's counts and the summary. Import and delete
 * open as second dialogs beside the main one, and both finish through the same function, which
 * reports, closes, deselects and reloads.
 */
import { useAtomValue } from 'jotai';
import { BookOpen, FileUp, RefreshCw, Sprout } from 'lucide-react';
import { useState } from 'react';
import type { LibraryDocument } from '../../shared/answers/library';
import type { Catalog } from '../../shared/answers/projects';
import { say, t } from '../../shared/language';
import type { WorkbenchPersona } from '../../shared/persona';
import { Button, Dialog, Tag } from '../../ui';
import { useHub } from '../page/hubPage';
import { payloadAtom } from '../page/state';
import './CatalogDialog.css';
import { DeleteDocumentDialog } from './DeleteDocumentDialog';
import { DocumentInspector } from './DocumentInspector';
import { isCertified } from './DocumentRow';
import { ImportDocumentDialog } from './ImportDocumentDialog';
import { LibraryList } from './LibraryList';
import { LibraryRail } from './LibraryRail';
import { offeredItems } from './offeredItems';
import type { Place } from './places';
import { ServerCatalog } from './ServerCatalog';
import { useCatalogSync } from './useCatalogSync';
import { type DocumentFilter, isCustom, useDocuments } from './useDocuments';

/** The documents that agents read, and what the resource server offers. */
export function CatalogDialog() {
  const hub = useHub();
  const [place, setPlace] = useState<Place>('active');
  // An empty string in a field is the value of the "all" option in the list's choices.
  const [filter, setFilter] = useState<DocumentFilter>({ search: '', catalog: '', source: '' });
  const [allPersonas, setAllPersonas] = useState(false);
  const [selected, setSelected] = useState<LibraryDocument>();
  // One state for both second dialogs, so they can't be open together: the word 'import' opens the
  // import, a document opens the question whether to delete it.
  const [opened, setOpened] = useState<'import' | LibraryDocument>();
  // Takes the place of the summary in the footer until the user picks a place in the rail, which
  // clears it.
  const [note, setNote] = useState<string>();
  // Created once here and handed to ServerCatalog, so the button in the title bar and those in the
  // panel share one busy state and one result.
  const sync = useCatalogSync();
  const catalog = useAtomValue(payloadAtom)?.catalog;

  // Undefined stands for all personas, both for useDocuments and for scopeName.
  const persona = allPersonas ? undefined : hub.parameters.persona;
  const library = useDocuments({ place, filter, persona });
  const { answer, everything, refresh } = library;
  const isServer = place === 'server';

  // Asks the service not to overwrite. With 3 documents in seeded and 5 in skipped the note gets
  // the counts 3 and 5; a missing list counts as 0. The list is reloaded after a failed answer
  // too.
  const seed = async () => {
    const seeded = await hub.backend('POST /api/doc-library/seed', { overwrite: false });
    const counts = { seeded: seeded.seeded?.length ?? 0, skipped: seeded.skipped?.length ?? 0 };
    setNote(seeded.ok ? t('ui.doclib.seed.done', counts) : seeded.error);
    refresh();
  };
  // Runs after an import or a deletion. The selection has to go because the selected document may
  // be the one that was deleted or replaced, and the inspector would go on showing the old object.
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
            {answer?.ok && <Tag tone="ok">{t('ui.doclib.kb.pointerBadge')}</Tag>}
            <Tag id="docLibScopeBadge">{scopeName(persona)}</Tag>
            <Button
              id="btnDocSyncShortcut"
              size="small"
              icon={<RefreshCw />}
              busy={sync.isBusy}
              onClick={() => {
                // The place changes first, so the user sees the server panel with its busy buttons
                // and, later, its result.
                setPlace('server');
                void sync.run();
              }}
            >
              {t('ui.doclib.kb.syncBtn')}
            </Button>
            <Button id="btnDocImportOpen" size="small" icon={<FileUp />} onClick={() => setOpened('import')}>
              {t('ui.doclib.kb.importBtn')}
            </Button>
          </>
        }
        footerStart={
          <span id="docLibSummaryText" className="hub-note">
            {note ?? (everything.length > 0 && summaryText(everything))}
          </span>
        }
        footer={
          <>
            <Button id="btnDocLibSeed" look="plain" icon={<Sprout />} onClick={seed}>
              {t('ui.doclib.action.seed')}
            </Button>
            <Button onClick={hub.closeDialog}>{say('Close')}</Button>
          </>
        }
      >
        <LibraryRail
          place={place}
          counts={{ ...library.counts, server: catalog && offeredCount(catalog, hub.parameters.persona) }}
          allPersonas={allPersonas}
          onSelect={(next) => {
            // A selection and a note belong to the place where they arose, so both are dropped on
            // a change. The filter is kept.
            setPlace(next);
            setSelected(undefined);
            setNote(undefined);
          }}
          onAllPersonasChange={setAllPersonas}
          onRefresh={refresh}
        />
        {isServer ? (
          <ServerCatalog sync={sync} />
        ) : (
          <LibraryList
            place={place}
            library={library}
            filter={filter}
            onFilter={setFilter}
            selected={selected}
            onSelect={setSelected}
            onDelete={setOpened}
          />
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

/**
 * Any persona other than 'kest-desktop' gets the arm label, so a new persona would need its own
 * branch here.
 */
function scopeName(persona: string | undefined): string {
  if (!persona) return t('ui.doclib.scope.all');
  return persona === 'kest-desktop' ? t('ui.doclib.scope.desktop') : t('ui.doclib.scope.arm');
}

/**
 * Adds up all kinds of items: lists of 2, 3 and 1 entries give 6. The caller passes the hub's own
 * persona, so the tick box for all personas does not alter this number. Before the payload has a
 * catalogue the count stays undefined and the rail shows none.
 */
const offeredCount = (catalog: Catalog, persona: WorkbenchPersona | undefined) =>
  Object.values(offeredItems(catalog, persona)).flat().length;

/**
 * Counts certified and custom separately, so one document can be in both numbers and they need not
 * add up to the total.
 */
const summaryText = (documents: LibraryDocument[]) =>
  t('ui.doclib.summary', {
    total: documents.length,
    certified: documents.filter(isCertified).length,
    custom: documents.filter(isCustom).length,
  });
