import type { CaptureSource } from '../../../shared/contract/records';

export type CaptureMatch =
  | { matchedId: string; requiresSelection: false }
  /** The user has to choose; the error says why. */
  | { matchedId: null; requiresSelection: true; error: string };

/** Words that tell nothing about which application is meant. */
const CAPTURE_HINT_STOPWORDS = new Set(
  'app application client demo desktop dev gui host main native project sample service studio test tool ui web window'.split(
    ' ',
  ),
);

/** Finds the one source that a choice or a hint means. Several that fit are the user's to choose from. */
export function matchNativeCaptureSource(
  sources: readonly CaptureSource[],
  options: { sourceId?: string; titleHint?: string },
): CaptureMatch {
  const sourceId = options.sourceId?.trim();
  if (sourceId) {
    const chosen = sources.find(({ id }) => id === sourceId);
    return chosen ? matched(chosen) : unmatched(NO_LONGER_LISTED);
  }
  const windows = sources.filter(({ kind, name }) => kind === 'window' && name.trim());
  if (windows.length === 0) return unmatched(NO_WINDOWS);
  const hint = options.titleHint?.trim() ?? '';
  if (hint.length < 2) return unmatched('Select the target application window from the capture list.');

  const sameTitle = windows.filter(({ name }) => name.trim().toLowerCase() === hint.toLowerCase());
  const candidates =
    sameTitle.length > 0 ? sameTitle : windows.filter(({ name }) => namesApplication(name, hint));
  const [first, second] = candidates;
  if (!first) {
    return unmatched(
      `No running window matched "${hint}". Launch the app or select the target window explicitly from the capture list.`,
    );
  }
  if (!second) return matched(first);
  return unmatched(`Multiple windows match "${hint}". Select the exact target window from the capture list.`);
}

const matched = ({ id }: CaptureSource): CaptureMatch => ({ matchedId: id, requiresSelection: false });
const unmatched = (error: string): CaptureMatch => ({ matchedId: null, requiresSelection: true, error });

const NO_LONGER_LISTED =
  'Selected capture window is no longer available. Choose an active target from the capture list and try again.';
const NO_WINDOWS =
  'No application windows are available for capture. Launch the target app or select a capture source explicitly.';

/** The title has the hint's words side by side, or at least all of those that mean something. */
function namesApplication(title: string, hint: string): boolean {
  const titleWords = tokenizeCaptureWords(title);
  const hintWords = tokenizeCaptureWords(hint);
  const phrase = hintWords.join(' ');
  if (phrase.length >= 3 && ` ${titleWords.join(' ')} `.includes(` ${phrase} `)) return true;
  const meaningful = hintWords.filter((word) => word.length >= 3 && !CAPTURE_HINT_STOPWORDS.has(word));
  return meaningful.length > 0 && meaningful.every((word) => titleWords.includes(word));
}

export function tokenizeCaptureWords(text: string): string[] {
  return text.toLowerCase().match(/[a-z0-9]+/g) ?? [];
}
