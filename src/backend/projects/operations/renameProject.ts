/*
 * Changes a project's name, and its description if the request has one, in the store alone; folder
 * and id stay as they are.
 */
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';
import { refuse } from '../../refusal';
import { changeStudioState } from '../projectStore';

export async function rename_studio_project(body: JsonObject) {
  const name = trimmed(body.name) || refuse(uiText('Enter a project name.'));
  await changeStudioState(({ projects }) => {
    const project = projects.find(({ id }) => id === body.id) ?? refuse(uiText('Project no longer exists.'));
    project.name = name;
    // An empty text clears the description, while a missing one leaves it.
    if (typeof body.description === 'string') project.description = body.description.trim();
  });
  return { ok: true };
}
