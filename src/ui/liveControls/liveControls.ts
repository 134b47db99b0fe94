import type { VisibleControl } from '../../shared/hubMessages';
import { inferControlRole, isControlFocusable, isDisabled, isElementVisibleForInspection } from './facts';
import { extractAccessibleLabel, extractSectionLabel, testIdOf } from './labels';

const MAX_ENTRIES = 250;

const INTERACTIVE = [
  'button',
  'a[href]',
  'input:not([type="hidden"])',
  'textarea',
  'select',
  'summary',
  ...[
    'button',
    'tab',
    'menuitem',
    'checkbox',
    'radio',
    'switch',
    'textbox',
    'searchbox',
    'combobox',
    'option',
  ].map((role) => `[role="${role}"]`),
  '[contenteditable="true"]',
  '[contenteditable=""]',
  '[contenteditable="plaintext-only"]',
].join();

export interface ScanOptions {
  /** Where the controls are, as the answer names it. */
  scope: string;
  /** Words that must all occur in what is known of a control. */
  query: string;
  limit: number;
  /** Leaves out what is not to be listed, such as the controls of an open dialog. */
  isListed?: (element: Element) => boolean;
}

/** Lists the controls that a person sees, and finds them again by the short reference that each one keeps. */
export class LiveControls {
  private readonly references = new WeakMap<Element, string>();
  /** The one that was listed last stands at the end. */
  private readonly elements = new Map<string, WeakRef<Element>>();
  private count = 0;

  constructor(private readonly prefix: 'ui' | 'iframe') {}

  scan(root: Element, { scope, query, limit, isListed = () => true }: ScanOptions) {
    const words = query.toLowerCase().split(/\s+/).filter(Boolean);
    const controls: VisibleControl[] = [];
    for (const element of root.querySelectorAll(INTERACTIVE)) {
      if (!isElementVisibleForInspection(element) || !isListed(element)) continue;
      const control = describeControl(element, root, scope);
      if (!control || !matches(control, words)) continue;
      if (controls.length >= limit) return { controls, truncated: true };
      controls.push({ ref: this.register(element), ...control });
    }
    return { controls, truncated: false };
  }

  find(reference: string): Element | undefined {
    const element = this.elements.get(reference)?.deref();
    return element && isElementVisibleForInspection(element) ? element : undefined;
  }

  private register(element: Element): string {
    const known = this.references.get(element);
    const reference = known && this.elements.delete(known) ? known : `${this.prefix}:${++this.count}`;
    this.references.set(element, reference);
    this.elements.set(reference, new WeakRef(element));
    const [oldest] = this.elements.keys();
    if (this.elements.size > MAX_ENTRIES && oldest) this.elements.delete(oldest);
    return reference;
  }
}

/** Undefined for an element that has no name at all. */
export function describeControl(
  element: Element,
  root: Element,
  scope: string,
): Omit<VisibleControl, 'ref'> | undefined {
  const testId = testIdOf(element);
  const label = extractAccessibleLabel(element) || testId;
  if (!label) return undefined;
  const section = extractSectionLabel(element, root);
  const flag = (name: string) => ({ true: true, false: false })[element.getAttribute(name) ?? ''];
  const isTicked = element instanceof HTMLInputElement && ['checkbox', 'radio'].includes(element.type);
  return {
    role: inferControlRole(element),
    label,
    scope,
    section: section || undefined,
    testId: testId || undefined,
    disabled: isDisabled(element) || undefined,
    selected: flag('aria-selected'),
    checked: isTicked ? element.checked : flag('aria-checked'),
    expanded: flag('aria-expanded'),
    focusable: isControlFocusable(element),
  };
}

function matches({ label, role, section, testId, scope }: Omit<VisibleControl, 'ref'>, words: string[]) {
  const text = [label, role, section, testId, scope].join(' ').toLowerCase();
  return words.every((word) => text.includes(word));
}
