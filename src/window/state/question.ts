import { atom } from 'jotai';

/** Something that the user has to agree to before it is done. */
export interface Question {
  title: string;
  text: string;
  /** What the button says that agrees. */
  agree: string;
  onAgree: () => void;
}

/** The question that stands open; null while there is none. */
export const questionAtom = atom<Question | null>(null);
