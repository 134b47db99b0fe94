import { uiMessage } from '../../../shared/language/authoredText';
import type { JsonObject } from '../../../shared/settings/records';
import { refuse } from '../../refusal';
import { trimmed } from '../../requestValues';
import { changeStudioState } from '../projectStore';

export async function rename_studio_project(body: JsonObject) {
  const name = trimmed(body.name) || refuse(uiMessage('ui.14ae31664801'));
  await changeStudioState(({ projects }) => {
    const project = projects.find(({ id }) => id === body.id) ?? refuse(uiMessage('ui.6a67c98f3407'));
    project.name = name;
    if (typeof body.description === 'string') project.description = body.description.trim();
  });
  return { ok: true };
}
