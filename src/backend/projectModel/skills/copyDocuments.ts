/*
 * Renders the documents that apply to a project into its folder and describes them in a manifest.
 * The project and its targets each become a choice, and the documents selected for all choices are
 * merged and written in layer order. Each written document adds one entry, so the manifest lists
 * what was really put in place. The style guide for desktop programs is copied apart from this,
 * and the caller has to store the manifest.
 */
import { join } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { resolveContainedDocDestination } from '../../catalog/documents/documentPlace';
import { _render_versioned_doc_markdown } from '../../catalog/documents/renderDocument';
import { inLayerOrder, selected_documents } from '../../catalog/documents/selectDocuments';
import type { DocumentLibrary } from '../../catalog/library/library';
import { get_merged_documentation_catalog } from '../../catalog/merged/documents';
import type { DocumentChoice } from '../../catalog/records';
import { backendState } from '../../context';
import { formatNowYmdHms } from '../../localTime';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import type { HarnessProject } from '../injection/harnessProject';
import { type TargetRecord, textOf } from '../manifest/targetRecord';
import { _infer_project_type, _is_desktop_target } from '../rules/projectTypes';
import { copyOver } from './copyOver';
import { DOC_MANIFEST_FILE, type DocManifest, type InstalledDocument } from './docManifest';

/**
 * Appears among the injected paths but not among the manifest's documents, as it is no part of the
 * library's selection.
 */
const STYLE_GUIDE = '.agents/ui-style-guide.md';

/** Copies the documents that apply to a project, or to one of its targets, into it. Its manifest is only answered. */
export async function _inject_versioned_doc_library(
  project: HarnessProject,
  library: DocumentLibrary,
): Promise<{ doc_manifest: DocManifest; injected_docs: string[] }> {
  const { folder, lang, stack_config, modules, project_type, target_profile } = project;
  const choices = [projectChoice(project), ...project.targets.map((target) => targetChoice(target, project))];
  const catalog = await get_merged_documentation_catalog(library);
  // The set holds a document object once, however many choices select it.
  const chosen = new Set(choices.flatMap((choice) => selected_documents(catalog, choice)));

  const documents: CopiedDocument[] = [];
  for (const document of inLayerOrder([...chosen])) {
    // A document without an allowed place is left out before it is rendered, and takes no number.
    const place = resolveContainedDocDestination(folder, document.rel_path);
    if (!place) continue;
    // Version and hash come from the same rendering as the text that is written.
    const { text, sha256, version } = await _render_versioned_doc_markdown(document, library);
    await replaceFile(place, text);
    const { doc_id, title = '', layer, updated_at = '', source_file = '', rel_path } = document;
    // Counts what was copied: if the second of three documents has no place, the other two get 1
    // and 2.
    const load_order = documents.length + 1;
    documents.push({ load_order, doc_id, title, layer, version, updated_at, source_file, rel_path, sha256 });
  }
  // The guide is copied when the project or at least one target is a desktop program, so a board
  // project with a desktop target has it too.
  const hasStyleGuide = choices.some(({ is_desktop }) => is_desktop) && (await copyStyleGuide(folder));
  return {
    doc_manifest: {
      schema_version: '1.0.0',
      loading_sequence: [...new Set(documents.map(({ layer }) => layer))],
      tech_stack: lang,
      stack_config,
      modules: [...modules],
      project_type,
      target_profile,
      updated_at: formatNowYmdHms().replace(' ', 'T'),
      documents,
    },
    injected_docs: [
      ...documents.map(({ rel_path }) => rel_path),
      ...(hasStyleGuide ? [STYLE_GUIDE] : []),
      DOC_MANIFEST_FILE,
    ],
  };
}

/**
 * The manifest's type asks for less, but these further fields are part of the same objects and
 * stay in it.
 */
interface CopiedDocument extends InstalledDocument {
  load_order: number;
  doc_id: string;
  version: string;
  updated_at: string;
  source_file: string;
  sha256: string;
}

function projectChoice(project: HarnessProject): DocumentChoice {
  const { project_type, desktop, target_profile, lang, stack_config, modules } = project;
  return { project_type, is_desktop: desktop, target_profile, lang, stack_config, modules };
}

/** A target is of its own kind; what the user chose for the project holds for it too. */
function targetChoice(target: TargetRecord, { stack_config, modules }: HarnessProject): DocumentChoice {
  // The values are matched by position, so the names and the list must keep the same order.
  const [target_profile, abi, lang, type] = [
    target.target_profile,
    target.abi,
    target.lang,
    target.project_type,
  ].map(textOf);
  // The type is inferred from all four values and not taken over as recorded. The two helpers take
  // them in different orders: the type comes first in one and last in the other.
  return {
    project_type: _infer_project_type(type, target_profile, '', abi, lang),
    is_desktop: _is_desktop_target(target_profile, '', abi, lang, type),
    target_profile: target_profile ?? '',
    lang: lang ?? '',
    stack_config,
    modules,
  };
}

async function copyStyleGuide(folder: string): Promise<boolean> {
  const source = join(backendState.ROOT, 'docs/design/ui-style-guide.md');
  const place = resolveContainedPath(folder, STYLE_GUIDE);
  // Answering false keeps the guide out of the injected paths. An identical copy that is already
  // there counts as copied.
  if (!place || !isFile(source)) return false;
  await copyOver(source, place);
  return true;
}
