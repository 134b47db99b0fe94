// What a control is called, read from attributes and labels alone: never what the user typed into a field, nor words
// of users and agents that a control shows, which carry `data-outside-text`.

const MAX_LABEL = 80;
const MAX_SECTION = 60;

const EDITABLE = '[contenteditable="true"], [contenteditable=""], [contenteditable="plaintext-only"]';
const USER_INPUT = `input, textarea, select, ${EDITABLE}, [role="textbox"], [role="combobox"], [role="searchbox"]`;
const UNREAD = `${USER_INPUT}, [data-outside-text]`;
const SECTIONS = 'section, fieldset, form, article, [role="tabpanel"], [role="region"], [role="group"]';

export function extractAccessibleLabel(element: Element): string {
  const isInput = isUserInputLikeElement(element);
  const texts = [
    resolveAriaLabelledBy(element),
    clampText(element.getAttribute('aria-label'), MAX_LABEL),
    isInput ? labelsOf(element) : readSafeLabelNodeText(element),
    isInput && element.getAttribute('type') !== 'password'
      ? clampText(element.getAttribute('placeholder') || element.getAttribute('aria-placeholder'), MAX_LABEL)
      : '',
    clampText(element.getAttribute('title'), MAX_LABEL),
    clampText(testIdOf(element) || (isInput ? element.getAttribute('name') : ''), MAX_SECTION),
  ];
  return texts.find((text) => text !== '') ?? '';
}

/** The name of the nearest part of the page that holds the element. */
export function extractSectionLabel(element: Element, root: Element): string {
  for (let part = element.parentElement; part && part !== root; part = part.parentElement) {
    if (part === document.body) break;
    if (!part.matches(SECTIONS)) continue;
    const heading = part.querySelector('h1, h2, h3, h4, legend');
    const label =
      clampText(part.getAttribute('aria-label'), MAX_SECTION) ||
      (heading && !heading.contains(element) ? clampText(readSafeLabelNodeText(heading), MAX_SECTION) : '');
    if (label) return label;
  }
  return '';
}

export const testIdOf = (element: Element): string =>
  element.getAttribute('data-testid') || element.getAttribute('data-tour-target') || '';

export function resolveAriaLabelledBy(element: Element): string {
  const ids = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? [];
  const texts = ids.map((id) => {
    const label = id && document.getElementById(id);
    return label ? readSafeLabelNodeText(label) : '';
  });
  return clampText(texts.join(' '), MAX_LABEL);
}

/** The text of an element without what is not to be read. */
export function readSafeLabelNodeText(element: Element): string {
  if (element.matches(UNREAD)) return '';
  const copy = element.cloneNode(true);
  if (copy instanceof Element) {
    for (const part of copy.querySelectorAll(UNREAD)) part.remove();
  }
  copy.normalize();
  return clampText(textsIn(copy).join(' '), MAX_LABEL);
}

/** One for each part: on the page a name and the count beside it stand apart without a blank. */
function textsIn(node: Node): string[] {
  return node.nodeType === Node.TEXT_NODE ? [node.nodeValue ?? ''] : [...node.childNodes].flatMap(textsIn);
}

export const isUserInputLikeElement = (element: Element): boolean => element.matches(USER_INPUT);

export function clampText(text: string | null | undefined, length: number): string {
  const plain = (text ?? '').replace(/\s+/g, ' ').trim();
  return plain.length > length ? `${plain.slice(0, length - 1)}…` : plain;
}

function labelsOf(element: Element): string {
  const labels = 'labels' in element && element.labels instanceof NodeList ? [...element.labels] : [];
  const texts = labels.map((label) => (label instanceof Element ? readSafeLabelNodeText(label) : ''));
  return clampText(texts.join(' '), MAX_LABEL);
}
