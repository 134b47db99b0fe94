import { say } from '../../shared/language';
import type { PtyStatus } from '../../shared/terminals/records';

/** The colours of a state or a message. */
export type Tone = 'idle' | 'run' | 'ask' | 'input' | 'ok' | 'err';

/** How each terminal status is named and coloured. */
export const STATUS_META: Record<PtyStatus, { label: () => string; tone: Tone }> = {
  unknown: { label: () => say('Unconfirmed'), tone: 'idle' },
  agent_exited: { label: () => say('Agent exited'), tone: 'idle' },
  starting: { label: () => say('Starting...'), tone: 'idle' },
  running: { label: () => say('Running'), tone: 'run' },
  waiting_permission: { label: () => say('Needs Permission'), tone: 'ask' },
  needs_attention: { label: () => say('Needs Attention'), tone: 'ask' },
  waiting_input: { label: () => say('Waiting Input'), tone: 'input' },
  completed: { label: () => say('Finished'), tone: 'ok' },
  exited: { label: () => say('Exited'), tone: 'idle' },
};

/** The states in which a session waits for the user. */
export const STATUS_NEEDS_USER: ReadonlySet<PtyStatus> = new Set<PtyStatus>([
  'waiting_permission',
  'needs_attention',
  'waiting_input',
]);
