import { atom } from 'jotai';
import type { PtyStatusEvent } from '../../../shared/terminals/records';

/** A permission prompt that a terminal shows now: the one kind of question that Approve and Deny answer. */
export interface ShownPrompt {
  /** The core's number for it. The next one may ask in the same words. */
  id: number;
  /** When the window was told of it. */
  since: number;
}

/** By session id. */
export type ShownPrompts = ReadonlyMap<string, ShownPrompt>;

export const promptsAtom = atom<ShownPrompts>(new Map<string, ShownPrompt>());

export function promptsAfter(prompts: ShownPrompts, event: PtyStatusEvent): ShownPrompts {
  const { sessionId, promptId: id } = event;
  if (prompts.get(sessionId)?.id === id) return prompts;
  const others = [...prompts].filter(([asking]) => asking !== sessionId);
  return new Map(id === undefined ? others : [...others, [sessionId, { id, since: Date.now() }]]);
}
