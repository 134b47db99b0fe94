import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { sha256Text } from '../../node/digest';
import { isMissing, readIfThere } from '../../node/readIfThere';
import { replaceFileSync } from '../../node/replaceFile';
import { isSafeCatalogId } from '../../shared/documents/safeNames';
import { uiText } from '../../shared/language/authoredText';
import type { JsonValue } from '../../shared/settings/records';
import { fail } from '../failure';
import { alone } from './lock';
import { blobsOf, type DocLibraryManifest, isDigest, isManifest, type StoredFile } from './manifest';

/** A document on its way into the store. */
export interface NewDocument {
  manifest: DocLibraryManifest;
  blobs: ReadonlyMap<string, Buffer>;
}

/** It is a file's name, with an ending. */
const MAX_ID_LENGTH = 200;

export const isDocumentId = (id: string): boolean =>
  isSafeCatalogId(id) && id === id.trim() && id.length <= MAX_ID_LENGTH;

/**
 * The library's folder. A document is there exactly when its manifest is: that is written after the blobs and removed
 * before them, so a run may be killed anywhere. Writers take turns; readers wait for nobody and write nothing.
 */
export class Store {
  constructor(readonly folder: string) {}

  /** Of damaged documents too. */
  ids(): string[] {
    return namesIn(join(this.folder, 'manifests'))
      .filter((name) => name.endsWith('.json'))
      .map((name) => name.slice(0, -'.json'.length))
      .filter(isDocumentId)
      .sort();
  }

  manifests(): DocLibraryManifest[] {
    return this.ids().flatMap((id) => this.find(id) ?? []);
  }

  /** Nothing for a manifest that is missing or damaged. */
  find(id: string): DocLibraryManifest | undefined {
    const manifest = parse(readIfThere(this.manifestPath(id)));
    return isManifest(manifest) && manifest.doc_id === id ? manifest : undefined;
  }

  get(id: string): DocLibraryManifest {
    return this.find(id) ?? failForMissing(id);
  }

  manifestPath(id: string): string {
    if (!isDocumentId(id)) fail(400, 'invalid_doc_id', invalidIdText(id));
    return join(this.folder, 'manifests', `${id}.json`);
  }

  /** One file of a document, its own text unless another is named, with the manifest that it belongs to. */
  open(id: string, path?: string): { manifest: DocLibraryManifest; file: StoredFile; text: string } {
    const manifest = this.get(id);
    const file = manifest.files.find(({ rel_path }) => !path || rel_path === path);
    if (!file) fail(404, 'file_not_found', `The document '${id}' has no file '${path}'.`);
    const bytes = this.content(file);
    if (bytes) return { manifest, file, text: bytes.toString('utf8') };
    // It may have been replaced or deleted meanwhile; with the writers held up, what is missing is really lost.
    const again = this.get(id).etag === manifest.etag && this.withoutWriters(() => this.isLost(id));
    return again ? fail(500, 'document_damaged', damagedText(id)) : this.open(id, path);
  }

  /** Nothing for a blob that is missing or is not what its name says. */
  blob(digest: string): Buffer | undefined {
    try {
      const bytes = readFileSync(this.blobPath(digest));
      return sha256Text(bytes) === digest ? bytes : undefined;
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** Whether the document is listed, and cannot be read whole. */
  isLost(id: string): boolean {
    const files = this.find(id)?.files;
    return files ? !files.every((file) => this.content(file)) : existsSync(this.manifestPath(id));
  }

  withoutWriters<T>(work: () => T): T {
    return alone(join(this.folder, 'locks'), work);
  }

  /** `put` and `remove` are for the work that is done here. */
  change<T>(work: () => T): T {
    return this.withoutWriters(() => {
      const result = work();
      this.removeUnusedBlobs();
      return result;
    });
  }

  put({ manifest, blobs }: NewDocument): void {
    const path = this.manifestPath(manifest.doc_id);
    for (const [digest, bytes] of blobs) {
      if (!this.blob(digest)) replaceFileSync(this.blobPath(digest), bytes);
    }
    replaceFileSync(path, `${JSON.stringify(manifest, null, 2)}\n`);
  }

  remove(id: string): void {
    rmSync(this.manifestPath(id), { force: true });
  }

  private content(file: StoredFile): Buffer | undefined {
    const pieces = blobsOf(file).map((digest) => this.blob(digest));
    return pieces.every((piece) => piece !== undefined) ? Buffer.concat(pieces) : undefined;
  }

  private blobPath(digest: string): string {
    if (!isDigest(digest)) fail(400, 'invalid_digest', 'A digest is 64 hexadecimal digits.');
    return join(this.folder, 'blobs', 'sha256', digest);
  }

  private removeUnusedBlobs(): void {
    const manifests = this.manifests();
    // Whoever mends a damaged manifest will want its text.
    if (manifests.length < this.ids().length) return;
    const used = new Set(manifests.flatMap(({ files }) => files.flatMap(blobsOf)));
    const folder = join(this.folder, 'blobs', 'sha256');
    for (const name of namesIn(folder)) {
      if (!used.has(name)) rmSync(join(folder, name), { force: true, recursive: true });
    }
  }
}

export function failForMissing(id: string): never {
  fail(404, 'not_found', uiText('The library has no document {id}.', { id }));
}

export const invalidIdText = (id: string) =>
  uiText(
    '“{id}” cannot be a document ID. Use letters, digits, “.”, “_” and “-”, and begin with a letter or digit.',
    { id },
  );

export const damagedText = (id: string) =>
  uiText('The document {id} is damaged. Delete it, then import or restore it.', { id });

export function namesIn(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : [];
}

function parse(text: string | undefined): JsonValue {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
