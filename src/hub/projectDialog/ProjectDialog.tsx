/*
 * Runs the dialog that creates, imports or edits a project. One form state holds the user's
 * wishes; what the catalog allows for them is worked out anew on each render and passed down to
 * the fields. Changes of kind also update the first target, while other changes are merged
 * plainly. Submitting turns form and choices into one request, which goes to configure for an
 * existing project and to create otherwise. An import has to pass a scan first, and that scan can
 * fill the form itself.
 */
import { useAtomValue } from 'jotai';
import { FolderCog, FolderPlus } from 'lucide-react';
import { useState } from 'react';
import type { ProjectsPayload } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { Button, Dialog, Message, SegmentedSwitch, TextArea, TextField } from '../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { useHub } from '../page/hubPage';
import { type OpenDialog, payloadAtom } from '../page/state';
import { useSubmit } from '../page/useSubmit';
import { Configuration } from './Configuration';
import { settleChoices } from './choices';
import { FolderRow } from './FolderRow';
import { ImportOptions } from './ImportOptions';
import './ProjectDialog.css';
import {
  formOfProject,
  newProjectForm,
  type ProjectForm,
  projectRequest,
  withProjectKind,
} from './projectForm';
import { createdText, importedText, submitLabel } from './submitTexts';
import { TargetManager } from './TargetManager';
import { useScan } from './useScan';

export type ProjectDialogState = Extract<OpenDialog, { kind: 'project' }>;

/** Creates a project, imports a folder, or changes the settings of a project. */
export function ProjectDialog({ dialog }: { dialog: ProjectDialogState }) {
  const payload = useAtomValue(payloadAtom);
  // Renders nothing until the payload is there. The split matters because the inner component
  // builds its first form state from the payload and could not do so without it.
  return payload && <OpenProjectDialog dialog={dialog} payload={payload} />;
}

function OpenProjectDialog({ dialog, payload }: { dialog: ProjectDialogState; payload: ProjectsPayload }) {
  const hub = useHub();
  const { mode } = dialog;
  // Present only in edit mode. Beyond the mode itself it decides the starting form, the title,
  // whether the mode switch is shown and which call a submit makes.
  const edited: EnrichedProject | undefined = dialog.mode === 'edit' ? dialog.project : undefined;
  // The initializer runs once, on mount. A payload that arrives later changes the choices on offer
  // but does not overwrite what the user has typed.
  const [form, setForm] = useState<ProjectForm>(() =>
    edited ? formOfProject(edited) : newProjectForm(hub.parameters.persona, payload.settings.default_lang),
  );
  // Merges into the latest state rather than the form of this render, so that two changes in a
  // row, or one beside a running scan, do not undo each other.
  const change = (changes: Partial<ProjectForm>) => setForm((known) => ({ ...known, ...changes }));
  const changeKind = (changes: Partial<ProjectForm>) =>
    setForm((known) => {
      // The choices are settled again for the new wishes, because those of the current render
      // still belong to the old ones. After a switch of profile, the old choices could hand the
      // first target a stack meant for the previous board.
      const next = { ...known, ...changes };
      return withProjectKind(next, settleChoices(next, payload.catalog, mode));
    });
  // Derived on each render and not stored, so it cannot fall out of step with the form or the
  // catalog.
  const choices = settleChoices(form, payload.catalog, mode);
  // The error has several sources: submits, scans and the folder picker, which reports through
  // setError.
  const { isBusy, error, setError, submit } = useSubmit();
  // Gets setForm because a scan writes what it finds into the form.
  const scan = useScan(form, setForm);

  // A string returned from the callback is shown as the error, which is how the check for missing
  // targets reaches the user.
  const send = () =>
    submit(async () => {
      const request = projectRequest(form, choices, mode);
      // Leaves before the import checks, which do not apply to a project that is already
      // registered.
      if (edited) return hub.projects.configure(edited.id, request);
      // Nobody should import what they have not seen; a second press does it.
      if (mode === 'import' && !scan.found) return scan.run(form.path);
      // Comes after the scan check, so the user is not asked for targets before a scan had the
      // chance to find them.
      if (mode === 'import' && !request.targets) return say('Select at least one target to import.');
      return hub.projects.create(request, mode === 'new' ? createdText : importedText(form));
    });

  // Built once and placed by mode: above everything for import and edit, where the folder is the
  // starting point, and below the name for a new project.
  const folder = (
    <FolderRow
      mode={mode}
      path={form.path}
      isScanning={scan.isScanning}
      onChange={(path) => change({ path })}
      onPicked={(path) => {
        change({ path });
        // Scans the path from the argument. The change above takes effect with the next render, so
        // form.path still holds the previous folder at this point.
        if (mode === 'import') void submit(() => scan.run(path));
      }}
      onError={setError}
      onScan={() => void submit(() => scan.run(form.path))}
    />
  );
  // The error box is keyed by its text. A different error therefore mounts a new element, which
  // runs the ref callback and scrolls it into view; a plain re-render with the same text does not
  // scroll again.
  return (
    <Dialog
      id="addProjectDialog"
      title={edited ? say('Project Settings') : say('New / Import Project')}
      icon={edited ? <FolderCog /> : <FolderPlus />}
      width="form"
      onClose={hub.closeDialog}
      onSubmit={send}
      tools={
        <PanelGuideButton
          id="btnAddProjectGuide"
          panel={mode === 'import' ? 'import-project' : 'new-project'}
          testId="panel-guide-add-project"
        />
      }
      footer={
        <>
          <Button onClick={hub.closeDialog}>{say('Cancel')}</Button>
          <Button
            id="btnSubmitAddProject"
            data-tour-target="new-project-submit-btn"
            look="primary"
            type="submit"
            busy={isBusy}
          >
            {submitLabel(mode, form)}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        {!edited && (
          <SegmentedSwitch
            label={say('New / Import Project')}
            tourTarget="new-project-mode-switcher"
            segments={[
              { value: 'new', label: say('Create New from Configuration'), elementId: 'btnModeNewProj' },
              { value: 'import', label: say('Import Existing Project'), elementId: 'btnModeImportProj' },
            ]}
            value={mode}
            onChange={(next) => hub.openDialog({ kind: 'project', mode: next === 'import' ? next : 'new' })}
          />
        )}
        {mode !== 'new' && folder}
        {mode === 'import' && <ImportOptions form={form} scan={scan} onChange={change} />}
        <div className="ui-form" data-tour-target="new-project-config">
          <TextField
            id="inpProjName"
            name="name"
            label={say('Project Name *')}
            placeholder={say('e.g. am64x-can-gateway')}
            required={mode !== 'import'}
            data-autofocus={mode === 'import' ? undefined : true}
            value={form.name}
            onChange={(name) => change({ name })}
          />
          {mode === 'new' && folder}
          <Configuration
            form={form}
            choices={choices}
            mode={mode}
            editedId={edited?.id}
            onKindChange={changeKind}
            onChange={change}
          />
        </div>
        {mode !== 'new' && (
          <TargetManager
            form={form}
            profiles={payload.catalog.hardware_profiles}
            projectId={edited?.id}
            onChange={(targets) => change({ targets })}
            onScanAgain={() => scan.run(form.path, true)}
          />
        )}
        <TextArea
          id="inpProjDesc"
          name="description"
          label={say('Project Description')}
          placeholder={say('Optional: describe sensors, protocols, or control logic for this project')}
          rows={2}
          value={form.description}
          onChange={(description) => change({ description })}
        />
        {error && (
          <div key={error} ref={reveal}>
            <Message tone="err">{error}</Message>
          </div>
        )}
      </div>
    </Dialog>
  );
}

/** The form may be longer than the dialog. */
const reveal = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });
