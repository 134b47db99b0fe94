import { reportFocus } from './focus';
import { guardLinks } from './links';

/** From the layer's own script, which runs in every frame out of the page's sight, to the application. */
export type LayerMessage = { focus: boolean } | { newWindow: string };

export function startLayer(binding: string): void {
  const raw: unknown = Reflect.get(window, binding);
  if (typeof raw !== 'function') return;
  const post = (message: LayerMessage) => raw(JSON.stringify(message));
  reportFocus(post);
  guardLinks(post);
}
