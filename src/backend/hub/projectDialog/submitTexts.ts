/*
 * Words the submit button and the message after a project has been created or imported. For an
 * import, the two opt-outs choose between four wordings, in the button as in the message.
 */
import type { ProjectDialogMode } from '../../../shared/hubMessages';
import { t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import { stackLabel } from '../page/stacks';
import { projectTypeName } from '../projects/projectFacts';
import type { ProjectForm } from './projectForm';

type OptOuts = Pick<ProjectForm, 'skipDocs' | 'skipSkill'>;

/** Names what will be written. */
export function submitLabel(mode: ProjectDialogMode, { skipDocs, skipSkill }: OptOuts): string {
  if (mode === 'new') return t('ui.e9f7d0a4acbb');
  if (mode === 'edit') return t('ui.ec92e1dc9bb3');
  // The pair has to be tested first, since either single test would also match when both are set.
  if (skipDocs && skipSkill) return t('ui.09a032ff695b');
  if (skipDocs) return t('ui.2ed7b9994042');
  if (skipSkill) return t('ui.c3f11e94e3f6');
  return t('ui.4551e8d8aa1b');
}

/**
 * A missing profile becomes an empty string, so the placeholder has a text to take.
 */
export function createdText({ name, project_type, target_profile = '' }: EnrichedProject): string {
  return t('ui.54bcae82fcc4', {
    p0: name,
    p1: projectTypeName(project_type),
    p2: target_profile,
  });
}

/**
 * Takes its arguments in two steps: the opt-outs are known on submitting, the project only once
 * the backend has answered.
 */
export const importedText =
  (optOuts: OptOuts) =>
  ({ name, lang = '' }: EnrichedProject): string =>
    t('ui.fd7f0bba4a11', { p0: name, p1: stackLabel(lang), p2: addedText(optOuts) });

function addedText({ skipDocs, skipSkill }: OptOuts): string {
  if (skipDocs && skipSkill) return t('ui.396f16f2c882');
  if (skipDocs) return t('ui.fd61d54ac413');
  if (skipSkill) return t('ui.b8802b340058');
  return t('ui.9d48d9a068d0');
}
