import { atom, type createStore } from 'jotai';
import type { FileProblem } from '../../shared/settings/fileProblems';

/** A short remark on something that did not happen as asked, shown at the foot of the stage. */
export interface Notice {
  text: string;
  at: number;
}

export const noticeAtom = atom<Notice | null>(null);

export function showNotice(store: ReturnType<typeof createStore>, text: string): void {
  store.set(noticeAtom, { text, at: Date.now() });
}

/** What the core has found wrong with its files; each stays in sight until it is mended or dismissed. */
export const fileProblemsAtom = atom<FileProblem[]>([]);
