/*
 * Loads the documents for one place of the library and asks again when the place, the filter, the
 * persona or the active project changes. Each change waits out a short delay, then asks either for
 * recommendations or for a filtered list. The answer stays in state until a newer one replaces it,
 * and the place decides which of its items are shown.
 */
import { useAtomValue } from 'jotai';
import { useCallback, useEffect, useState } from 'react';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import type { Answer } from '../page/backend';
import { useHub } from '../page/HubPage';
import { activeProjectAtom } from '../page/state';
import type { DocumentList, LibraryDocument } from './answers';
import { isCategory, type Place } from './places';

/** What narrows a list; an empty text leaves it as it is. */
export interface DocumentFilter {
  search: string;
  catalog: string;
  source: string;
}

export interface DocumentQuery {
  place: Place;
  /**
   * The effect compares this by identity, so keep the same object while its texts are the same; a
   * new one at each render would ask again after each answer.
   */
  filter: DocumentFilter;
  /** Only documents for this persona; of all when there is none. */
  persona: string | undefined;
}

const TYPING_MS = 200;

export interface Documents {
  answer: Answer<'GET /api/doc-library/resources'> | undefined;
  documents: LibraryDocument[];
  refresh: () => void;
}

/** The documents of one section of the library. Old ones stay until the new ones are there. */
export function useDocuments({ place, filter, persona }: DocumentQuery): Documents {
  const { backend } = useHub();
  const project = useAtomValue(activeProjectAtom);
  const [answer, setAnswer] = useState<Documents['answer']>();
  // Counts the calls of `refresh`; its value means nothing, but a change makes the effect run
  // again.
  const [turn, setTurn] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new turn asks again for the same
  useEffect(() => {
    if (place === 'server') return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const next =
        place === 'active' && !isNarrowed(filter)
          ? await backend('POST /api/doc-library/recommendations', contextOf(project, persona))
          : await backend('GET /api/doc-library/resources', {
              persona: persona ?? '',
              q: filter.search,
              catalog: isCategory(place) ? place : filter.catalog,
              source: filter.source,
            });
      // Clearing the timer cannot stop a request that is already under way, so a late answer to an
      // older query is dropped here.
      if (isCurrent) setAnswer(next);
    }, TYPING_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [backend, place, filter, persona, project, turn]);
  return {
    answer,
    documents: answer?.ok ? shownIn(place, answer) : [],
    refresh: useCallback(() => setTurn((last) => last + 1), []),
  };
}

/**
 * One filled text is enough, and a single space counts as filled.
 */
const isNarrowed = (filter: DocumentFilter) => Object.values(filter).some((value) => value !== '');

export const isCustom = ({ source }: LibraryDocument): boolean =>
  source === 'downloaded' || source === 'imported';

const shownIn = (place: Place, { items }: DocumentList): LibraryDocument[] =>
  place === 'custom' ? items.filter(isCustom) : items;

/**
 * Without a persona or a project its keys are left out altogether; a project that lacks a value
 * sends an empty text or list.
 */
function contextOf(project: EnrichedProject | undefined, persona: string | undefined): JsonObject {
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
