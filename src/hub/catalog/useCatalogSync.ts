/*
 * Sends the two catalog requests, a check of the server and a download, and keeps how the last one
 * ended for the caller to draw. Both go through `ask`, which marks the hook busy, hands the answer
 * to the hub and returns it; each caller then turns that answer into a result text.
 */
import { useState } from 'react';
import type { Downloaded } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import type { JsonObject } from '../../shared/settings/records';
import type { Route } from '../page/backend';
import { useHub } from '../page/hubPage';

export interface CatalogSync {
  isBusy: boolean;
  /** When the server was last asked from here. */
  syncedAt: string | undefined;
  /** How the last request ended. */
  result: { ok: boolean; text: string } | undefined;
  /** Asks the resource server what it offers now. */
  run(): Promise<void>;
  /** Without an item, all skills and tools are meant. */
  download(type: string, item?: CatalogItem): Promise<void>;
}

export interface CatalogItem {
  id: string;
  name: string;
  version: string;
}

export function useCatalogSync(): CatalogSync {
  const hub = useHub();
  const [isBusy, setBusy] = useState(false);
  const [syncedAt, setSyncedAt] = useState<string>();
  const [result, setResult] = useState<CatalogSync['result']>();
  // The old result is cleared before the request, so an earlier outcome does not stand beside a
  // running one. The answer goes to the hub whether it succeeded or not; judging `ok` is left to
  // the caller. `R` ties the answer's type to the route, which lets `run` read `catalog` and
  // `download` read `failed_projects`.
  const ask = async <R extends Extract<Route, 'POST /api/license/sync-catalog' | 'POST /api/downloads'>>(
    route: R,
    body: JsonObject,
  ) => {
    setBusy(true);
    setResult(undefined);
    const answer = await hub.backend(route, body);
    hub.adopt(answer);
    setBusy(false);
    return answer;
  };
  return {
    isBusy,
    syncedAt,
    result,
    async run() {
      const answer = await ask('POST /api/license/sync-catalog', {});
      const text = say(
        'Checked hardware profiles, versioned documentation, and AI skills / tools against the server.',
      );
      setResult(answer.ok ? { ok: true, text } : { ok: false, text: answer.error });
      // The time comes from the answer's catalog, not from the local clock, and a failed check
      // keeps the earlier one.
      if (answer.ok) setSyncedAt(answer.catalog.last_checked);
    },
    async download(type, item) {
      const answer = await ask('POST /api/downloads', { type, id: item?.id ?? 'all' });
      if (!answer.ok) {
        setResult({ ok: false, text: say('Download failed: {error}', { error: answer.error }) });
        return;
      }
      // An answer can be ok and still name projects that were not updated, so this comes before
      // the success text. An entry with id 'a' and error 'locked' reads "a (locked)".
      if (answer.failed_projects) {
        const projects = answer.failed_projects.map(({ id, error }) => `${id} (${error})`).join(', ');
        setResult({
          ok: false,
          text: say('Done, but these projects could not be updated: {projects}', { projects }),
        });
        return;
      }
      setResult({ ok: true, text: successText(answer, item) });
    },
  };
}

/**
 * The order of the checks picks the text: a document first, then a verified skill, then any skill
 * or profile, and the general sentence when the answer names none of them.
 */
function successText(answer: Downloaded, item: CatalogItem | undefined): string {
  const { downloaded_profile: profile, downloaded_doc: document, downloaded_skill: skill } = answer;
  const name = item?.name ?? '';
  if (document) {
    const { version, sha256 } = document;
    return say('Updated versioned document “{p0}” v{p1} (SHA-256: {p2}).', {
      p0: name,
      p1: version,
      p2: shortDigest(sha256),
    });
  }
  // Only a skill that the answer marks as verified gets the sentence that says so; another falls
  // through to the plain one.
  if (skill?.sha256_verified) {
    const { id, version, sha256 } = skill;
    return say('Downloaded skill {id} v{version} (SHA-256 {sha} verified).', {
      id,
      version,
      sha: shortDigest(sha256),
    });
  }
  if (skill || profile)
    return say('Downloaded {name} v{version}.', { name, version: skill?.version ?? item?.version ?? '' });
  return say('Synced the latest skills, tools, and versioned documents to all projects.');
}

const shortDigest = (sha256: string) => sha256.slice(0, 12);
