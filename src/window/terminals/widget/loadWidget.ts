import type {} from './widget';

/** Settles once terminals can be made. */
export function loadWidget(): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = 'terminalWidget.js';
    script.onload = () => resolve();
    script.onerror = () => reject(new Error('The terminal widget cannot be loaded'));
    document.head.append(script);
  });
}

export function loadedWidget() {
  if (!globalThis.terminalWidget) throw new Error('The terminal widget has not been loaded');
  return globalThis.terminalWidget;
}
