import type { MessagePlace } from '../language/messages';
import type { WorkbenchPersona } from '../persona';

/** Where the user is while asking. */
export interface GuideContext {
  view?: string;
  /** The panel from whose overview the chat was opened. */
  panelId?: string;
  dialog?: string;
  tourId?: string;
  projectName?: string;
  projectType?: string;
}

/** The persona is always that of the window which asks, whatever it says. */
export interface GuideSamplesRequest {
  locale: string;
  context?: GuideContext;
}

export interface GuideChatRequest extends GuideSamplesRequest {
  text: string;
}

export type GuideChatResult =
  | {
      ok: true;
      answer: string;
      provider: string;
      model: string;
      steps?: number;
      /** The steps were used up before the model had finished. */
      stoppedEarly?: true;
      /** The model takes no tools, so it has answered without the manual and cannot point. */
      limited?: true;
    }
  /** `error` is "busy" while an answer for this persona is under way. */
  | { ok: false; error: string; stopped?: true; provider?: string; model?: string };

export type GuideSamplesResult =
  { ok: true; samples: string[] } | { ok: false; error: string; stopped?: true };

/** A tool call of the guide has ended. */
export interface GuideProgressEvent {
  persona: WorkbenchPersona;
  activity: string;
  _kestMessages?: MessagePlace[];
}

/** What the window tells the guide when the user has done the highlighted step. */
export function stepMessage(componentId: string): string {
  return `[user completed step: ${componentId}]`;
}

export function isStepMessage(text: string): boolean {
  return /^\[user completed step: [^\]]*\]$/.test(text);
}
