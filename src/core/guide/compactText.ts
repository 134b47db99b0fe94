/** A text on one line, cut to its limit. */
export function compactText(value: unknown, limit = Number.POSITIVE_INFINITY): string {
  return String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, limit);
}
