import type { WorkbenchPersona } from '../persona';

/** What the guide keeps between conversations, of both personas. Records of older files may name no persona. */
export interface GuideMemoryState {
  version: 1;
  updatedAt: number;
  /** Newest first, as the notes. */
  recentQuestions: GuideQuestionRecord[];
  notes: GuideNote[];
  /** By persona and id, such as "kest-arm|dock". */
  exploredPanels: Record<string, GuidePanelVisit>;
  highlightedComponents: Record<string, GuideComponentHighlight>;
}

export interface GuideQuestionRecord {
  id: string;
  at: number;
  persona?: WorkbenchPersona;
  source: 'ask-guide' | 'pi-guide';
  question: string;
  tourId?: string;
  panelId?: string;
  answerSummary?: string;
  highlightedComponents?: string[];
}

export const GUIDE_NOTE_CATEGORIES = ['preference', 'progress', 'question', 'goal'] as const;

export interface GuideNote {
  id: string;
  at: number;
  persona?: WorkbenchPersona;
  category: (typeof GUIDE_NOTE_CATEGORIES)[number];
  text: string;
}

export interface GuidePanelVisit {
  persona?: WorkbenchPersona;
  count: number;
  lastSeenAt: number;
}

export interface GuideComponentHighlight {
  persona?: WorkbenchPersona;
  count: number;
  lastAt: number;
}

export function emptyGuideMemory(): GuideMemoryState {
  return {
    version: 1,
    updatedAt: 0,
    recentQuestions: [],
    notes: [],
    exploredPanels: {},
    highlightedComponents: {},
  };
}
