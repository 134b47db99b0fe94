import { setTimeout as wait } from 'node:timers/promises';
import { trimmed } from '../../../shared/jsonValues';
import { type DocumentLibrary, docLibraryManifestsDir } from './library';
import { runKestCliDoc } from './runTool';
import { storedManifests } from './storedManifests';
import { readLibraryDocumentRawText, saveDownloadedDocumentToLibrary } from './toolCalls';

/** How long the first answers of a new installation wait for its documents. */
const FIRST_FILL_MS = 5000;

/** The library that the tool keeps. Polls ask for its manifests, so those never depend on a run of the tool. */
export function createToolLibrary(): DocumentLibrary {
  const openings = new Map<string, Promise<unknown>>();
  return {
    async manifests() {
      const folder = docLibraryManifestsDir();
      if (!openings.has(folder)) openings.set(folder, open());
      await openings.get(folder);
      return storedManifests();
    },
    text: readLibraryDocumentRawText,
    async save(document) {
      const { ok, stored_at, status, error_code, error } = await saveDownloadedDocumentToLibrary(document);
      if (ok === true) return { ok, stored_at: trimmed(stored_at) };
      return {
        ok: false,
        status: Number(status) || undefined,
        error_code: trimmed(error_code),
        error: trimmed(error),
      };
    },
  };
}

/** Any run of the tool adds the documents that an installation or an update has brought. */
async function open(): Promise<void> {
  const isNew = storedManifests().length === 0;
  const run = runKestCliDoc(['list', '--limit', '1']);
  if (isNew) await Promise.race([run, wait(FIRST_FILL_MS, undefined, { ref: false })]);
}
