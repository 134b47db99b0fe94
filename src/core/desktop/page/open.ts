/** Tells the layer's own world, which page code cannot look into, of an address that a script wants to open. */
export const OPEN_EVENT = 'desktop-open';

/** Scripts get no new window; the address goes to the application. */
export function refuseOpen(): void {
  const { canParse } = URL;
  window.open = (url) => {
    if (url && canParse(String(url), document.baseURI)) {
      const detail = new URL(url, document.baseURI).href;
      window.dispatchEvent(new CustomEvent(OPEN_EVENT, { detail }));
    }
    return null;
  };
}
