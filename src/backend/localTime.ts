/** The local date, such as "2026-03-09". */
export function formatNowYmd(at = new Date()): string {
  return [at.getFullYear(), twoDigits(at.getMonth() + 1), twoDigits(at.getDate())].join('-');
}

/** The local time of day, such as "07:05:00". */
export function formatNowHms(at = new Date()): string {
  return [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join(':');
}

export function formatNowYmdHms(at = new Date()): string {
  return `${formatNowYmd(at)} ${formatNowHms(at)}`;
}

/** The local time with its distance from UTC, such as "2026-03-09T07:05:00+08:00". */
export function formatIsoWithLocalOffset(at = new Date()): string {
  const minutes = -at.getTimezoneOffset();
  const [hours, rest] = [Math.trunc(Math.abs(minutes) / 60), Math.abs(minutes) % 60];
  const offset = `${minutes < 0 ? '-' : '+'}${twoDigits(hours)}:${twoDigits(rest)}`;
  return `${formatNowYmd(at)}T${formatNowHms(at)}${offset}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');
