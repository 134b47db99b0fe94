/*
 * Turns one element of the page into the plain record that is sent out when the user selects it.
 * Source marks in the markup come first, then what the framework knows, then the default file. The
 * element is read through membersOf, so form fields with awkward names cannot stand in for its
 * members. Nothing here changes the page.
 */
import type { UiSelection } from '../../../shared/inspectorMessages';
import { frameworkFacts } from './framework';
import { membersOf } from './members';
import { collapsed, idOf, isPassword, selectorOf, shortLabel, tagOf } from './naming';
import { snippetOf } from './snippet';

const LOOK = [
  'display',
  'position',
  'color',
  'backgroundColor',
  'fontSize',
  'padding',
  'gap',
  'borderRadius',
] as const;
const LAYOUT = ['display', 'flexDirection', 'justifyContent', 'alignItems'] as const;

/** All that an agent needs to find an element in the sources. */
export function describeElement(element: Element, defaultFile: string): UiSelection {
  const framework = frameworkFacts(element);
  // A mark that is there wins even when it is no number: "12" gives 12, while "x" gives null and
  // not the framework's line.
  const line = inherited(element, 'data-kest-line');
  const { getAttribute, getBoundingClientRect, parentElement: parent } = membersOf(element);
  const { x, y, width, height } = getBoundingClientRect();
  return {
    component_id:
      getAttribute('data-kest-id') || idOf(element) || getAttribute('name') || shortLabel(element),
    selector: selectorOf(element),
    tag_name: tagOf(element),
    role: getAttribute('role') || tagOf(element),
    label: collapsed(labelOf(element)).trim().slice(0, 96),
    source_file: inherited(element, 'data-kest-file') || framework.file || defaultFile,
    source_line: line === undefined ? framework.line : Number.parseInt(line, 10) || null,
    framework_component: framework.chain[0] ?? '',
    component_chain: framework.chain,
    source_anchors: framework.anchors,
    dom_snippet: snippetOf(element),
    bounds: { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) },
    computed_styles: stylesOf(element, LOOK),
    parent_layout: parent && { tag: tagOf(parent), ...stylesOf(parent, LAYOUT) },
  };
}

/**
 * The search starts at the element itself. A missing mark becomes undefined, which the caller
 * tells apart from an empty one.
 */
function inherited(element: Element, attribute: string): string | undefined {
  const owner = membersOf(element).closest(`[${attribute}]`);
  return (owner && membersOf(owner).getAttribute(attribute)) ?? undefined;
}

/**
 * The first text that is not empty wins. A password's value is passed over, and so is the 0 that a
 * plain list item has as its value.
 */
function labelOf(element: Element): string | null {
  const members = membersOf(element);
  return (
    members.getAttribute('aria-label') ||
    members.getAttribute('placeholder') ||
    ('value' in members && !isPassword(element) && members.value ? String(members.value) : '') ||
    // biome-ignore lint/performance/useDomNodeTextContent: the label is what the user sees
    (members instanceof HTMLElement && members.innerText) ||
    members.textContent
  );
}

function stylesOf(element: Element, names: readonly (typeof LOOK | typeof LAYOUT)[number][]) {
  const styles = getComputedStyle(element);
  return Object.fromEntries(names.map((name) => [name, styles[name]]));
}
