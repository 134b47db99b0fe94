/*
 * Shows help for the server panel, a hint when nothing is selected, or the outline of the selected
 * document. The outline is loaded when it appears, and the text of a section only when its title
 * is pressed. One section is open at a time, directly below its title.
 */
import { useEffect, useState } from 'react';
import type { LibraryDocument } from '../../shared/answers/library';
import { t } from '../../shared/language';
import { Message, Tag } from '../../ui';
import type { BackendResult } from '../page/backend';
import { useHub } from '../page/hubPage';
import { certificationName } from './DocumentRow';

interface DocumentInspectorProps {
  document: LibraryDocument | undefined;
  isServer: boolean;
}

/** When agents read a document, and what stands in its sections. */
export function DocumentInspector({ document, isServer }: DocumentInspectorProps) {
  return (
    <aside id="docLibInspector" className="document-inspector" aria-label={t('ui.doclib.outlineTitle')}>
      {isServer && (
        <>
          <h3>{t('ui.doclib.kb.inspector.serverHelpTitle')}</h3>
          <p className="hub-note">{t('ui.doclib.kb.inspector.serverHelpBody')}</p>
        </>
      )}
      {!isServer && !document && (
        <>
          <p>{t('ui.doclib.kb.subtitle')}</p>
          <p className="hub-note">{t('ui.doclib.kb.inspector.empty')}</p>
        </>
      )}
      {!isServer && document && <Outline key={document.doc_id} document={document} />}
    </aside>
  );
}

/** The first section of a manual holds all of it. */
const PREVIEW_BYTES = 64 * 1024;

/**
 * Undefined in the state means that no answer has come yet; a failed answer is kept too, because
 * its error is shown above the sections.
 */
type OutlineAnswer = BackendResult<`GET /api/doc-library/resources/${string}/outline`>;

/**
 * The inspector gives this component the document's id as its key. Another document therefore
 * mounts it anew, and neither the old outline nor an open section is carried over. Sections are
 * indented by 12 pixels for each level below the first, so level 3 starts at 24.
 */
function Outline({ document }: { document: LibraryDocument }) {
  const { backend } = useHub();
  const [outline, setOutline] = useState<OutlineAnswer>();
  const [section, setSection] = useState<{ id: string; content: string }>();
  // The id is encoded because it becomes one segment of the path: a slash in it would otherwise
  // split the address. The const assertion keeps the template type that backend needs to tell
  // which answer belongs to the address.
  const address = `GET /api/doc-library/resources/${encodeURIComponent(document.doc_id)}` as const;
  useEffect(() => {
    void backend(`${address}/outline`).then(setOutline);
  }, [backend, address]);
  const open = async (id: string) => {
    // At most 65,536 bytes are requested. If the answer names a next cursor there is more to read,
    // and an ellipsis marks the cut; the rest is not fetched. An error takes the place of the
    // content, so it appears below the title that was pressed.
    const answer = await backend(`${address}/content`, { section: id, max_bytes: PREVIEW_BYTES });
    setSection({ id, content: answer.ok ? answer.content + (answer.next_cursor ? '…' : '') : answer.error });
  };
  return (
    <>
      <h3>{document.title || document.doc_id}</h3>
      <Tag tone="outline">{certificationName(document)}</Tag>
      <h4>{t('ui.doclib.kb.inspector.whenLabel')}</h4>
      <p>{document.when_to_use ?? document.guide?.when_to_use ?? '–'}</p>
      <h4>{t('ui.doclib.kb.inspector.sectionsLabel')}</h4>
      {outline?.ok === false && <Message tone="err">{outline.error}</Message>}
      <ul className="document-sections">
        {outline?.sections?.map(({ section_id, title, level }) => (
          <li key={section_id}>
            <button
              type="button"
              style={{ paddingLeft: (level - 1) * 12 }}
              aria-pressed={section_id === section?.id}
              onClick={() => open(section_id)}
            >
              {title}
            </button>
            {section_id === section?.id && <pre className="document-content">{section.content}</pre>}
          </li>
        ))}
      </ul>
      {!section && <p className="hub-note">{t('ui.doclib.outlineHint')}</p>}
    </>
  );
}
