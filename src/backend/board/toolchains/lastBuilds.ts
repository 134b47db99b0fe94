type Built = 'rust' | 'main.go' | 'main.c' | 'main.cpp';

const failures = new Map<Built, string>();

/** Remembers what a failed test build said, until one of the same kind passes. */
export function noteBuild(built: Built, error: string | undefined): void {
  if (error === undefined) failures.delete(built);
  else failures.set(built, error);
}

/** A check that builds nothing cannot know better than the last one that did. */
export const lastFailure = (built: Built): string | undefined => failures.get(built);
