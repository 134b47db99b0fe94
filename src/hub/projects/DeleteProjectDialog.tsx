/*
 * Asks before a project is removed from the Hub and offers to delete its folder as well. Ticking
 * the box asks the service what would go with the folder, and the confirm button stays disabled
 * until the names are there. The lookup and the deletion run through the same submit, so they
 * share one busy state and one error message.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { Button, Dialog, Message, TickBox } from '../../ui';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/hubPage';
import { useSubmit } from '../page/useSubmit';

export function DeleteProjectDialog({ project }: { project: EnrichedProject }) {
  const hub = useHub();
  // Starts unticked, so that the folder goes only after an explicit choice.
  const [deletesFiles, setDeletesFiles] = useState(false);
  /** What lies in the folder; nothing while that is not known. */
  const [names, setNames] = useState<string[]>();
  const { isBusy, error, submit } = useSubmit();
  const chooseFiles = (deletes: boolean) => {
    setDeletesFiles(deletes);
    // Forgets the names of an earlier lookup, so ticking the box again disables the confirm button
    // until a new answer is in.
    setNames(undefined);
    void submit(async () => {
      // Unticking needs no lookup; undefined stands for success, as it does below.
      if (!deletes) return undefined;
      const answer = await hub.backend('POST /api/projects/deleted-files', { id: project.id });
      // The names stay undefined after a refusal, so the folder cannot be deleted. Unticking the
      // box enables the button again for removal from the list alone.
      if (!answer.ok) return answer.error;
      // An empty list counts as an answer: it enables the confirm button, while the block with the
      // names stays out because there is nothing to show.
      setNames(answer.names);
      return undefined;
    });
  };
  return (
    <Dialog
      id="deleteProjectDialog"
      title={say('Delete Project Confirmation')}
      icon={<Trash2 />}
      onClose={hub.closeDialog}
      footer={
        <>
          <Button data-autofocus onClick={hub.closeDialog}>
            {say('Cancel')}
          </Button>
          <Button
            id="btnConfirmDeleteProject"
            look={deletesFiles ? 'delete' : 'danger'}
            icon={deletesFiles && <Trash2 />}
            busy={isBusy}
            disabled={deletesFiles && !names}
            onClick={() => submit(() => hub.projects.delete(project, deletesFiles))}
          >
            {deletesFiles ? say('Delete Folder Permanently') : say('Remove from Hub')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <p>
          <RichText
            text={say('Remove project {name}?')}
            parts={{ name: <strong id="delProjName">{project.name}</strong> }}
          />
        </p>
        <p className="hub-note">
          <RichText
            text={say('Directory path: {path}')}
            parts={{ path: <code id="delProjPath">{project.path}</code> }}
          />
        </p>
        <TickBox
          id="chkDeleteFiles"
          checked={deletesFiles}
          disabled={project.protected}
          onChange={chooseFiles}
        >
          {say('Also permanently delete the project folder from disk')}
        </TickBox>
        <p id="delProtectedHint" className="hub-note">
          {project.protected
            ? say(
                'This built-in sample directory is protected from disk deletion. It can only be hidden from the project list.',
              )
            : say('When unchecked, only remove the project from the Hub list and keep source files on disk.')}
        </p>
        {deletesFiles && names && names.length > 0 && (
          <div id="delProjFiles">
            <p>{say('Deleted with the folder ({count}):', { count: names.length })}</p>
            <pre className="card-output">{names.join('\n')}</pre>
          </div>
        )}
        <div id="deleteProjectError" hidden={!error}>
          {error && <Message tone="err">{error}</Message>}
        </div>
      </div>
    </Dialog>
  );
}
