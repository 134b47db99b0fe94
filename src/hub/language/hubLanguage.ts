import { languages, openLanguages } from '../../shared/language';
import { connectToWindow } from '../page/windowLink';

/** A window that is busy starting may take a while; the page then begins in English and follows later. */
const PATIENCE_MS = 2000;

/** Takes up the language of the window around this page, or the one that was chosen in a page of its own. */
export async function initializeHubLanguage(): Promise<void> {
  const { isFramed, tell, listen } = connectToWindow();
  if (isFramed) {
    await new Promise<void>((resolve) => {
      // For as long as the page lives: the window may send another pack.
      listen((request) => {
        if (request.type !== 'torvane:language-pack') return;
        followWindow(request.pack);
        resolve();
      });
      tell({ type: 'torvane:request-language-pack' });
      setTimeout(resolve, PATIENCE_MS);
    });
  } else {
    openLanguages(() => localStorage);
  }
  document.documentElement.lang = languages.active.locale;
}

function followWindow(pack: unknown): void {
  try {
    // biome-ignore lint/correctness/useHookAtTopLevel: no hook, in spite of its name
    languages.useParentPack(pack);
    document.documentElement.lang = languages.active.locale;
  } catch (error) {
    console.error('The language of the window cannot be used here.', error);
  }
}
