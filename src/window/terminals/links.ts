import type { Terminal } from '@xterm/xterm';
import { loadedWidget } from './loadWidget';

/** Addresses in the output, and words that programs have tied to one, open with a click. */
export function followLinks(terminal: Terminal, container: HTMLElement): void {
  const open = (_event: MouseEvent, address: string) => void window.open(address, '_blank', 'noopener');
  terminal.loadAddon(new (loadedWidget().WebLinksAddon)(open));
  terminal.options.linkHandler = {
    activate: open,
    // Such a word can say anything.
    hover: (_event, address) => container.setAttribute('title', address),
    leave: () => container.removeAttribute('title'),
  };
}
