// The terminal widget and its add-ons. They are a script of their own, as large as the rest of the window.
import { FitAddon } from '@xterm/addon-fit';
import { SearchAddon } from '@xterm/addon-search';
import { SerializeAddon } from '@xterm/addon-serialize';
import { Unicode11Addon } from '@xterm/addon-unicode11';
import { WebLinksAddon } from '@xterm/addon-web-links';
import { Terminal } from '@xterm/xterm';

const widget = { Terminal, FitAddon, SearchAddon, SerializeAddon, Unicode11Addon, WebLinksAddon };

declare global {
  var terminalWidget: typeof widget | undefined;
}

globalThis.terminalWidget = widget;
