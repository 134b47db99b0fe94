/*
 * Looks up panels and components of the UI catalogue and describes them for the guide's model.
 * Lookups by id go through maps built once on import, and each list or lookup for a persona passes
 * the same visibility test. The serializer resolves the filter, picks the visible panels, and
 * turns each into English text with the user's shortcuts.
 */
import type { ShortcutLabels } from '../keymap/display';
import { english } from '../language/catalogues';
import type { WorkbenchPersona } from '../persona';
import type { UiComponentDoc, UiPanelDoc } from './uiDocs';
import { UI_PANEL_DOCS } from './uiPanels';

const PANEL_MAP = new Map(UI_PANEL_DOCS.map((panel) => [panel.id, panel]));
/**
 * Components of all panels share one map, so their ids must be unique across the whole catalogue;
 * of two equal ids only the later would be found.
 */
const COMPONENT_MAP = new Map(
  UI_PANEL_DOCS.flatMap((panel) => panel.components).map((component) => [component.id, component]),
);

/** The other names of panels: short forms, and the ids of their hints. */
const PANEL_ALIASES = new Map([
  ['hub-empty', 'projects-hub'],
  ['new-project', 'hub-new-project'],
  ['import-project', 'hub-import-project'],
  ['quick-actions-first-visit', 'sidebar'],
  ['workspace-first-terminal', 'terminals'],
  ['dock-run-logs-first-visit', 'dock'],
  ['dashboard-first-visit', 'agent-dashboard'],
  ['board-doctor-first-visit', 'board-doctor'],
  ['settings-first-visit', 'settings'],
  ['autopilot-first-visit', 'status-bar'],
]);

/** Without a persona every panel is found. */
export function getUiPanelDoc(id: string, persona?: WorkbenchPersona): UiPanelDoc | null {
  // Only exact ids are found here; an alias has to go through `resolvePanelIdFromString` first.
  const panel = PANEL_MAP.get(id);
  return panel && isVisibleFor(panel, persona) ? panel : null;
}

export function getUiPanelsForPersona(persona: WorkbenchPersona): UiPanelDoc[] {
  return UI_PANEL_DOCS.filter((panel) => isVisibleFor(panel, persona));
}

/** Without a persona every component is found. */
export function getUiComponentDoc(id: string, persona?: WorkbenchPersona): UiComponentDoc | null {
  const component = COMPONENT_MAP.get(id);
  // A component also counts as hidden when its panel is, even if it names no personas itself.
  return component && isVisibleFor(component, persona) && getUiPanelDoc(component.panelId, persona)
    ? component
    : null;
}

/**
 * Looks at the components' own personas only, so the caller must have made sure that the panel
 * itself is visible.
 */
export function getUiComponentsForPersona(panel: UiPanelDoc, persona: WorkbenchPersona): UiComponentDoc[] {
  return panel.components.filter((component) => isVisibleFor(component, persona));
}

/**
 * Takes any value: null and undefined become an empty name, and blanks around a name are dropped,
 * so " hub-empty " gives "projects-hub". Real ids win over aliases. The result may be a panel that
 * the persona cannot see.
 */
export function resolvePanelIdFromString(value: unknown): string | null {
  const name = String(value ?? '').trim();
  return PANEL_MAP.has(name) ? name : (PANEL_ALIASES.get(name) ?? null);
}

/** The keys of the title and the text that a persona reads of a panel or a component. */
export function textKeysOf(doc: UiPanelDoc | UiComponentDoc, persona: WorkbenchPersona) {
  // Only panels have a `summaryKey`, which tells the two kinds of entries apart.
  const [text, armText] =
    'summaryKey' in doc ? [doc.summaryKey, doc.armSummaryKey] : [doc.descriptionKey, doc.armDescriptionKey];
  // Title and text fall back separately, so an entry may have an `arm` variant of just one of
  // them.
  return persona === 'kest-arm'
    ? { title: doc.armTitleKey ?? doc.titleKey, text: armText ?? text }
    : { title: doc.titleKey, text };
}

/** The keys that do the same as a component; empty when there are none. */
export function shortcutOf({ commands = [] }: UiComponentDoc, labels: ShortcutLabels): string {
  return commands.map(labels).filter(Boolean).join(' · ');
}

/** The catalogue as the guide's model reads it: in English, without selectors. An unknown filter is none. */
export function serializeUiCatalogForAgent(
  persona: WorkbenchPersona,
  labels: ShortcutLabels,
  panelFilter?: string,
) {
  const wanted = resolvePanelIdFromString(panelFilter);
  // A panel that is known but hidden from the persona leaves an empty list, not the whole
  // catalogue.
  const panels = getUiPanelsForPersona(persona).filter(({ id }) => !wanted || id === wanted);
  return { persona, panels: panels.map((panel) => describePanel(panel, persona, labels)) };
}

function describePanel(panel: UiPanelDoc, persona: WorkbenchPersona, labels: ShortcutLabels) {
  const { title: panelTitle, text: summary } = inEnglish(panel, persona);
  const components = getUiComponentsForPersona(panel, persona).map((component) => {
    const { id, panelId, enDescription } = component;
    // An empty shortcut is left out of the result altogether by the conditional spread below.
    const shortcut = shortcutOf(component, labels);
    const { title, text } = inEnglish(component, persona);
    return {
      id,
      panelId,
      panelTitle,
      title,
      description: enDescription ?? text,
      ...(shortcut && { shortcut }),
    };
  });
  return { id: panel.id, title: panelTitle, summary, components };
}

/**
 * Reads the English catalogue directly, so the model gets the same words whatever language the
 * window shows.
 */
function inEnglish(doc: UiPanelDoc | UiComponentDoc, persona: WorkbenchPersona) {
  const { title, text } = textKeysOf(doc, persona);
  return { title: english.messages[title], text: english.messages[text] };
}

function isVisibleFor({ personas }: UiPanelDoc | UiComponentDoc, persona?: WorkbenchPersona): boolean {
  return !persona || !personas || personas.includes(persona);
}
