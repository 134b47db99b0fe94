import type { HubNotice, HubRequest } from '../../shared/hubMessages';
import { isPlainObject } from '../../shared/settings/plainObjects';

/** The wire to the workbench window around this page. */
export interface WindowLink {
  /** False for a page that stands alone in a browser: it then tells nobody anything. */
  isFramed: boolean;
  tell(notice: HubNotice): void;
  /** Passes on what the window asks. Returns what ends it. */
  listen(receive: (request: HubRequest) => void): () => void;
}

export function connectToWindow(search = location.search): WindowLink {
  const origin = new URLSearchParams(search).get('keybindingParentOrigin');
  if (window.parent === window || !origin) return { isFramed: false, tell: () => {}, listen: () => () => {} };
  return {
    isFramed: true,
    // The origin of a page from a file is "null", which cannot be named as a target.
    tell: (notice) => window.parent.postMessage(notice, origin === 'null' ? '*' : origin),
    listen(receive) {
      const hear = (event: MessageEvent<unknown>) => {
        if (event.source === window.parent && event.origin === origin && isRequest(event.data)) {
          receive(event.data);
        }
      };
      window.addEventListener('message', hear);
      return () => window.removeEventListener('message', hear);
    },
  };
}

function isRequest(data: unknown): data is HubRequest {
  return isPlainObject(data) && typeof data.type === 'string';
}
