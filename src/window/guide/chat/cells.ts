import { atom } from 'jotai';
import type { GuideContext } from '../../../shared/guide/chat';
import { isAutopilotOpenAtom } from '../../autopilot/state/dialog';
import { hubModalStateAtom } from '../../hub/hubLink';
import type { MascotState } from '../../identity/mascot/variants';
import { workbenchViewAtom } from '../../state/cells';
import { activeProjectAtom } from '../../state/projects/projects';
import { providerStatusAtom } from '../../state/settings';
import { guideHighlightAtom, guideSeedAtom, isToursDialogOpenAtom } from '../layers';

// What the chat remembers, also while it is closed, and what follows from that.

export interface GuideChatMessage {
  id: string;
  role: 'user' | 'assistant' | 'notice' | 'error';
  text: string;
  /** Provider and model. */
  meta?: string;
  limited?: boolean;
  /** What the guide did on the way to it, oldest first. */
  activities?: readonly string[];
}

export interface RunningTurn {
  startedAt: number;
  activities: readonly string[];
}

/** "listening": the user has begun to type, so nothing is suggested. */
export type SampleState = 'idle' | 'checking' | 'listening' | 'ready';

export const messagesAtom = atom<readonly GuideChatMessage[]>([]);
export const draftAtom = atom('');
export const turnAtom = atom<RunningTurn | null>(null);
export const memoryCountsAtom = atom({ questions: 0, notes: 0 });
export const sampleStateAtom = atom<SampleState>('idle');
export const dynamicSamplesAtom = atom<readonly string[]>([]);

export const isEmptyAtom = atom((get) => get(messagesAtom).length === 0);
export const isRunningAtom = atom((get) => get(turnAtom) !== null);
/** Undefined until the core has told. */
export const isProviderReadyAtom = atom((get) => get(providerStatusAtom)?.ready);

/** The highlighted component, while the guide waits for the user to do that step. */
export const awaitedStepAtom = atom((get) => {
  const highlight = get(guideHighlightAtom);
  const hasAnswered = get(messagesAtom).some(({ role }) => role === 'assistant');
  return highlight?.sessionId === 'guide' && hasAnswered && !get(isRunningAtom)
    ? highlight.componentId
    : null;
});

export const guideContextAtom = atom((get): GuideContext => {
  const project = get(activeProjectAtom);
  const hubModal = get(hubModalStateAtom);
  const dialogs = [
    get(isAutopilotOpenAtom) && 'autopilot',
    get(isToursDialogOpenAtom) && 'guided-tours',
    hubModal.open && `project-hub-${hubModal.mode}`,
  ];
  return {
    view: get(workbenchViewAtom),
    dialog: dialogs.find((name) => name !== false),
    projectName: project?.name,
    projectType: project?.project_type,
    ...get(guideSeedAtom),
  };
});

export const mascotStateAtom = atom((get): MascotState => {
  const samples = get(isEmptyAtom) ? get(sampleStateAtom) : 'idle';
  const lastRole = get(messagesAtom).at(-1)?.role;
  if (get(isRunningAtom) || samples === 'checking') return 'thinking';
  if (get(isProviderReadyAtom) === false) return 'approval-required';
  if (lastRole === 'error') return 'fail';
  if (get(awaitedStepAtom) || samples === 'listening') return 'waiting';
  return lastRole === 'assistant' ? 'success' : 'idle';
});
