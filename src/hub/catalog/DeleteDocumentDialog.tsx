/*
 * Asks before a document is deleted from the library and sends the request once the user confirms.
 * A failure stays in the dialog as a message, so the user can try again or cancel. Success goes to
 * onDeleted, and the parent closes the dialog by clearing the state that opened it.
 */
import { Trash2 } from 'lucide-react';
import type { LibraryDocument } from '../../shared/answers/library';
import { t } from '../../shared/language';
import { Button, Dialog, Message } from '../../ui';
import { useHub } from '../page/hubPage';
import { useSubmit } from '../page/useSubmit';
import { sourceName } from './DocumentRow';

interface DeleteDocumentDialogProps {
  document: LibraryDocument;
  onClose: () => void;
  onDeleted: (text: string) => void;
}

export function DeleteDocumentDialog({ document, onClose, onDeleted }: DeleteDocumentDialogProps) {
  const { backend } = useHub();
  const { isBusy, error, submit } = useSubmit();
  // The defaults keep the text's placeholders filled when title or version is undefined. The
  // source may stay undefined, since sourceName has a word for that.
  const { doc_id: docId, title = '', version = '', source } = document;
  const remove = () =>
    submit(async () => {
      // Inside submit, a returned text is the error to show and undefined means success. That is
      // why onDeleted is called only after the check of answer.ok.
      const answer = await backend('POST /api/doc-library/delete', { doc_id: docId });
      if (!answer.ok) return answer.error;
      onDeleted(t('ui.doclib.delete.done', { docId }));
      return undefined;
    });
  return (
    <Dialog
      id="docDeleteConfirmDialog"
      title={t('ui.doclib.delete.title')}
      icon={<Trash2 />}
      staysOnOutsidePress
      onClose={onClose}
      footer={
        <>
          <Button data-autofocus onClick={onClose}>
            {t('ui.doclib.action.cancel')}
          </Button>
          <Button look="delete" busy={isBusy} onClick={remove}>
            {t('ui.doclib.action.confirmDelete')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <p>{t('ui.doclib.delete.body', { docId, title, version, source: sourceName(source) })}</p>
        <p className="hub-note">{t('ui.doclib.delete.note')}</p>
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
