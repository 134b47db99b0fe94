// How the built window loads what it imports only when it is needed. A page from a file loads no modules, so each such
// part is a script that leaves its exports in `windowParts`, and `loadPart` stands where the code says `import()`.

export {};

declare global {
  /** Exports by the name of their script; also those of the window's first script that others use. */
  var windowParts: Record<string, unknown>;
  /** Takes the scripts in the order in which they need each other, and gives the exports of the last one. */
  var loadPart: (scripts: string[]) => Promise<unknown>;
}

const loading = new Map<string, Promise<void>>();

globalThis.windowParts = {};
globalThis.loadPart = async (scripts) => {
  await Promise.all(scripts.map(loadOnce));
  return globalThis.windowParts[scripts.at(-1) ?? ''];
};

/** What could not be loaded is forgotten, so that the next try begins afresh. */
function loadOnce(name: string): Promise<void> {
  const isLoaded = loading.get(name) ?? loadScript(name);
  loading.set(name, isLoaded);
  isLoaded.catch(() => loading.delete(name));
  return isLoaded;
}

function loadScript(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    const finish = () => {
      script.remove();
      if (name in globalThis.windowParts) resolve();
      else reject(new Error(`${name} cannot be loaded`));
    };
    script.src = name;
    // They come at the same time and run in their order.
    script.async = false;
    script.onload = finish;
    script.onerror = finish;
    document.head.append(script);
  });
}
