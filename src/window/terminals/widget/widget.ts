// The terminal widget and its add-ons: half as large as all that a window starts with, so it is loaded beside that.
export { FitAddon } from '@xterm/addon-fit';
export { SearchAddon } from '@xterm/addon-search';
export { SerializeAddon } from '@xterm/addon-serialize';
export { Unicode11Addon } from '@xterm/addon-unicode11';
export { WebLinksAddon } from '@xterm/addon-web-links';
export { Terminal } from '@xterm/xterm';
