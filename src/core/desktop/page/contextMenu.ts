/** Where the page has no menu of its own, the browser's is of use in text fields only. */
export function guardContextMenu(): void {
  window.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath();
    const isField = target instanceof HTMLElement && (target.isContentEditable || target.matches(FIELDS));
    if (!isField) event.preventDefault();
  });
}

const FIELDS = 'input, textarea';
