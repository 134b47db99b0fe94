/** What fails in here is not the page's error, and must not be taken for one. */
export function quietly(work: () => void): void {
  try {
    work();
  } catch {
    // Nobody could do anything about it.
  }
}
