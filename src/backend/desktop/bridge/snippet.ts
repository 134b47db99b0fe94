/*
 * Writes a short piece of markup that shows an element between its siblings and inside its
 * parent's tags. The surroundings are made first, and the element gets the room they leave. All
 * shortening is done on copies in a separate document, so the page stays as it is. If anything
 * fails, the snippet is empty.
 */
import { DOM_SNIPPET_MAX_CHARS } from '../../../shared/inspectorMessages';
import { membersOf, page } from './members';
import { classesOf, collapsed, idOf, isPassword, tagOf } from './naming';
import { isOverlay } from './overlays';

/** An element's markup among its nearest siblings, as deep as the limit allows. */
export function snippetOf(element: Element): string {
  try {
    const { head, tail, indent } = surroundings(element);
    // The 2 stands for the line breaks before and after the element's markup.
    const frame = head.join('\n').length + tail.join('\n').length + indent.length + 2;
    const markup = markupWithin(element, DOM_SNIPPET_MAX_CHARS - frame);
    // The last cut is needed because the element gets at least 120 characters even where less room
    // is left.
    return [...head, indent + markup, ...tail].join('\n').slice(0, DOM_SNIPPET_MAX_CHARS);
  } catch {
    return '';
  }
}

function surroundings(element: Element) {
  const parent = membersOf(element).parentElement;
  if (!parent) return { head: [], tail: [], indent: '' };
  const siblings = [...membersOf(parent).children].filter((child) => !isOverlay(child));
  const before = siblings.slice(0, siblings.indexOf(element));
  const after = siblings.slice(before.length + 1);
  // With five earlier siblings, a comment counts three and the nearest two are written out.
  const counted = ({ length }: Element[], which: string) =>
    length > 2 ? [`  <!-- ${length - 2} ${which} siblings -->`] : [];
  const closing = `</${tagOf(parent)}>`;
  // A copy without children, so that cutting off the closing tag leaves just the opening one.
  const shell = inertCopy(parent, false);
  trimAttributes(shell);
  return {
    head: [
      membersOf(shell).outerHTML.slice(0, -closing.length),
      ...counted(before, 'earlier'),
      ...before.slice(-2).map(summary),
    ],
    tail: [...after.slice(0, 2).map(summary), ...counted(after, 'more'), closing],
    indent: '  ',
  };
}

function summary(element: Element): string {
  const classes = classesOf(element).slice(0, 3).join(' ');
  const attributes = (idOf(element) && ` id="${idOf(element)}"`) + (classes && ` class="${classes}"`);
  const { getAttribute, textContent } = membersOf(element);
  const text = collapsed(getAttribute('aria-label') || textContent).trim();
  return `  <${tagOf(element)}${attributes}>${cut(text, 40)}</${tagOf(element)}>`;
}

/**
 * Tries smaller depths until the markup fits. Each try needs a fresh copy, since pruning destroys
 * the one it works on.
 */
function markupWithin(element: Element, room: number): string {
  let markup = '';
  for (const depth of [3, 2, 1, 0]) {
    const copy = inertCopy(element, true);
    trimAttributes(copy);
    membersOf(copy).setAttribute('data-kest-target', 'true');
    prune(copy, depth);
    markup = membersOf(copy).outerHTML;
    if (markup.length <= room) return markup;
  }
  // The 16 leaves space for the ending of 13 characters: a room of 200 gives 184 + 13 = 197.
  return `${markup.slice(0, Math.max(120, room - 16))}… (truncated)`;
}

/** In the page's own document a copy would load its shortened addresses and run its elements' code. */
function inertCopy(element: Element, isDeep: boolean): Element {
  return page.implementation.createHTMLDocument('').importNode(element, isDeep);
}

function trimAttributes(element: Element): void {
  const { attributes, removeAttribute } = membersOf(element);
  // Keeps a password that stands in the markup out of the snippet.
  if (isPassword(element)) removeAttribute('value');
  for (const attribute of attributes) {
    attribute.value = /^data:/i.test(attribute.value) ? 'data:…' : cut(attribute.value, 96);
  }
}

function prune(parent: Element, depthLeft: number): void {
  const { childNodes, replaceChildren } = membersOf(parent);
  // An svg keeps its tag but loses its drawing. The list of child nodes is live, so the loop below
  // then finds nothing.
  if (tagOf(parent) === 'svg') replaceChildren();
  // Runs over a fixed copy of the list, as nodes are removed on the way. Comments, blank text,
  // overlays, scripts and styles go.
  for (const node of [...childNodes]) {
    if (node instanceof Text && node.data.trim()) {
      node.data = cut(collapsed(node.data), 120);
    } else if (node instanceof Element && !isOverlay(node) && !/^(script|style)$/.test(tagOf(node))) {
      trimAttributes(node);
      // At depth 0 an svg is still sent to prune, which empties it, and other elements become
      // plain text.
      if (depthLeft > 0 || tagOf(node) === 'svg') prune(node, depthLeft - 1);
      else flatten(node);
    } else {
      membersOf(parent).removeChild(node);
    }
  }
}

/**
 * A list item holding a bold "Hi" ends up with the text "Hi" and a comment that counts 1 nested
 * element. Text and count are read before the children are replaced.
 */
function flatten(element: Element): void {
  const { querySelectorAll, replaceChildren, textContent } = membersOf(element);
  const nested = querySelectorAll('*').length;
  const note = nested > 0 ? [new Comment(` ${nested} nested elements `)] : [];
  replaceChildren(collapsed(textContent).trim().slice(0, 40), ...note);
}

/**
 * The ellipsis comes on top of the limit: "abcdef" cut to 4 is "abcd…", five characters.
 */
const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most)}…` : text);
