/** The longest instruction that is remembered for the dashboard. */
export const DASHBOARD_TASK_MAX_CHARS = 12_000;

/** A long text keeps its first third and its end. */
export function boundTaskText(text: string, limit: number): string {
  if (text.length <= limit) return text;
  const start = Math.floor(limit / 3);
  return `${text.slice(0, start).trimEnd()}\n…\n${text.slice(-(limit - start - 3)).trimStart()}`;
}
