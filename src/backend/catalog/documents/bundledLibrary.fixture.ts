/*
 * Serves Markdown files below the resources root as a read-only document library. manifests()
 * lists the files of each known layer and builds a manifest from the facts at their beginning.
 * text() finds nothing, so a caller such as bestText goes on to the file named by source_file.
 * save() stores nothing and reports failure.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { readFrontMatter } from '../../../shared/documents/frontMatter';
import { textList, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { rememberPerFile } from '../../paths/fileMemory';
import { listFolder } from '../../paths/listFolder';
import type { DocLibraryManifest, DocumentLibrary } from '../library/library';
import { DOC_LAYER_ORDER } from '../records';

/** A library for tests that start no tool: the documents under the resources root, read where they lie. */
export const bundledLibrary: DocumentLibrary = {
  manifests: async () => {
    // ROOT is read at each call, so a test that sets another root gets the documents of that one.
    const folder = join(backendState.ROOT, SOURCES);
    const documents = DOC_LAYER_ORDER.flatMap((layer) =>
      listFolder(join(folder, layer))
        .filter((entry) => entry.isFile() && entry.name.endsWith('.md'))
        .map(({ name }) => `${layer}/${name}`),
    );
    // Sorting by path undoes the layer order: board/z.md comes before common/a.md. A file whose
    // facts give no doc_id drops out.
    return documents
      .sort()
      .map((path) => manifestOf(path, factsOf(join(folder, path)) ?? {}))
      .filter(({ doc_id }) => doc_id !== '');
  },
  // The catalog names the files themselves.
  text: async () => undefined,
  save: async () => ({ ok: false }),
};

const SOURCES = 'docs/library';

const factsOf = rememberPerFile((file) => readFrontMatter(readFileSync(file, 'utf8')));

/** Templates lie among the documents too; only documents name themselves by an id. */
function manifestOf(path: string, facts: JsonObject): DocLibraryManifest {
  // The relative path serves twice: common/a.md has its source at docs/library/common/a.md and its
  // place in a project at .agents/docs/common/a.md.
  return {
    doc_id: trimmed(facts.doc_id),
    kind: 'doc',
    title: trimmed(facts.title),
    summary: trimmed(facts.summary),
    targeting: {
      personas: textList(facts.personas),
      project_types: textList(facts.project_types),
      boards: textList(facts.boards),
      stacks: textList(facts.stacks),
      modules: textList(facts.modules),
    },
    version: trimmed(facts.version),
    updated_at: trimmed(facts.updated_at),
    origin: { repo_source_file: `${SOURCES}/${path}` },
    install_path: `.agents/docs/${path}`,
    source: 'bundled',
  };
}
