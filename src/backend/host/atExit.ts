const hooks = new Set<() => void>();

/** Has a child ended when this process exits without having done so in order. Answers how to take that back. */
export function atExit(hook: () => void): () => void {
  if (hooks.size === 0) process.once('exit', runHooks);
  hooks.add(hook);
  return () => {
    hooks.delete(hook);
    if (hooks.size === 0) process.off('exit', runHooks);
  };
}

function runHooks(): void {
  for (const hook of hooks) hook();
}
