import type { KeymapConfiguration, KeymapPageMessage } from './keymap/embeddedMessages';
import type { LanguagePack } from './language/messages';
import type { EnrichedProject } from './projects/records';

// What a window and the hub page in its frame tell each other. Each side checks the sender before it reads.

export type HubPageView = 'projects' | 'setup';
/** The dialogs that the window can open in the hub page. */
export type HubDialog = 'add-project' | 'import-project';
export type ProjectDialogMode = 'new' | 'import' | 'edit';

/** From the window to the hub page. */
export type HubRequest =
  | { type: 'torvane:switch-view'; view: HubPageView; projectId: string; openModal?: HubDialog }
  | { type: 'torvane:refresh-projects' }
  | { type: 'torvane:close-modal'; modal: 'add-project' }
  | { type: 'torvane:folder-picked'; requestId: string; path: string }
  | { type: 'torvane:language-pack'; pack: LanguagePack }
  | KeymapConfiguration
  | { type: 'kest:guide-scan-controls'; requestId: string; query: string; limit: number }
  | {
      type: 'kest:tour-measure-request';
      requestId: string;
      selector: string;
      ref?: string;
      scrollIntoView: boolean;
      focus?: true;
    };

/** From the hub page to the window. `projects` is always the whole list, of both personas. */
export type HubNotice =
  /** The page has loaded; `href` is its full address. */
  | { type: 'torvane:hub-ready'; href: string }
  | { type: 'torvane:request-language-pack' }
  | { type: 'torvane:open-panel-guide'; panel: string }
  | { type: 'torvane:project-dialog-state'; open: boolean; mode: ProjectDialogMode }
  | { type: 'torvane:identify-stack'; projectId: string }
  | { type: 'torvane:project-settings-closed'; projects?: EnrichedProject[] }
  | { type: 'torvane:select-project'; project: EnrichedProject }
  | { type: 'torvane:open-board-doctor'; project: EnrichedProject }
  /** Without a project, the window opens the one that is active there. */
  | { type: 'torvane:open-coding-workspace'; project?: EnrichedProject }
  | { type: 'torvane:project-created'; project: EnrichedProject; projects?: EnrichedProject[] }
  | { type: 'torvane:project-updated'; project?: EnrichedProject; projects?: EnrichedProject[] }
  | { type: 'torvane:project-deleted'; deletedProjectId: string; projects?: EnrichedProject[] }
  /** The project stays. */
  | { type: 'torvane:end-terminals'; projectId: string }
  | { type: 'torvane:navigate-stage'; stage: 'projects' | 'doctor' | 'terminals' }
  | { type: 'torvane:pick-folder'; requestId: string }
  | { type: 'torvane:open-agent-terminal'; project: EnrichedProject; agentType: string }
  | KeymapPageMessage
  | { type: 'torvane:hub-scroll' }
  | {
      type: 'kest:guide-scan-controls-result';
      requestId: string;
      controls: VisibleControl[];
      /** "iframe", or "iframe:dialog:" and an element id while a dialog of the page is open. */
      scope: string;
      truncated: boolean;
    }
  | { type: 'kest:tour-measure-rect'; requestId: string; rect?: MeasuredRect; focused?: boolean };

/** A control that a person sees and can use, as the guide knows it. */
export interface VisibleControl {
  ref: string;
  role: string;
  label: string;
  scope: string;
  section?: string;
  testId?: string;
  disabled?: true;
  selected?: boolean;
  checked?: boolean;
  expanded?: boolean;
  focusable: boolean;
}

/** In pixels of the hub page's own viewport. */
export interface MeasuredRect {
  left: number;
  top: number;
  width: number;
  height: number;
  radius?: number;
}
