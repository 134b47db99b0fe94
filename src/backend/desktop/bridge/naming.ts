export const tagOf = (element: Element) => element.tagName.toLowerCase();

/** Not `element.id`: in a form that is its field of this name. */
export const idOf = (element: Element) => element.getAttribute('id') ?? '';

export const collapsed = (text: string | null) => (text ?? '').replace(/\s+/g, ' ');

export const isPassword = (element: Element) => element.matches('input[type="password" i]');

export function classesOf(element: Element): string[] {
  return typeof element.className === 'string' ? [...element.classList] : [];
}

export function shortLabel(element: Element): string {
  const id = idOf(element);
  const byLook = [tagOf(element), ...classesOf(element).slice(0, 1)].join('.');
  return element.getAttribute('data-kest-id') || (id ? `#${id}` : byLook);
}

/** At most three steps, which end early at an element with a name of its own. */
export function selectorOf(element: Element): string {
  if (idOf(element)) return `#${idOf(element)}`;
  const steps: string[] = [];
  for (let at = element; at.parentElement && steps.length < 3; at = at.parentElement) {
    const name = at.getAttribute('data-kest-id');
    const anchor = name ? `${tagOf(at)}[data-kest-id="${name}"]` : idOf(at) && `#${idOf(at)}`;
    steps.unshift(anchor || stepAmong(at, [...at.parentElement.children]));
    if (anchor) break;
  }
  return steps.join(' > ') || tagOf(element);
}

function stepAmong(element: Element, siblings: Element[]): string {
  const alike = siblings.filter(
    (other) => other.tagName === element.tagName && !other.hasAttribute('data-kest-overlay'),
  );
  const place = alike.length > 1 ? `:nth-of-type(${alike.indexOf(element) + 1})` : '';
  return [tagOf(element), ...classesOf(element).slice(0, 2)].join('.') + place;
}
