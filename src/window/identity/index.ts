export { getPersonaFaviconDataUrl } from './appIcon/markup';
export { PelmAppIcon, PersonaAppIcon } from './appIcon/PelmAppIcon';
export { PelmIcon } from './glyphs/PelmIcon';
export type { PelmIconName } from './glyphs/paths';
