import { atom, type createStore } from 'jotai';

/** A short remark on something that did not happen as asked, shown at the foot of the stage. */
export interface Notice {
  text: string;
  at: number;
}

export const noticeAtom = atom<Notice | null>(null);

export function showNotice(store: ReturnType<typeof createStore>, text: string): void {
  store.set(noticeAtom, { text, at: Date.now() });
}
