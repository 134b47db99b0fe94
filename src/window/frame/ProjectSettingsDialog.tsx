/*
 * Shows a form with the project's name and description and hands the trimmed values to `onSave`.
 * The fields get only default values, so what was typed is read from the submitted `FormData`, and
 * state holds just the refusal text and the busy flag. A successful save closes the dialog through
 * `onClose`; a refusal is shown under the fields.
 */
import { useState } from 'react';
import { say, t } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { Button, Dialog, Message, TextArea, TextField } from '../../ui';

interface ProjectSettingsDialogProps {
  project: EnrichedProject;
  /** Answers why the change was refused, or nothing. */
  onSave: (name: string, description: string) => Promise<string | undefined>;
  onClose: () => void;
}

/** Renames a project that the hub cannot edit: a built-in one, or one whose folder is gone. */
export function ProjectSettingsDialog({ project, onSave, onClose }: ProjectSettingsDialogProps) {
  const [error, setError] = useState('');
  const [isSaving, setSaving] = useState(false);
  const saveLocalSettings = async (form: FormData) => {
    // The browser's `required` check accepts blanks, so a name of three spaces is trimmed to ''
    // here and turned down before `onSave` is called.
    const name = String(form.get('name') ?? '').trim();
    if (!name) {
      setError(say('Enter a project name.'));
      return;
    }
    setSaving(true);
    const refusal = await onSave(name, String(form.get('description') ?? '').trim());
    setSaving(false);
    // Only undefined means saved; a string is the reason for the refusal and keeps the dialog
    // open.
    if (refusal === undefined) onClose();
    else setError(refusal);
  };
  return (
    <Dialog
      title={say('Project Settings')}
      onClose={onClose}
      onSubmit={saveLocalSettings}
      footer={
        <>
          <Button onClick={onClose}>{say('Cancel')}</Button>
          <Button look="primary" type="submit" busy={isSaving}>
            {say('Save settings')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <TextField label={say('Project name')} name="name" defaultValue={project.name} required />
        <TextField label={say('Directory')} defaultValue={project.path} readOnly code />
        <TextArea label={t('feature.description')} name="description" defaultValue={project.description} />
        <div>
          {project.project_type && <p>{say('Project type · {type}', { type: project.project_type })}</p>}
          {project.target_profile && <p>{say('Target · {target}', { target: project.target_profile })}</p>}
          <p>{say('Stack · {stack}', { stack: project.lang ?? '' })}</p>
        </div>
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
