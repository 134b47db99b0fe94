/*
 * Words the submit button of the project dialog and the notice after a project has been created or
 * imported. For an import, the four combinations of skipDocs and skipSkill each have their own
 * wording, in the button and in the notice alike, so a change to one set needs a look at the
 * other.
 */
import type { ProjectDialogMode } from '../../shared/hubMessages';
import { say } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { stackLabel } from '../page/stacks';
import { projectTypeName } from '../projects/projectFacts';
import type { ProjectForm } from './projectForm';

type OptOuts = Pick<ProjectForm, 'skipDocs' | 'skipSkill'>;

/** Names what will be written. */
export function submitLabel(mode: ProjectDialogMode, { skipDocs, skipSkill }: OptOuts): string {
  // These two modes return before the flags are read; the flags count for an import alone.
  if (mode === 'new') return say('Create & Inject Skill');
  if (mode === 'edit') return say('Save Settings');
  // Has to come before the single checks, or skipDocs alone would catch this case.
  if (skipDocs && skipSkill) return say('Import Project Only · Skip Documentation and Skills');
  if (skipDocs) return say('Import with Skills Only · Skip Documentation');
  if (skipSkill) return say('Import with Documentation Only · Skip Skills');
  return say('Import and Add Pelm Harness');
}

export function createdText({ name, project_type, target_profile = '' }: EnrichedProject): string {
  return say('Created project “{p0}” (type: {p1} · profile: {p2}) with versioned documentation.', {
    p0: name,
    p1: projectTypeName(project_type),
    p2: target_profile,
  });
}

/**
 * Takes the flags first and returns a function of the project, so a caller can fix them before
 * there is a project to name.
 */
export const importedText =
  (optOuts: OptOuts) =>
  ({ name, lang = '' }: EnrichedProject): string =>
    say('Imported existing project “{p0}” ({p1}) {p2}', {
      p0: name,
      p1: stackLabel(lang),
      p2: addedText(optOuts),
    });

function addedText({ skipDocs, skipSkill }: OptOuts): string {
  if (skipDocs && skipSkill) return say('(documentation and skills skipped; only ipc-deploy.json created).');
  if (skipDocs) return say('(documentation skipped; applicable skills and ipc-deploy.json added).');
  if (skipSkill) return say('(skills skipped; documentation and ipc-deploy.json added).');
  return say('and add versioned documentation (.agents/doc-manifest.json) and ipc-deploy.json.');
}
