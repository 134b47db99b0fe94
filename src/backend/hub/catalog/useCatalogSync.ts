/*
 * Sends the two catalog requests, a sync and a download, and keeps how the last one ended for
 * whoever renders it. Both go through `ask`, which raises the busy flag, clears the old result and
 * hands the answer to the hub before the caller looks at it. The caller then turns the answer into
 * one `result`, so refusals and successes end up in the same place.
 */
import { useState } from 'react';
import { t } from '../../../shared/language';
import type { JsonObject } from '../../../shared/settings/records';
import type { Route } from '../page/backend';
import { useHub } from '../page/HubPage';

export interface CatalogSync {
  isBusy: boolean;
  /** When the server was last asked from here. */
  syncedAt: string | undefined;
  /** How the last request ended. */
  result: { ok: boolean; text: string } | undefined;
  /** Asks the resource server what it offers now. */
  run(): Promise<void>;
  /**
   * `success` words the final text; it gets the digest cut to its first 12 characters, and empty
   * texts for what the answer leaves out.
   */
  download(type: string, id: string, success: (version: string, digest: string) => string): Promise<void>;
}

export function useCatalogSync(): CatalogSync {
  const hub = useHub();
  const [isBusy, setBusy] = useState(false);
  const [syncedAt, setSyncedAt] = useState<string>();
  const [result, setResult] = useState<CatalogSync['result']>();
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
      const text = t('ui.3bacbcf8c85a');
      setResult(answer.ok ? { ok: true, text } : { ok: false, text: answer.error });
      // A refused sync leaves the earlier time standing.
      if (answer.ok) setSyncedAt(answer.catalog.last_checked);
    },
    async download(type, id, success) {
      const answer = await ask('POST /api/downloads', { type, id });
      if (!answer.ok) {
        setResult({ ok: false, text: t('ui.674939215982', { error: answer.error }) });
        return;
      }
      // An accepted download can still have failed for single projects; two of them read as "a
      // (reason), b (reason)".
      if (answer.failed_projects) {
        const projects = answer.failed_projects.map(({ id, error }) => `${id} (${error})`).join(', ');
        setResult({ ok: false, text: t('ui.207c601bcd32', { projects }) });
        return;
      }
      const { version = '', sha256 = '' } = answer.downloaded_doc ?? answer.downloaded_skill ?? {};
      setResult({ ok: true, text: success(version, sha256.slice(0, 12)) });
    },
  };
}
