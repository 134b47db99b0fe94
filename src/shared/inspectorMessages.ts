// What the element picker in a project's page and its host tell each other. A preview's host is the window around it,
// a desktop program's is the backend.

export const SCENARIOS = ['normal', 'alarm', 'offline', 'invalid'] as const;
export type Scenario = (typeof SCENARIOS)[number];

export const DOM_SNIPPET_MAX_CHARS = 2048;
export const UI_ERROR_MAX_CHARS = 4096;

/** On the root element of a page in which the user picks: a press there opens no link. */
export const PICKING_MARK = 'data-kest-picking';

/** From the page. A project's own code can send these too, so hosts look at each member. */
export type BridgeReport =
  | { type: 'kest-inspector:selected'; selection: UiSelection }
  | { type: 'kest-inspector:cleared' }
  | { type: 'kest-inspector:picking-left'; enabled: false }
  | { type: 'kest-inspector:ui-error'; message: string }
  | { type: 'kest-inspector:ready' };

/** To the page. */
export type BridgeCommand =
  | { type: 'kest-inspector:set-picking'; enabled: boolean }
  | { type: 'kest-inspector:show-hint'; visible: boolean }
  | { type: 'kest-inspector:clear' }
  | { type: 'kest-inspector:set-scenario'; scenario: string };

/** An element that the user has picked. */
export type UiSelection = {
  component_id: string;
  selector: string;
  tag_name: string;
  role: string;
  label: string;
  source_file: string;
  source_line: number | null;
  framework_component: string;
  /** From the element outward. */
  component_chain: string[];
  source_anchors?: SourceAnchor[];
  dom_snippet: string;
  bounds: { x: number; y: number; width: number; height: number };
  computed_styles: Record<string, string>;
  parent_layout: Record<string, string> | null;
  /** These three are added by hosts. */
  capture_mode?: 'live_desktop_window' | 'native_desktop_window' | 'web_preview';
  user_note?: string;
  scenario?: string;
};

/** Where an element around the picked one begins, in the same source file. */
export type SourceAnchor = { line: number; column: number; name: string };
