import { atom } from 'jotai';
import type { LiveConnectionPayload, ProjectsPayload } from '../../shared/answers/projects';
import type { HubPageView, ProjectDialogMode } from '../../shared/hubMessages';
import type { EnrichedProject } from '../../shared/projects/records';

/** What the service last said; null until its first answer. */
export const payloadAtom = atom<ProjectsPayload | null>(null);
/** Why the projects could not be read the last time, if that is so. What is known of them may be old then. */
export const loadErrorAtom = atom<string | null>(null);
export const connectionAtom = atom<LiveConnectionPayload | null>(null);

export const viewAtom = atom<HubPageView>('projects');

/** The project that was last chosen, opened or created here, or named by the window. */
export const activeProjectIdAtom = atom('');

export const activeProjectAtom = atom((get) =>
  get(payloadAtom)?.projects.find(({ id }) => id === get(activeProjectIdAtom)),
);

/** The dialog that is open. Only the catalog opens further ones, over itself. */
export type OpenDialog =
  | { kind: 'project'; mode: Exclude<ProjectDialogMode, 'edit'> }
  | { kind: 'project'; mode: 'edit'; project: EnrichedProject }
  | { kind: 'modules' | 'delete' | 'runReport'; project: EnrichedProject }
  | { kind: 'settings' | 'catalog' };

export const dialogAtom = atom<OpenDialog | null>(null);

/** A remark that belongs to no place of its own: a success goes by itself, a failure stays until it is closed. */
export interface PageMessage {
  tone: 'ok' | 'err';
  text: string;
}

export const messageAtom = atom<PageMessage | null>(null);

/** What is being done with a project, or how it ended. Its card shows it. */
export type Activity =
  { state: 'working'; text: string } | { state: 'done' | 'failed'; text: string; output?: string };

export const activitiesAtom = atom<Readonly<Record<string, Activity>>>({});

/** Counts the language packs that the window has sent: all texts are drawn anew with each. */
export const languageAtom = atom(0);
