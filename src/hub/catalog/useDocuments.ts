import { useAtomValue } from 'jotai';
import { useCallback, useEffect, useState } from 'react';
import type { DocumentList, LibraryDocument } from '../../shared/answers/library';
import type { EnrichedProject } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';
import type { BackendResult, Route } from '../page/backend';
import { useHub } from '../page/hubPage';
import { activeProjectAtom } from '../page/state';
import { isCategory, type Place } from './places';

/** What narrows a list; an empty text leaves it as it is. */
export interface DocumentFilter {
  search: string;
  catalog: string;
  source: string;
}

export interface DocumentQuery {
  place: Place;
  filter: DocumentFilter;
  /** Only documents for this persona; of all when there is none. */
  persona: string | undefined;
}

export interface Documents {
  answer: BackendResult<'GET /api/doc-library/resources'> | undefined;
  /** Those of the chosen section. */
  documents: LibraryDocument[];
  /** All of the library, whatever is shown of it. */
  everything: LibraryDocument[];
  counts: Partial<Record<Place, number>>;
  refresh: () => void;
}

/** The documents of one section of the library, and how many there are in the others. */
export function useDocuments({ place, filter, persona = '' }: DocumentQuery): Documents {
  const project = useAtomValue(activeProjectAtom);
  const [turn, setTurn] = useState(0);
  const all = useAnswer('GET /api/doc-library/resources', { persona }, turn);
  const recommended = useAnswer('POST /api/doc-library/recommendations', contextOf(project, persona), turn);
  const isNarrowed = isCategory(place) || Object.values(filter).some((value) => value !== '');
  const { search: q, source } = filter;
  const wanted = { persona, q, catalog: isCategory(place) ? place : filter.catalog, source };
  const found = useAnswer('GET /api/doc-library/resources', isNarrowed ? wanted : undefined, turn, TYPING_MS);

  const answer = isNarrowed ? found : place === 'active' ? recommended : all;
  const everything = itemsOf(all);
  const shown = itemsOf(answer);
  return {
    answer,
    documents: place === 'custom' ? shown.filter(isCustom) : shown,
    everything,
    counts: {
      ...(recommended?.ok && { active: recommended.items.length }),
      ...(all?.ok && { all: everything.length, custom: everything.filter(isCustom).length }),
    },
    refresh: useCallback(() => setTurn((last) => last + 1), []),
  };
}

const TYPING_MS = 200;

/** Asks again when the values change, or for a new turn. The old answer stays until the new one is there. */
function useAnswer<R extends Route>(route: R, values: JsonObject | undefined, turn: number, delay = 0) {
  const { backend } = useHub();
  const [answer, setAnswer] = useState<BackendResult<R>>();
  const question = values && JSON.stringify(values);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new turn asks again for the same
  useEffect(() => {
    if (!question) return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const next = await backend(route, JSON.parse(question));
      if (isCurrent) setAnswer(next);
    }, delay);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [backend, route, question, delay, turn]);
  return answer;
}

export const isCustom = ({ source }: LibraryDocument): boolean =>
  source === 'downloaded' || source === 'imported';

const itemsOf = (
  answer: BackendResult<'GET /api/doc-library/resources'> | undefined,
): DocumentList['items'] => (answer?.ok ? answer.items : []);

function contextOf(project: EnrichedProject | undefined, persona: string): JsonObject {
  return {
    ...(persona && { persona }),
    ...(project && {
      project_type: project.project_type ?? '',
      board: project.target_profile ?? '',
      stack: project.lang ?? '',
      modules: project.modules ?? [],
    }),
  };
}
