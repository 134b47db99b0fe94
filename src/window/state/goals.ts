import { atom } from 'jotai';

/** The goal that every agent of the user works towards; empty when there is none. */
export const globalGoalAtom = atom('');
