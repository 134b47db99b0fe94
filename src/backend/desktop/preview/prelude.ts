// Runs in a page of a project before the page's own scripts. In the sandbox a mere look at these throws, and a page
// that asks for its saved theme would stay blank.

for (const name of ['localStorage', 'sessionStorage']) {
  Object.defineProperty(window, name, { value: storageInMemory(), configurable: true });
}
Object.defineProperty(document, 'cookie', { get: () => '', set: () => {}, configurable: true });
// A page that finds none does without.
Reflect.deleteProperty(Navigator.prototype, 'serviceWorker');
Reflect.deleteProperty(window, 'caches');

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
