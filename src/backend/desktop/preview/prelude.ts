// Runs in a built page before the page's own scripts.

keepEarlyErrors();
followPlaces();
standInForStorage();

/** The picker comes last in the page, and tells of what has failed before it. */
function keepEarlyErrors(): void {
  window.__KEST_EARLY_ERRORS__ = [];
  window.addEventListener('error', (event) => window.__KEST_EARLY_ERRORS__?.push(event));
}

/** Under the base element a link to a place in the page would leave the page. */
function followPlaces(): void {
  window.addEventListener('click', (event) => {
    if (!(event.target instanceof Element)) return;
    const place = event.target.closest('a[href^="#"], area[href^="#"]')?.getAttribute('href');
    if (!place || event.defaultPrevented) return;
    event.preventDefault();
    location.hash = place;
  });
}

/** In the sandbox a mere look at these throws, and a page that asks for its saved theme would stay blank. */
function standInForStorage(): void {
  for (const name of ['localStorage', 'sessionStorage']) {
    Object.defineProperty(window, name, { value: storageInMemory(), configurable: true });
  }
  Object.defineProperty(document, 'cookie', { get: () => '', set: () => {}, configurable: true });
}

/** Its items are its own members, as with the real one. They last until the page is loaded again. */
function storageInMemory(): Storage {
  const items = Object.create({
    get length() {
      return Object.keys(items).length;
    },
    key: (index: number) => Object.keys(items)[index] ?? null,
    getItem: (key: string) => (Object.hasOwn(items, key) ? String(items[key]) : null),
    setItem: (key: string, value: unknown) => void Reflect.set(items, key, String(value)),
    removeItem: (key: string) => void Reflect.deleteProperty(items, key),
    clear: () => {
      for (const key of Object.keys(items)) delete items[key];
    },
  });
  return items;
}

export {};
