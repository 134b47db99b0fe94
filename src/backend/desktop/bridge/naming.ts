/*
 * Gives elements the names by which people and selectors find them. The small readers go through
 * membersOf and are shared by the labels, the selectors and the snippets. A selector is built from
 * the element outward and is later used to find an equal element after the page has been redrawn.
 */
import { membersOf, outwardFrom } from './members';

export const tagOf = (element: Element) => membersOf(element).tagName.toLowerCase();

export const idOf = (element: Element) => membersOf(element).getAttribute('id') ?? '';

export const collapsed = (text: string | null) => (text ?? '').replace(/\s+/g, ' ');

export const isPassword = (element: Element) => membersOf(element).matches('input[type="password" i]');

export function classesOf(element: Element): string[] {
  const { className, classList } = membersOf(element);
  // On SVG elements className is an object and no string; these count as having no classes.
  return typeof className === 'string' ? [...classList] : [];
}

export function shortLabel(element: Element): string {
  const id = idOf(element);
  const byLook = [tagOf(element), ...classesOf(element).slice(0, 1)].join('.');
  return membersOf(element).getAttribute('data-kest-id') || (id ? `#${id}` : byLook);
}

/** At most three steps, which end early at an element with a name of its own. */
export function selectorOf(element: Element): string {
  if (idOf(element)) return `#${idOf(element)}`;
  const steps: string[] = [];
  // The second li.item in a list with the id "list" gives "#list > li.item:nth-of-type(2)": the
  // list's id ends the walk.
  for (const at of outwardFrom(element, 2)) {
    const { parentElement, getAttribute } = membersOf(at);
    if (!parentElement) break;
    const name = getAttribute('data-kest-id');
    const anchor = name ? `${tagOf(at)}[data-kest-id="${name}"]` : idOf(at) && `#${idOf(at)}`;
    steps.unshift(anchor || stepAmong(at, [...membersOf(parentElement).children]));
    if (anchor) break;
  }
  return steps.join(' > ') || tagOf(element);
}

/**
 * A place is added where siblings share the tag. Overlays do not count, so a lone div in the body
 * stays without a number.
 */
function stepAmong(element: Element, siblings: Element[]): string {
  const alike = siblings.filter(
    (other) => tagOf(other) === tagOf(element) && !membersOf(other).hasAttribute('data-kest-overlay'),
  );
  const place = alike.length > 1 ? `:nth-of-type(${alike.indexOf(element) + 1})` : '';
  return [tagOf(element), ...classesOf(element).slice(0, 2)].join('.') + place;
}
