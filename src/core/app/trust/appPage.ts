import { pathToFileURL } from 'node:url';
import type { WorkbenchPersona } from '../../../shared/persona';

/** The application's own window page: its file and, in a development run, the address that serves it. */
export interface AppPage {
  file: string;
  developmentUrl?: string;
}

/** The page's address for one window; the page reads its persona and first project from it. */
export function pageAddress(page: AppPage, persona: WorkbenchPersona, projectId?: string): string {
  const url = new URL(page.developmentUrl ?? pathToFileURL(page.file));
  url.searchParams.set('persona', persona);
  if (projectId) url.searchParams.set('projectId', projectId);
  return url.href;
}

/** What the browser names as the origin of the page's requests: a file has none. */
export function pageOrigin(page: AppPage): string {
  return page.developmentUrl ? new URL(page.developmentUrl).origin : 'null';
}

/** A development server that does not answer must not leave the windows empty. */
export async function chooseAppPage(file: string, developmentUrl: string | undefined): Promise<AppPage> {
  if (!developmentUrl) return { file };
  try {
    await fetch(developmentUrl, { signal: AbortSignal.timeout(2000) });
    return { file, developmentUrl };
  } catch (error) {
    console.warn(`[Window] ${developmentUrl} does not answer, so the built page serves: ${error}`);
    return { file };
  }
}
