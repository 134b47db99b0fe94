import type { PtyStatus } from '../shared/terminals/records';

/** The colours of a state or a message. */
export type Tone = 'idle' | 'run' | 'ask' | 'input' | 'ok' | 'err';

/** How each terminal status is named and coloured. */
export const STATUS_META: Record<PtyStatus, { labelKey: string; tone: Tone }> = {
  unknown: { labelKey: 'ui.3229d16ca643', tone: 'idle' },
  agent_exited: { labelKey: 'ui.757d4982607b', tone: 'idle' },
  starting: { labelKey: 'ui.82b93630a921', tone: 'idle' },
  running: { labelKey: 'ui.f4ccae29e1bb', tone: 'run' },
  waiting_permission: { labelKey: 'ui.015af41ded64', tone: 'ask' },
  needs_attention: { labelKey: 'ui.63cdbf0ebd1d', tone: 'ask' },
  waiting_input: { labelKey: 'ui.d1fef0825f10', tone: 'input' },
  completed: { labelKey: 'ui.7804f7a79a9e', tone: 'ok' },
  exited: { labelKey: 'ui.85fc46c17cd7', tone: 'idle' },
};

/** The states in which a session waits for the user. */
export const STATUS_NEEDS_USER: ReadonlySet<PtyStatus> = new Set<PtyStatus>([
  'waiting_permission',
  'needs_attention',
  'waiting_input',
]);
