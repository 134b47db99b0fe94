/*
 * Makes the browser tab and the page's styling match one persona, and can be called again to
 * switch.
 */
import { APP_VERSION_INFO } from '../shared/appInfo';
import { t } from '../shared/language';
import type { WorkbenchPersona } from '../shared/persona';
import { getPersonaFaviconDataUrl } from './identity';

/** Title, icon and accent colour of the persona that the page serves. */
export function showPersona(persona: WorkbenchPersona): void {
  const title = t(persona === 'kest-desktop' ? 'persona.desktop.windowTitle' : 'persona.arm.windowTitle');
  document.title = `${title} · ${APP_VERSION_INFO.displayVersion}`;
  document.documentElement.dataset.persona = persona;
  // An existing icon link is reused, and appending it only moves it, so repeated calls leave no
  // second one.
  const icon = document.querySelector<HTMLLinkElement>('link[rel="icon"]') ?? document.createElement('link');
  icon.rel = 'icon';
  icon.href = getPersonaFaviconDataUrl(persona);
  document.head.append(icon);
}
