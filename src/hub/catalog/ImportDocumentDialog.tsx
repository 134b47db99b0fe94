/*
 * Lets the user choose a Markdown file or type a path, has the service verify it, and offers the
 * import only when no errors were found. The verified source is stored with its result, and the
 * second step sends that stored source and not the current input. Each change of the input
 * discards the result, so what is imported is what was checked. Returned texts are errors for the
 * dialog, and a success goes to the parent, which closes it.
 */
import { FileUp } from 'lucide-react';
import { useState } from 'react';
import type { Verification } from '../../shared/answers/library';
import { say, t } from '../../shared/language';
import type { JsonObject } from '../../shared/settings/records';
import { Button, Dialog, Field, Message, TextField } from '../../ui';
import { useHub } from '../page/hubPage';
import { useSubmit } from '../page/useSubmit';
import { sourceName } from './DocumentRow';

interface ImportDocumentDialogProps {
  onClose: () => void;
  onImported: (text: string) => void;
}

/** The service takes requests of 4 MiB; a file that it reads itself may be far larger. */
const MAX_SENT_BYTES = 4 * 1024 * 1024 - 1024;

/** Takes a document into the library in two steps: the first only checks, the second writes. */
export function ImportDocumentDialog({ onClose, onImported }: ImportDocumentDialogProps) {
  const { backend } = useHub();
  const [file, setFile] = useState<File>();
  const [path, setPath] = useState('');
  // Source and result are kept together so that they can't drift apart.
  const [checked, setChecked] = useState<{ source: JsonObject; found: Verification }>();
  const { isBusy, error, submit } = useSubmit();
  // Warnings don't stand in the way; only errors do. A missing list of errors counts as none.
  const mayImport = checked && (checked.found.errors ?? []).length === 0;

  const verify = () =>
    submit(async () => {
      // Removes the old result first, so a failed check can't leave the import button of an
      // earlier one behind.
      setChecked(undefined);
      if (!file && !path.trim()) return t('ui.doclib.import.needInput');
      // A chosen file wins over a typed path. A file is sent as its text, while a path is only
      // named and left to the service: 'docs/Board.MD' goes as file_path, 'docs/board' as
      // dir_path.
      const source = file ? { markdown: await textOf(file) } : sourceAt(path.trim());
      // Measures the JSON in UTF-8 bytes, since escapes and characters outside ASCII make it
      // larger than the number of characters in the file. The 1,024 bytes taken off the limit
      // leave room for the overwrite field that is added when sending.
      if (new Blob([JSON.stringify(source)]).size > MAX_SENT_BYTES) {
        // Dropping the file enables the path field again, which the message asks the user to fill
        // in.
        setFile(undefined);
        return say('This file is too large to be sent from here. Enter its path instead.');
      }
      const answer = await backend('POST /api/doc-library/verify', { ...source, overwrite: false });
      // An answer that is not ok but lists errors is still a result about the document: it is
      // stored and shown in detail. Only a failure without such a list ends here as a plain
      // message.
      if (!answer.ok && !answer.errors) return answer.error;
      setChecked({ source, found: answer });
      return undefined;
    });
  const commit = () =>
    submit(async () => {
      if (!checked) return undefined;
      // Overwriting is asked for only when the check found an existing document, in which case the
      // user has been shown the notice about it.
      const overwrite = Boolean(checked.found.existing);
      const answer = await backend('POST /api/doc-library/import', { ...checked.source, overwrite });
      if (!answer.ok) return answer.error;
      const { doc_id: docId = '', version = '' } = answer;
      onImported(t('ui.doclib.import.committed', { docId, version }));
      return undefined;
    });

  return (
    <Dialog
      id="docImportModal"
      title={t('ui.doclib.import.heading')}
      icon={<FileUp />}
      onClose={onClose}
      footer={
        <>
          <Button id="btnDocCancelImport" onClick={onClose}>
            {t('ui.doclib.action.cancel')}
          </Button>
          <Button
            id="btnDocVerifyImport"
            look={mayImport ? 'default' : 'primary'}
            busy={isBusy}
            onClick={verify}
          >
            {t('ui.doclib.action.verify')}
          </Button>
          {mayImport && (
            <Button id="btnDocCommitImport" look="primary" busy={isBusy} onClick={commit}>
              {t('ui.doclib.action.confirmImport')}
            </Button>
          )}
        </>
      }
    >
      <div className="ui-form">
        <Field id="inpDocImportFile" label={t('ui.doclib.import.fileLabel')}>
          {(ties) => (
            <input
              type="file"
              accept=".md,.markdown,text/markdown"
              {...ties}
              onChange={(event) => {
                // Cancelling the file picker can leave the list empty; the file is then undefined
                // and the path field becomes usable.
                setFile(event.target.files?.[0]);
                setChecked(undefined);
              }}
            />
          )}
        </Field>
        <TextField
          id="inpDocImportPath"
          code
          label={t('ui.doclib.import.pathLabel')}
          placeholder={t('ui.doclib.import.pathPlaceholder')}
          note={t('ui.doclib.import.verifyHint')}
          value={path}
          disabled={file !== undefined}
          onChange={(next) => {
            // The result belonged to the earlier path, so it goes with the first keystroke.
            setPath(next);
            setChecked(undefined);
          }}
        />
        {error && <Message tone="err">{error}</Message>}
        <div id="docImportVerifyResult">{checked && <Found found={checked.found} />}</div>
      </div>
    </Dialog>
  );
}

/** The browser would put question marks in the place of what it cannot read. */
async function textOf(file: File): Promise<string> {
  const bytes = await file.arrayBuffer();
  try {
    // With fatal set, bytes that are not valid UTF-8 make decode throw, and the catch turns that
    // into a message with the file's name. A byte order mark at the start is left out of the text.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    throw new Error(say('{path} is not a Markdown file in UTF-8.', { path: file.name }));
  }
}

/** A path without the ending of a document names a folder. */
const sourceAt = (path: string): JsonObject =>
  /\.(md|markdown|json)$/i.test(path) ? { file_path: path } : { dir_path: path };

/**
 * Picks one of three messages. Errors come first and hide everything else, because no import is
 * possible then. Without warnings the tone is ok, even when a document would be replaced; with
 * warnings the notice of the replacement leads their list.
 */
function Found({ found }: { found: Verification }) {
  const { errors = [], warnings = [], existing, doc_id: docId = '', version: newVersion = '' } = found;
  if (errors.length > 0) {
    return (
      <Message tone="err">
        {t('ui.doclib.import.hardErrors')}
        <Remarks remarks={errors} />
      </Message>
    );
  }
  // Stays undefined when the library has no such document, and the texts below then do without it.
  // Otherwise it names both versions, the one present and the new one.
  const note =
    existing &&
    t('ui.doclib.import.existingNotice', {
      docId,
      source: sourceName(existing.source),
      version: existing.version ?? '',
      newVersion,
    });
  if (warnings.length === 0)
    return <Message tone="ok">{note || t('ui.doclib.import.verifiedClean')}</Message>;
  return (
    <Message tone="ask">
      {t('ui.doclib.import.warningsTitle')}
      <Remarks remarks={note ? [note, ...warnings] : warnings} />
    </Message>
  );
}

function Remarks({ remarks }: { remarks: unknown[] }) {
  // Remarks from the service need not be strings; others are shown as JSON, so that no object
  // reaches React as a child.
  const texts = remarks.map((remark) => (typeof remark === 'string' ? remark : JSON.stringify(remark)));
  return (
    <ul>
      {texts.map((text) => (
        <li key={text}>{text}</li>
      ))}
    </ul>
  );
}
