/** What a caught value says for itself: anything can be thrown. */
export function errorText(error: unknown): string {
  // "fetch failed" says nothing. Its cause does, or the causes of it when the name has several addresses.
  if (error instanceof TypeError && error.cause) return errorText(error.cause);
  if (error instanceof AggregateError && !error.message) return errorText(error.errors[0]);
  return error instanceof Error ? error.message : String(error);
}
