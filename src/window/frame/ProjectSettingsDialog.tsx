import { useState } from 'react';
import { t } from '../../shared/language';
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
    const name = String(form.get('name') ?? '').trim();
    if (!name) {
      setError(t('ui.14ae31664801'));
      return;
    }
    setSaving(true);
    const refusal = await onSave(name, String(form.get('description') ?? '').trim());
    setSaving(false);
    if (refusal === undefined) onClose();
    else setError(refusal);
  };
  return (
    <Dialog
      title={t('ui.7189e58be0db')}
      onClose={onClose}
      onSubmit={saveLocalSettings}
      footer={
        <>
          <Button onClick={onClose}>{t('ui.19766ed6ccb2')}</Button>
          <Button look="primary" type="submit" busy={isSaving}>
            {t('ui.7f3a3b142814')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <TextField label={t('ui.25498193b898')} name="name" defaultValue={project.name} required />
        <TextField label={t('ui.c8f84c3c5378')} defaultValue={project.path} readOnly code />
        <TextArea label={t('feature.description')} name="description" defaultValue={project.description} />
        <div>
          {project.project_type && <p>{t('ui.52dedc4115e2', { type: project.project_type })}</p>}
          {project.target_profile && <p>{t('ui.2e645228cfb5', { target: project.target_profile })}</p>}
          <p>{t('ui.5282b5d741f7', { stack: project.lang ?? '' })}</p>
        </div>
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
