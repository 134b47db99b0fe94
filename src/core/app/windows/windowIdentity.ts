import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP_VERSION_INFO } from '../../../shared/appInfo';
import { t } from '../../../shared/language';
import type { WorkbenchPersona } from '../../../shared/persona';

const IDENTITIES: Record<WorkbenchPersona, { titleKey: string; icons: string[] }> = {
  'kest-arm': { titleKey: 'persona.arm.windowTitle', icons: ['icon-arm.png', 'icon-arm.ico'] },
  'kest-desktop': {
    titleKey: 'persona.desktop.windowTitle',
    icons: ['icon-desktop.png', 'icon-desktop.ico'],
  },
};

export function getWindowTitleForPersona(persona: WorkbenchPersona): string {
  return `${t(IDENTITIES[persona].titleKey)} · ${APP_VERSION_INFO.displayVersion}`;
}

/** The persona's icon as a data address; a window never fails to open for lack of one. */
export function loadPersonaAppIcon(persona: WorkbenchPersona, repoRoot: string): string | undefined {
  for (const name of [...IDENTITIES[persona].icons, 'icon.png']) {
    const image = readIcon(join(repoRoot, 'resources', name));
    if (image) return `data:image/${name.endsWith('.png') ? 'png' : 'x-icon'};base64,${image}`;
  }
  return undefined;
}

function readIcon(path: string): string | undefined {
  try {
    return readFileSync(path, 'base64') || undefined;
  } catch {
    return undefined;
  }
}
