/*
 * Answers the commands that help an agent find a document: a short map, a full listing and a
 * recommendation. The map and the listing narrow the library in choose, first by project, then by
 * flags, then by search words, and give the result out in pages. The recommendation takes its
 * project from standard input instead and is not paged. Manifests are cut down to what a reader
 * needs before they go out.
 */
import { trimmed } from '../../shared/jsonValues';
import { etagOf, names } from '../intake/describe';
import { pageOf } from '../reading/pages';
import { forProject, notRuledOut, type Scope } from '../reading/scope';
import { search } from '../reading/search';
import type { DocLibraryManifest } from '../store/manifest';
import type { Call } from './call';

/** The least that an agent needs to choose a document. */
export function indexMap(call: Call) {
  const chosen = choose(call);
  const wish = call.page();
  const { items: documents, ...page } = pageOf(chosen.map(indexEntry), wish);
  // The entries no longer hold intents, concepts or etags, so the manifests behind them are
  // fetched again by position. This relies on pageOf giving an unbroken run that begins at the
  // cursor.
  const shown = chosen.slice(wish.cursor, wish.cursor + documents.length);
  const map = {
    scope: scopeOf(call),
    documents,
    task_routes: idsBy(shown, 'intents'),
    concepts: idsBy(shown, 'concepts'),
    ...page,
  };
  // The etags of the documents go in too, so that a change which the short entries do not show
  // still gives the map a new etag.
  return { etag: etagOf([map, shown.map(({ etag }) => etag)]), ...map };
}

export function list(call: Call) {
  return pageOf(choose(call).map(listEntry), call.page());
}

export function recommend(call: Call) {
  const context = call.input();
  const documents = forProject(call.store.manifests(), {
    persona: trimmed(context.persona),
    projectType: trimmed(context.project_type),
    board: trimmed(context.board),
    stacks: names(context.stacks ?? context.stack),
    modules: names(context.modules ?? context.module),
  });
  return { items: documents.map(listEntry), total: documents.length };
}

/** Each flag with what a document has of that kind. */
const FACETS: Record<string, (document: DocLibraryManifest) => string[]> = {
  kind: ({ kind }) => [kind],
  catalog: ({ catalog }) => [catalog],
  source: ({ source }) => [source],
  group: ({ groups }) => groups,
  tag: ({ tags }) => tags,
  intent: ({ guide }) => guide.intents,
  concept: ({ guide }) => guide.concepts,
};

function choose(call: Call): DocLibraryManifest[] {
  const inScope = (call.has('all') ? notRuledOut : forProject)(call.store.manifests(), scopeOf(call));
  // A flag that was given with an empty value does not filter.
  const asked = Object.entries(FACETS).filter(([flag]) => call.text(flag));
  // A document has to meet all the flags. Each value is compared whole and with its case: "--tag
  // a,b" looks for one tag named "a,b", not for two.
  const fitting = inScope.filter((document) =>
    asked.every(([flag, valuesOf]) => valuesOf(document).includes(call.text(flag))),
  );
  return search(fitting, call.text('q'));
}

/** The flags, and without "--all" what the terminal knows of its project. */
function scopeOf(call: Call): Scope {
  // A flag wins over the terminal's variable. With "--all" the variables are ignored, but flags
  // still count: "--all --board x" has the board x and no project type.
  const known = (flag: string, name: `KEST_${string}`) =>
    call.text(flag) || (call.has('all') ? '' : call.variable(name));
  return {
    persona: known('persona', 'KEST_PERSONA'),
    projectType: known('project-type', 'KEST_PROJECT_TYPE'),
    board: known('board', 'KEST_BOARD_ID'),
    stacks: names(known('stack', 'KEST_STACKS')),
    modules: names(known('module', 'KEST_MODULES')),
  };
}

function indexEntry({ doc_id, title, guide, section_count, token_estimate }: DocLibraryManifest) {
  return { doc_id, title, when_to_use: guide.when_to_use, section_count, token_estimate };
}

/**
 * Names what is left out, so a field that is added to the manifest appears in listings unless it
 * is named here as well.
 */
function listEntry({ files, headings, origin, guide, ...facts }: DocLibraryManifest) {
  return { ...facts, when_to_use: guide.when_to_use };
}

function idsBy(documents: DocLibraryManifest[], kind: 'intents' | 'concepts'): Record<string, string[]> {
  // A Map, because a plain object would find inherited members under names such as "constructor".
  // Two documents a and b with the intent "debug" give { debug: ['a', 'b'] }.
  const ids = new Map<string, string[]>();
  for (const { doc_id, guide } of documents) {
    for (const name of guide[kind]) ids.set(name, [...(ids.get(name) ?? []), doc_id]);
  }
  return Object.fromEntries(ids);
}
