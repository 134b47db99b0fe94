import { UI_ERROR_MAX_CHARS } from '../../../shared/inspectorMessages';

/** Tells of uncaught errors, unhandled rejections and what the page writes as an error to its console. */
export function watchErrors(tell: (message: string) => void): void {
  const report = (kind: string, describe: () => string) => {
    try {
      const detail = describe().trim();
      if (detail) tell(`${kind}: ${detail}`.slice(0, UI_ERROR_MAX_CHARS));
    } catch {
      // Not every value can be written as a text.
    }
  };
  window.addEventListener('error', ({ filename, lineno, message, error }) => {
    const place = filename ? ` (${filename.split('/').pop()}:${lineno || 0})` : '';
    report(`Uncaught Error${place}`, () => message || error?.stack || 'Unknown UI error');
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    report('Unhandled Promise Rejection', () => String(reason?.stack || reason?.message || reason));
  });
  const ownOutput = console.error;
  console.error = (...values) => {
    const textOf = (value: (typeof values)[number]) =>
      value && typeof value === 'object'
        ? value.stack || value.message || JSON.stringify(value)
        : String(value);
    report('console.error', () => values.map(textOf).join(' '));
    return ownOutput.apply(console, values);
  };
}
