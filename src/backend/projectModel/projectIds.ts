/** The id that a name gives. Names without ASCII letters or digits give one that tells only the time. */
export function _slugify(name: string): string {
  const slug = asciiSlug(name);
  return slug || `project-${Math.floor(Date.now() / 1000)}`;
}

/** The same, but empty when nothing of the name is left. */
export function asciiSlug(name: string): string {
  return name
    .trim()
    .replace(/[^A-Za-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .toLowerCase();
}
