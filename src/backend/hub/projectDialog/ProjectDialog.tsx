/*
 * Runs the dialog in which a project is created, imported or reconfigured. One form object holds
 * the entries; the child parts report partial changes that are merged into it, and a change of the
 * project's kind also settles the dependent choices again. Submitting combines the form and the
 * settled choices into one request, which goes to configure for an existing project and to create
 * otherwise, while an import has to pass a scan first. The scan writes its findings into the same
 * form. Failures come back as text and appear at the end of the form.
 */
import { useAtomValue } from 'jotai';
import { FolderCog, FolderPlus } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { Button, Dialog, Message, SegmentedSwitch, TextArea, TextField } from '../../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import type { ProjectsPayload } from '../page/answers';
import { useHub } from '../page/HubPage';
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

/**
 * Narrows the union of dialogs to its 'project' member, on which the mode 'edit' gives access to
 * the project.
 */
export type ProjectDialogState = Extract<OpenDialog, { kind: 'project' }>;

/** Creates a project, imports a folder, or changes the settings of a project. */
export function ProjectDialog({ dialog }: { dialog: ProjectDialogState }) {
  const payload = useAtomValue(payloadAtom);
  // The inner component mounts only when there is a payload, because its initial form reads the
  // default language from it. Until then nothing is rendered.
  return payload && <OpenProjectDialog dialog={dialog} payload={payload} />;
}

function OpenProjectDialog({ dialog, payload }: { dialog: ProjectDialogState; payload: ProjectsPayload }) {
  const hub = useHub();
  const { mode } = dialog;
  // Set in edit mode only. Its presence picks the title and icon, hides the mode switch and sends
  // the request to configure.
  const edited: EnrichedProject | undefined = dialog.mode === 'edit' ? dialog.project : undefined;
  // The initializer runs once per mount, so a payload that arrives later does not overwrite what
  // has been typed.
  const [form, setForm] = useState<ProjectForm>(() =>
    edited ? formOfProject(edited) : newProjectForm(hub.parameters.persona, payload.settings.default_lang),
  );
  // Merges into the latest state and not into the form of this render, so changes that follow each
  // other closely do not undo one another.
  const change = (changes: Partial<ProjectForm>) => setForm((known) => ({ ...known, ...changes }));
  const changeKind = (changes: Partial<ProjectForm>) =>
    setForm((known) => {
      // The choices are settled for the changed form. Settling the known one would give choices
      // that fit the previous kind.
      const next = { ...known, ...changes };
      return withProjectKind(next, settleChoices(next, payload.catalog, mode));
    });
  // Derived on each render and not stored, so the fields on screen and the request use the same
  // choices.
  const choices = settleChoices(form, payload.catalog, mode);
  const { isBusy, error, setError, submit } = useSubmit();
  // The scan gets setForm itself, so its findings are merged into the form as it is when the
  // answer arrives, including anything typed meanwhile.
  const scan = useScan(form, setForm);

  const send = () =>
    submit(async () => {
      // Built from the form of the current render. A press that only scans drops this request, and
      // the next press builds another from the form that the scan has filled.
      const request = projectRequest(form, choices, mode);
      // Comes before the import checks, so an existing project is saved without a scan.
      if (edited) return hub.projects.configure(edited.id, request);
      // Nobody should import what they have not seen; a second press does it.
      if (mode === 'import' && !scan.found) return scan.run(form.path);
      if (mode === 'import' && !request.targets) return t('ui.25e5b223c6ec');
      // createdText is handed over as it is, while importedText first takes the opt-outs and
      // returns the function that receives the project.
      return hub.projects.create(request, mode === 'new' ? createdText : importedText(form));
    });

  // Built ahead because its place depends on the mode: above the configuration for an import or an
  // edit, below the name for a new project.
  const folder = (
    <FolderRow
      mode={mode}
      path={form.path}
      isScanning={scan.isScanning}
      onChange={(path) => change({ path })}
      onPicked={(path) => {
        change({ path });
        // The picked path is passed on directly, because change only schedules an update and
        // form.path still holds the old value here. With '/a' in the form and '/b' picked,
        // scanning form.path would inspect '/a'.
        if (mode === 'import') void submit(() => scan.run(path));
      }}
      onError={setError}
      onScan={() => void submit(() => scan.run(form.path))}
    />
  );
  return (
    <Dialog
      id="addProjectDialog"
      title={edited ? t('ui.7189e58be0db') : t('ui.cf92fe3afe62')}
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
          <Button onClick={hub.closeDialog}>{t('ui.19766ed6ccb2')}</Button>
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
            label={t('ui.cf92fe3afe62')}
            tourTarget="new-project-mode-switcher"
            segments={[
              { value: 'new', label: t('ui.84c2ae9c6f01'), elementId: 'btnModeNewProj' },
              { value: 'import', label: t('ui.22da3eddb55b'), elementId: 'btnModeImportProj' },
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
            label={t('ui.61828808c9a2')}
            placeholder={t('ui.520e88f34992')}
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
          label={t('ui.a8474957b751')}
          placeholder={t('ui.1de2cf47a550')}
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
