/** The local date, such as "2026-03-09". */
export function localDate(at = new Date()): string {
  return [at.getFullYear(), twoDigits(at.getMonth() + 1), twoDigits(at.getDate())].join('-');
}

/** The local time of day, such as "07:05:00". */
export function localTime(at = new Date()): string {
  return [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join(':');
}

export function localDateTime(at = new Date()): string {
  return `${localDate(at)} ${localTime(at)}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');
