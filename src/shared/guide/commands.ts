export const GUIDE_UI_SCOPES = ['auto', 'dialog', 'workbench', 'all'] as const;
export type GuideUiScope = (typeof GUIDE_UI_SCOPES)[number];

/** What the guide asks of a window. */
export type GuideUiAction =
  | { action: 'get_ui_state'; scope?: GuideUiScope; query?: string }
  | {
      action: 'highlight_component';
      /** An id of the UI catalogue, or the reference of a live control. */
      componentId: string;
      title?: string;
      message?: string;
      focus?: true;
    }
  | { action: 'clear_highlight' };

export type GuideUiCommand = GuideUiAction & { requestId: string; sessionId: string };

/** A window's one answer to a command. The guide's model reads all of it. */
export interface GuideUiCommandResult {
  requestId: string;
  ok: boolean;
  componentId?: string;
  /** Of a live control: the scope in which it was found. */
  panelId?: string;
  visible?: boolean;
  /** Only when the focus was asked for. */
  focused?: boolean;
  rect?: { x: number; y: number; width: number; height: number };
  /** The window's description of itself. */
  uiState?: object;
  error?: string;
}

/** Whether an id is the reference of a live control, and so none of the UI catalogue. */
export function isDynamicGuideTargetId(id: string): boolean {
  return /^(?:(?:ui|iframe):\d+|testid:[A-Za-z0-9._:-]{1,96})$/.test(id);
}
