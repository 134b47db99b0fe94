const MOST_ROUNDS = 6;

/**
 * Short names for worktrees, made of as many of their last folders as tell them apart. The main worktree, the
 * first, keeps the name of its own folder.
 */
export function labelWorktrees(paths: readonly string[]): string[] {
  const folders = paths.map((path) => path.split(/[/\\]+/).filter(Boolean));
  const depths = paths.map(() => 1);
  const labels = () => folders.map((parts, index) => parts.slice(-(depths[index] ?? 1)).join('/'));
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    const keys = labels().map((label) => label.toLowerCase());
    const grows = keys.map(
      (key, index) =>
        index > 0 &&
        (depths[index] ?? 0) < (folders[index]?.length ?? 0) &&
        keys.indexOf(key) !== keys.lastIndexOf(key),
    );
    if (!grows.includes(true)) break;
    for (const [index, grow] of grows.entries()) if (grow) depths[index] = (depths[index] ?? 0) + 1;
  }
  return labels();
}
