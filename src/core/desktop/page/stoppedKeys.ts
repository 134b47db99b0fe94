import { isBrowserShortcut } from './keys';

/**
 * The browser's own shortcuts are swallowed at the end of their way. A key that page code stops never gets there, and
 * would still close the window: so it is swallowed as it is stopped.
 */
export function guardStoppedKeys(): void {
  const { prototype } = Event;
  const swallow = (event: Event) => {
    if (event instanceof KeyboardEvent && event.type === 'keydown' && isBrowserShortcut(event)) {
      event.preventDefault();
    }
  };
  for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
    const stop = prototype[name];
    prototype[name] = function () {
      stop.call(this);
      swallow(this);
    };
  }
  const older = Object.getOwnPropertyDescriptor(prototype, 'cancelBubble');
  Object.defineProperty(prototype, 'cancelBubble', {
    ...older,
    set(value) {
      older?.set?.call(this, value);
      if (value) swallow(this);
    },
  });
}
