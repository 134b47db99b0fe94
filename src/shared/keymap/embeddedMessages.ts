/** What the hub page and the window around it tell each other about keys. */
export interface KeymapConfiguration {
  type: 'keymap-configuration';
  isMac: boolean;
  enabled: boolean;
  /** The user's own keys: command id to binding text. */
  overrides: unknown;
}

export type KeymapPageMessage =
  | { type: 'keymap-request' }
  | { type: 'keymap-command'; commandId: string }
  | { type: 'keymap-status'; message: string | null };
