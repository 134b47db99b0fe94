/** A text that a page sent; empty when it sent something else. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
