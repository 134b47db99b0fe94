import { atom } from 'jotai';
import type { AgentType } from '../../../shared/terminals/records';

/** What the dialog for a new terminal starts with. */
export interface NewSessionPreset {
  agentType?: AgentType;
  projectId?: string;
}

/** Null while the dialog is closed. */
export const newSessionPresetAtom = atom<NewSessionPreset | null>(null);
