import { atom } from 'jotai';
import type { EnrichedProject } from '../../shared/projects/records';

export type FeatureProject = Pick<EnrichedProject, 'id' | 'name' | 'path'>;

/** The project for which the dialog of a new feature is open. */
export const newFeatureProjectAtom = atom<FeatureProject | null>(null);

export const isCleanGitModalOpenAtom = atom(false);
