/*
 * Filters the catalog down to the documents whose conditions all fit a project, then sorts them by
 * layer.
 */
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { DocumentChoice } from '../records';
import { DOC_LAYER_ORDER, type DocCatalogEntry } from '../records';

/** The documents that apply to a project, from the general to the particular. */
export function selected_documents(
  documents: readonly DocCatalogEntry[],
  project: DocumentChoice,
): DocCatalogEntry[] {
  return inLayerOrder(documents.filter((document) => appliesTo(document, project)));
}

export function inLayerOrder(documents: readonly DocCatalogEntry[]): DocCatalogEntry[] {
  const position = ({ layer }: DocCatalogEntry) => DOC_LAYER_ORDER.indexOf(layer);
  // The sort is stable, so documents of one layer keep their catalog order.
  return documents.toSorted((a, b) => position(a) - position(b));
}

function appliesTo(document: DocCatalogEntry, project: DocumentChoice): boolean {
  const { is_desktop, lang, modules, stack_config } = project;
  // Without a target profile, a desktop project gets the desktop profile and any other project the
  // reference board.
  const profile = project.target_profile || (is_desktop ? DESKTOP_PROFILE_ID : REFERENCE_BOARD_PROFILE);
  const isForBoards = document.platform === 'arm';
  // A condition that a document leaves out does not restrict it, except project_types: without
  // that list it fits no project. An empty stacks list differs from a missing one, as it admits no
  // language.
  return (
    (document.project_types ?? []).includes(project.project_type) &&
    !(isForBoards && (is_desktop || profile === DESKTOP_PROFILE_ID)) &&
    (!document.board_id || document.board_id === profile) &&
    (!document.frontend || document.frontend === stack_config?.frontend) &&
    (!document.stacks || document.stacks.includes(lang)) &&
    (!document.module || modules.includes(document.module))
  );
}
