/** Which of the two workbenches a window is: embedded Linux and board work, or programs of the host. */
export type WorkbenchPersona = 'kest-arm' | 'kest-desktop';

export const PERSONAS: readonly WorkbenchPersona[] = ['kest-arm', 'kest-desktop'];

export function otherPersona(persona: WorkbenchPersona): WorkbenchPersona {
  return persona === 'kest-desktop' ? 'kest-arm' : 'kest-desktop';
}

/**
 * Keys must be in lower case, since the lookup lowercases the name first.
 */
const ALIASES: Record<string, WorkbenchPersona> = {
  'pelm-desktop': 'kest-desktop',
  'kest-desktop': 'kest-desktop',
  'varnet-desktop': 'kest-desktop',
  desktop: 'kest-desktop',
  host: 'kest-desktop',
  'pelm-arm': 'kest-arm',
  'kest-arm': 'kest-arm',
  'varnet-arm': 'kest-arm',
  arm: 'kest-arm',
  embedded: 'kest-arm',
};

/**
 * Case and outer spaces do not matter: " Desktop " gives 'kest-desktop'. Anything but a text, and
 * any unknown name, gives the fallback.
 */
export function normalizeWorkbenchPersona(
  value: unknown,
  fallback: WorkbenchPersona = 'kest-arm',
): WorkbenchPersona {
  if (typeof value !== 'string') return fallback;
  const name = value.trim().toLowerCase();
  // The own-key check keeps inherited names such as "constructor" from passing as an alias.
  return Object.hasOwn(ALIASES, name) ? (ALIASES[name] ?? fallback) : fallback;
}
