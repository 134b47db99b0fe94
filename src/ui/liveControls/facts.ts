// What an element is for a person who looks at the page and uses it.

const GUIDE_LAYERS =
  '[data-top-layer-guide="true"], .pi-highlight-root, .guide-chat-portal-host, .guide-highlight-portal-host';
const HIDDEN = '[hidden], [aria-hidden="true"], [inert], dialog:not([open])';
const SMALLEST = 6;

export function isElementVisibleForInspection(element: Element): boolean {
  if (!element.isConnected || element.closest(`${GUIDE_LAYERS}, ${HIDDEN}`)) return false;
  const { width, height } = element.getBoundingClientRect();
  if (width < SMALLEST || height < SMALLEST) return false;
  const { display, visibility, opacity } = getComputedStyle(element);
  return display !== 'none' && visibility !== 'hidden' && opacity !== '0';
}

const INPUT_ROLES: Record<string, string> = {
  checkbox: 'checkbox',
  radio: 'radio',
  submit: 'button',
  button: 'button',
  reset: 'button',
  search: 'searchbox',
  range: 'slider',
};
const ELEMENT_ROLES: Record<string, string> = { a: 'link', summary: 'button' };

export function inferControlRole(element: Element): string {
  const role = element.getAttribute('role')?.trim().toLowerCase();
  if (role) return role;
  if (element instanceof HTMLInputElement) return INPUT_ROLES[element.type] ?? 'textbox';
  if (element instanceof HTMLElement && element.isContentEditable) return 'textbox';
  const name = element.localName;
  return ELEMENT_ROLES[name] ?? name;
}

const FOCUSABLE =
  'button, input, textarea, select, summary, a[href], [contenteditable]:not([contenteditable="false"]), [tabindex]:not([tabindex="-1"])';

export const isDisabled = (element: Element): boolean =>
  element.matches(':disabled') || element.getAttribute('aria-disabled') === 'true';

export const isControlFocusable = (element: Element): boolean =>
  element.matches(FOCUSABLE) && !isDisabled(element);

/** What takes the keyboard inside an element and can be seen, in the order of the page. */
export function getFocusableElements(root: Element | null): HTMLElement[] {
  const parts = [...(root?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])];
  return parts.filter((part) => !isDisabled(part) && isElementVisibleForInspection(part));
}

/** Gives the focus to the element, or to the first part of it that can take it. */
export function focusTargetElement(element: Element): boolean {
  const target = isControlFocusable(element) ? element : getFocusableElements(element)[0];
  if (!(target instanceof HTMLElement)) return false;
  target.focus();
  return target.contains(document.activeElement);
}
