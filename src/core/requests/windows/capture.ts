/*
 * Takes pictures of the calling window's page or of other screens and windows, and answers with
 * base64 PNG data. For the page, the requested rectangle is clamped to the content before capture.
 * For the rest, eligible sources are listed, matched against an id or title hint, and the match is
 * captured. Each handler catches errors and turns them into an `ok: false` answer.
 */
import type { CaptureResult, CaptureSource } from '../../../shared/contract/records';
import { errorText } from '../../../shared/errorText';
import { textOf } from '../../../shared/jsonValues';
import type { RequestHandlers } from '../../app/requests';
import { matchNativeCaptureSource } from '../../app/windows/captureMatching';
import type { Bounds, Capturable, Desktop, Picture } from '../../desktop/types';

const MAX_WIDTH = 1280;
const MAX_SIZE = { width: 1280, height: 800 };

export function captureRequests(desktop: Pick<Desktop, 'captureSources' | 'windows'>) {
  return {
    capturePreviewRect: async ({ window }, rect) => {
      try {
        // The size is read for each request because the clamping depends on how large the page is
        // now. A rectangle wholly outside throws here and is answered by the catch below.
        const area = clampToContent(rect, await window.contentSize());
        return pictureOf(await window.capture(area, MAX_WIDTH));
      } catch (error) {
        return { ok: false, error: errorText(error) };
      }
    },
    listNativeCaptureSources: async () => {
      try {
        return { ok: true, sources: (await eligibleSources(desktop)).map(describe) };
      } catch (error) {
        return { ok: false, sources: [], error: errorText(error) };
      }
    },
    captureNativeAppWindow: async (_caller, options) => {
      try {
        // The capturable objects are kept next to their plain descriptions: the descriptions go to
        // the matcher and the page, while `capture` exists only on the originals.
        const found = await eligibleSources(desktop);
        const sources = found.map(describe);
        const match = matchNativeCaptureSource(sources, {
          sourceId: textOf(options?.sourceId),
          titleHint: textOf(options?.titleHint),
        });
        // When the match is not settled, the sources go back with the request for a selection, and
        // the page can ask again with a `sourceId`.
        if (match.requiresSelection) {
          return { ok: false, requiresSelection: true, sources, error: match.error };
        }
        // Goes from the matched id back to the object that can be captured; no such id leaves
        // `source` undefined and ends in the thumbnail error below.
        const source = found.find(({ id }) => id === match.matchedId);
        const picture = await source?.capture(MAX_SIZE);
        if (!source || !picture) return { ok: false, sources, error: EMPTY_THUMBNAIL };
        const { id, name, kind } = describe(source);
        return { ...pictureOf(picture), sourceId: id, sourceTitle: name, sourceKind: kind, sources };
      } catch (error) {
        return { ok: false, error: errorText(error) };
      }
    },
  } satisfies RequestHandlers;
}

const EMPTY_THUMBNAIL =
  'Captured window thumbnail is empty. Ensure the application window is visible and OS screen-recording permission is granted.';

/** What can be captured besides the workbench itself. */
async function eligibleSources(desktop: Pick<Desktop, 'captureSources' | 'windows'>): Promise<Capturable[]> {
  // Titles are read anew for each call, as a window's title can change, for example with the
  // language.
  const ownTitles = new Set(desktop.windows().map(({ title }) => title));
  const sources = await desktop.captureSources();
  // Drops sources with a blank name, and windows whose name equals a title of the workbench. A
  // screen is kept even when it bears such a title.
  return sources.filter(({ id, name }) => name.trim() && !(id.startsWith('window:') && ownTitles.has(name)));
}

/**
 * The kind follows from the id's prefix: "screen:1" is a screen, and anything without that prefix
 * counts as a window.
 */
function describe({ id, name }: Capturable): CaptureSource {
  return { id, name, kind: id.startsWith('screen:') ? 'screen' : 'window' };
}

function pictureOf({ png, width, height }: Picture) {
  const dataBase64 = Buffer.from(png).toString('base64');
  return { ok: true, dataBase64, width, height } satisfies CaptureResult;
}

/** The part of a rectangle that lies in the page, at least one pixel. Throws when none of it does. */
function clampToContent(rect: unknown, content: { width: number; height: number }): Bounds {
  // Defaults come first, so a missing rectangle or field counts as 0. Null passes the `typeof`
  // test, but spreading it adds nothing.
  const asked = { x: 0, y: 0, width: 0, height: 0, ...(typeof rect === 'object' ? rect : undefined) };
  const x = Math.max(0, whole(asked.x));
  const y = Math.max(0, whole(asked.y));
  // Equality counts as outside: at x 1000 in a page 1000 wide no column is left to take.
  if (x >= content.width || y >= content.height) throw new Error('The rectangle lies outside the window.');
  // The minimum of one pixel is applied first and the space left after x and y caps it. In a 1000
  // wide page, x 990 and width 50 give min(10, 50) = 10.
  return {
    x,
    y,
    width: Math.min(content.width - x, Math.max(1, whole(asked.width))),
    height: Math.min(content.height - y, Math.max(1, whole(asked.height))),
  };
}

/**
 * NaN, infinities and values that are not numbers become 0, so the arithmetic in `clampToContent`
 * works on finite whole numbers.
 */
function whole(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : 0;
}
