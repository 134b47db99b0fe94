import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { sha256Text } from '../../node/digest';
import { readIfThere } from '../../node/readIfThere';
import { replaceFileSync } from '../../node/replaceFile';
import { readFrontMatter } from '../../shared/documents/frontMatter';
import { trimmed } from '../../shared/jsonValues';
import { describe } from '../intake/describe';
import { PRODUCT_CATALOG } from './manifest';
import { failForMissing, isDocumentId, type NewDocument, namesIn, type Store } from './store';

const SOURCES = 'docs/library';
const MANUALS = 'manual/';

/** Keeps the documents that come with the application in the store, but for those that the user has deleted. */
export class Seeds {
  constructor(
    private readonly store: Store,
    /** The application's resources; empty when the tool was not told. */
    private readonly root: string,
  ) {}

  /** Does nothing, and writes nothing, while the sources are those of the last time. */
  keepUp(): void {
    const sources = this.sources();
    if (sources.length === 0) return;
    const state = sha256Text(sources.map((path) => this.stateOf(path)).join('\n'));
    const stateFile = join(this.store.folder, 'seeded-from');
    if (readIfThere(stateFile) === state) return;
    this.store.change(() => {
      if (readIfThere(stateFile) === state) return;
      this.update(this.documents());
      replaceFileSync(stateFile, state);
    });
  }

  /** Brings back the deleted ones; with `overwrite` also those that something else has taken the place of. */
  restore(overwrite: boolean): { seeded: string[]; skipped: string[] } {
    const { store } = this;
    return store.change(() => {
      const seeded: string[] = [];
      const skipped: string[] = [];
      for (const document of this.documents()) {
        const id = document.manifest.doc_id;
        const isKept = !overwrite && store.find(id) && !store.isLost(id);
        if (!isKept) store.put(document);
        rmSync(this.deletionMark(id), { force: true });
        (isKept ? skipped : seeded).push(id);
      }
      return { seeded, skipped };
    });
  }

  /** Removes any document so that it does not come back by itself. */
  removeForGood(id: string): void {
    const manifest = this.store.manifestPath(id);
    this.store.change(() => {
      if (!existsSync(manifest)) failForMissing(id);
      const isSeed = this.documents().some((seed) => seed.manifest.doc_id === id);
      if (isSeed) replaceFileSync(this.deletionMark(id), '');
      this.store.remove(id);
    });
  }

  /** What was imported or downloaded under a seed's id stays as it is. */
  private update(seeds: NewDocument[]): void {
    const { store } = this;
    for (const seed of seeds) {
      const { doc_id: id, etag } = seed.manifest;
      const kept = store.find(id);
      const isDue = kept
        ? kept.source === 'bundled' && kept.etag !== etag
        : !existsSync(this.deletionMark(id));
      if (isDue) store.put(seed);
    }
    const current = new Set(seeds.map(({ manifest }) => manifest.doc_id));
    for (const { doc_id, source } of store.manifests()) {
      if (source === 'bundled' && !current.has(doc_id)) store.remove(doc_id);
    }
  }

  /** Templates lie among the documents too; only documents name themselves by an id. */
  private documents(): NewDocument[] {
    return this.sources().flatMap((path) => {
      const text = readFileSync(join(this.root, SOURCES, path), 'utf8');
      const facts = readFrontMatter(text);
      if (!isDocumentId(trimmed(facts.doc_id))) return [];
      return describe({
        facts: { ...facts, ...(path.startsWith(MANUALS) && { catalog: PRODUCT_CATALOG }) },
        files: [{ rel_path: path.slice(path.indexOf('/') + 1), text }],
        source: 'bundled',
        badges: ['kestVerified'],
        origin: { repo_source_file: `${SOURCES}/${path}` },
        installPath: `.agents/docs/${path}`,
      });
    });
  }

  /** The Markdown files in the folder of each layer, as "layer/name.md". */
  private sources(): string[] {
    const folder = join(this.root, SOURCES);
    if (this.root === '' || !existsSync(folder)) return [];
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .flatMap((layer) => namesIn(join(folder, layer.name)).map((name) => `${layer.name}/${name}`))
      .filter((path) => /\/[^.].*\.md$/.test(path))
      .sort();
  }

  private stateOf(path: string): string {
    const { size, mtimeMs } = statSync(join(this.root, SOURCES, path));
    return `${path} ${size} ${mtimeMs}`;
  }

  private deletionMark(id: string): string {
    return join(this.store.folder, 'deleted', id);
  }
}
