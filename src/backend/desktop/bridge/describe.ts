import type { UiSelection } from '../../../shared/inspectorMessages';
import { frameworkFacts } from './framework';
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
  const line = inherited(element, 'data-kest-line');
  const { x, y, width, height } = element.getBoundingClientRect();
  const parent = element.parentElement;
  return {
    component_id:
      element.getAttribute('data-kest-id') ||
      idOf(element) ||
      element.getAttribute('name') ||
      shortLabel(element),
    selector: selectorOf(element),
    tag_name: tagOf(element),
    role: element.getAttribute('role') || tagOf(element),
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

function inherited(element: Element, attribute: string): string | undefined {
  return element.closest(`[${attribute}]`)?.getAttribute(attribute) ?? undefined;
}

function labelOf(element: Element): string | null {
  return (
    element.getAttribute('aria-label') ||
    element.getAttribute('placeholder') ||
    ('value' in element && !isPassword(element) && element.value ? String(element.value) : '') ||
    // biome-ignore lint/performance/useDomNodeTextContent: the label is what the user sees
    (element instanceof HTMLElement && element.innerText) ||
    element.textContent
  );
}

function stylesOf(element: Element, names: readonly (typeof LOOK | typeof LAYOUT)[number][]) {
  const styles = getComputedStyle(element);
  return Object.fromEntries(names.map((name) => [name, styles[name]]));
}
