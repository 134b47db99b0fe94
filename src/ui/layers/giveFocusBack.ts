/**
 * A control that is turned off while it has the focus loses it, and the keys would go nowhere. Once it can be used
 * again it has the focus back, unless the user has gone on to something else. Returns what ends this.
 */
export function giveFocusBack(dialog: HTMLElement): () => void {
  let owner: HTMLElement | null = null;
  const giveBack = () => {
    // The keyboard may be in another frame by now. It comes back with a "focus".
    if (!owner || owner.matches(':disabled') || !document.hasFocus()) return;
    if (document.activeElement === document.body) owner.focus({ preventScroll: true });
    owner = null;
  };
  const observer = new MutationObserver(() => {
    // In an open drop-down list the focus is on one of its options.
    const disabled = document.activeElement?.closest<HTMLElement>(':disabled:not(option)');
    if (disabled && dialog.contains(disabled)) owner = disabled;
    else giveBack();
  });
  observer.observe(dialog, { subtree: true, attributeFilter: ['disabled'] });
  window.addEventListener('focus', giveBack);
  return () => {
    observer.disconnect();
    window.removeEventListener('focus', giveBack);
  };
}
