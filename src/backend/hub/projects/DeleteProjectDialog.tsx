/*
 * Asks for confirmation before a project is removed and offers to delete its files as well. The
 * tick box drives the look, icon and text of the confirm button, and its state goes along with the
 * delete call. On success that call closes the dialog itself; on failure it answers with a text,
 * which is shown below the fields.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { Button, Dialog, Message, TickBox } from '../../../ui';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/HubPage';
import { useSubmit } from '../page/useSubmit';

export function DeleteProjectDialog({ project }: { project: EnrichedProject }) {
  const hub = useHub();
  // Starts unticked, so files are deleted only after a deliberate choice. For a protected project
  // the box is disabled and the value stays false.
  const [deletesFiles, setDeletesFiles] = useState(false);
  const { isBusy, error, submit } = useSubmit();
  // The autofocus mark sits on the cancel button, away from the one that deletes. The dialog gets
  // no onSubmit, so deletion starts from the confirm button's click alone.
  return (
    <Dialog
      id="deleteProjectDialog"
      title={t('ui.b1458be484ba')}
      icon={<Trash2 />}
      onClose={hub.closeDialog}
      footer={
        <>
          <Button data-autofocus onClick={hub.closeDialog}>
            {t('ui.19766ed6ccb2')}
          </Button>
          <Button
            id="btnConfirmDeleteProject"
            look={deletesFiles ? 'delete' : 'danger'}
            icon={deletesFiles && <Trash2 />}
            busy={isBusy}
            onClick={() => submit(() => hub.projects.delete(project, deletesFiles))}
          >
            {deletesFiles ? t('ui.8fe05dc7d135') : t('ui.9ffe0340a660')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <p>
          <RichText
            text={t('ui.c0e7983f6260')}
            parts={{ name: <strong id="delProjName">{project.name}</strong> }}
          />
        </p>
        <p className="hub-note">
          <RichText
            text={t('ui.0c924130f699')}
            parts={{ path: <code id="delProjPath">{project.path}</code> }}
          />
        </p>
        <TickBox
          id="chkDeleteFiles"
          checked={deletesFiles}
          disabled={project.protected}
          onChange={setDeletesFiles}
        >
          {t('ui.d79130c29733')}
        </TickBox>
        <p id="delProtectedHint" className="hub-note">
          {project.protected ? t('ui.701017831346') : t('ui.295506f5ee24')}
        </p>
        <div id="deleteProjectError" hidden={!error}>
          {error && <Message tone="err">{error}</Message>}
        </div>
      </div>
    </Dialog>
  );
}
