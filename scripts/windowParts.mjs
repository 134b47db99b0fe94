// A page from a file loads no modules. So the bundler first splits the window into modules, and then makes scripts of
// them, which find each other's exports in `windowParts` (src/window/parts.ts).
import { basename } from 'node:path';
import { build } from 'esbuild';

/**
 * The scripts, and the stylesheet with what it names. Each entry becomes a script that has what the earlier ones lack;
 * so does each module that is imported only when it is needed.
 */
export async function bundleInParts({ entryPoints, outdir, ...kind }) {
  const { outputFiles, metafile } = await build({
    ...kind,
    entryPoints,
    outdir,
    write: false,
    format: 'esm',
    splitting: true,
    chunkNames: 'part-[name]-[hash]',
    metafile: true,
    sourcemap: 'external',
  });
  const modules = new Modules(outputFiles, metafile);
  const first = entryPoints.map(({ out }) => modules.place(`${out}.js`));
  const later = modules.unplaced().map((name) => ({ name, members: [name] }));
  const scripts = await Promise.all(
    [...first, ...later].map(async ({ name, members }) => {
      const { outputFiles } = await build({
        ...kind,
        stdin: { contents: exportAll(modules.neededOutside(members, name)), resolveDir: kind.absWorkingDir },
        outfile: `${outdir}/${name}`,
        write: false,
        plugins: [resolveModules(modules, members)],
        logOverride: { 'ignored-bare-import': 'silent' },
      });
      return outputFiles;
    }),
  );
  const isKept = (name) => /^main\.css/.test(name) || !/\.(js|css)(\.map)?$/.test(name);
  return [...outputFiles.filter(({ path }) => isKept(basename(path))), ...scripts.flat()];
}

class Modules {
  #texts;
  #imports;
  /** Those that are there when the window has started. */
  #placed = new Set();

  constructor(outputFiles, metafile) {
    this.#texts = new Map(outputFiles.map(({ path, text }) => [basename(path), text]));
    // A module that only brought styles along has become empty.
    const isModule = (name) => name.endsWith('.js') && this.#texts.get(name) !== '';
    this.#imports = new Map(
      Object.entries(metafile.outputs)
        .map(([path, { imports }]) => [
          basename(path),
          imports.filter(({ kind }) => kind === 'import-statement').map(({ path }) => basename(path)),
        ])
        .filter(([name]) => isModule(name))
        .map(([name, needed]) => [name, needed.filter(isModule)]),
    );
  }

  /** An entry's script: the entry, and what it needs and no earlier one has. */
  place(entry) {
    const members = this.#withNeeds(entry).filter((name) => !this.#placed.has(name));
    for (const name of members) this.#placed.add(name);
    return { name: entry, members };
  }

  unplaced() {
    return [...this.#imports.keys()].filter((name) => !this.#placed.has(name));
  }

  neededOutside(members, script) {
    const others = [...this.#imports].filter(([name]) => !members.includes(name));
    return members.filter((name) => name === script || others.some(([, needed]) => needed.includes(name)));
  }

  text(name) {
    const text = this.#texts.get(name).replace(/\bimport\("\.\/(.+?)"\)/g, (_, part) => {
      const scripts = this.#withNeeds(part).filter((needed) => !this.#placed.has(needed));
      return `loadPart(${JSON.stringify(scripts)})`;
    });
    const map = Buffer.from(this.#texts.get(`${name}.map`)).toString('base64');
    return `${text}\n//# sourceMappingURL=data:application/json;base64,${map}`;
  }

  /** The module after all that it needs. */
  #withNeeds(name) {
    return [...new Set([...this.#imports.get(name).flatMap((needed) => this.#withNeeds(needed)), name])];
  }
}

function exportAll(names) {
  const imports = names.map((name, index) => `import * as module${index} from "./${name}";`);
  const exports = names.map((name, index) => `"${name}": module${index}`);
  return `${imports.join('\n')}\nObject.assign(windowParts, { ${exports} });`;
}

/**
 * The members of a script are taken into it; all others are looked up when it runs. Where one has not been loaded, the
 * script must fail too, or it would count as loaded and never find that one.
 */
const resolveModules = (modules, members) => ({
  name: 'modules',
  setup(bundler) {
    bundler.onResolve({ filter: /^\.\/[\w-]+\.js$/ }, ({ path }) => {
      const name = basename(path);
      if (members.includes(name)) return { path: name, namespace: 'member' };
      return { path: name, namespace: 'other', sideEffects: false };
    });
    bundler.onLoad({ filter: /./, namespace: 'member' }, ({ path }) => ({ contents: modules.text(path) }));
    bundler.onLoad({ filter: /./, namespace: 'other' }, ({ path }) => ({
      contents: `
        if (!windowParts["${path}"]) throw new Error("${path} has not been loaded");
        module.exports = windowParts["${path}"];`,
    }));
  },
});
