/*
 * Draws one folder at a time in an overlay and posts what the user does there. Clicking a folder
 * posts `browse` and leaves the dialog open; a later call of `showChooser` with another view draws
 * the new folder. A file, the form's submission, Cancel and Escape all end in `finish`, which
 * closes the overlay and posts `chosen`, null when cancelled.
 */
import { element, Overlay } from './overlay';
import type { ChooserView, Post } from './types';

/**
 * Shared with the key handler of the overlay, which is made once, while each view brings its own
 * `post`.
 */
let finish: (chosen: string | null) => void = () => {};
const overlay = new Overlay((event) => {
  if (event.key === 'Escape') finish(null);
  return true;
});

/** Lets the user walk through folders, for systems that have no dialog of their own; null closes it. */
export function showChooser(view: ChooserView | null, post: Post): void {
  if (!view) {
    // Closing from outside posts no answer, unlike `finish(null)`.
    overlay.close();
    return;
  }
  finish = (chosen) => {
    overlay.close();
    post({ chosen });
  };
  const path = element('input', { value: view.folder, spellcheck: false });
  const choose = element('button', { className: 'main', type: 'submit', textContent: view.labels.choose });
  const cancel = element('button', { type: 'button', textContent: view.labels.cancel });
  cancel.onclick = () => finish(null);
  const dialog = element('form', { className: 'panel dialog', role: 'dialog', ariaLabel: view.title });
  dialog.append(element('h1', { textContent: view.title }), path, entryList(view, post));
  dialog.append(element('footer', {}, cancel, choose));
  dialog.onsubmit = (event) => {
    // Otherwise the browser would submit the form and navigate the page away.
    event.preventDefault();
    // The path as it stands in the field, so a typed one counts as well as the folder shown.
    finish(path.value);
  };
  overlay.show(STYLE, element('div', { className: 'backdrop' }), dialog);
  path.focus();
}

function entryList(view: ChooserView, post: Post): HTMLElement {
  // Comes first in the list and is treated like any folder: it reads "../" and browses to the
  // parent.
  const up = { name: '..', path: view.parent, isFolder: true };
  const list = element('div', { className: 'entries' });
  for (const { name, path, isFolder } of [up, ...view.entries]) {
    const button = element('button', { type: 'button', textContent: isFolder ? `${name}/` : name });
    button.onclick = () => (isFolder ? post({ browse: path }) : finish(path));
    list.append(button);
  }
  return list;
}

const STYLE = `
  .backdrop { position: fixed; inset: 0; background: rgb(0 0 0 / 30%); }
  .dialog {
    position: fixed; inset: 0; margin: auto; width: min(560px, 90vw); height: min(520px, 85vh);
    display: flex; flex-direction: column; gap: 12px; padding: 18px;
  }
  h1 { margin: 0; font-size: 15px; font-weight: 600; }
  input {
    font: inherit; color: inherit; background: none; padding: 7px 9px;
    border: 1px solid light-dark(#c9cdd4, #4a4f58); border-radius: 6px;
  }
  input:focus { outline: 2px solid #2f6fde; outline-offset: -1px; }
  .entries { flex: 1; overflow: auto; display: grid; align-content: start; }
  footer { display: flex; justify-content: end; gap: 8px; }
  footer button { padding: 6px 16px; border: 1px solid light-dark(#c9cdd4, #4a4f58); }
  footer .main { color: #fff; background: #2f6fde; border-color: transparent; }
  footer .main:enabled:is(:hover, :focus-visible) { background: #245cc0; }
`;
