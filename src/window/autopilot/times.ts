/**
 * Formats durations and local dates for display, with `two` padding each part to two digits.
 */
const two = (value: number) => String(value).padStart(2, '0');

/** "01:05", and from one hour on "1:02:05". */
export function formatDuration(ms: number): string {
  // Rounded before it is split, so 59500 ms becomes 60 s and reads "01:00" instead of "00:60".
  const seconds = Math.max(0, Math.round(ms / 1000));
  const hours = Math.floor(seconds / 3600);
  const rest = `${two(Math.floor(seconds / 60) % 60)}:${two(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}

export const formatSeconds = (ms: number) => `${(ms / 1000).toFixed(1)}s`;

/** The local time of day; empty for what is no time. */
export function formatTime(iso: string): string {
  const at = new Date(iso);
  return Number.isNaN(at.getTime())
    ? ''
    : [at.getHours(), at.getMinutes(), at.getSeconds()].map(two).join(':');
}

export function formatDateTime(iso: string): string {
  const time = formatTime(iso);
  // Unreadable text is shown as it came, an empty one as a dash.
  if (!time) return iso || '—';
  const at = new Date(iso);
  // Months count from 0.
  return `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())} ${time}`;
}
