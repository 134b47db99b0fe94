import type { AgentType, PtyStatus } from '../../../../shared/terminals/records';

/** What an agent tool says about itself in its output: ESC ] 7501 ; key=value : … BEL or ST. */
export interface Osc7501Report {
  state: PtyStatus | 'clear';
  /** The state word as it was sent. */
  rawState: string;
  /** What blocks, for blocked and error reports: permission, auth, question or another word. */
  kind?: string;
  progress?: number;
  app?: string;
  title?: string;
  message?: string;
}

/** Tells a tool that its reports are understood. */
export const OSC_7501_REPLY = '\x1b]7501;?\x1b\\';

const EXPECTED_OSC7501_APPS: Record<AgentType, readonly string[]> = {
  agy: ['antigravity', 'agy'],
  codex: ['codex'],
  claude: ['claude-code', 'claude'],
  pi: ['pi'],
  shell: [],
};

const lifecycleStates = new Map<string, PtyStatus>([
  ['working', 'running'],
  ['idle', 'waiting_input'],
  ['done', 'completed'],
  ['blocked', 'needs_attention'],
  ['error', 'needs_attention'],
]);

export function isOsc7501Probe(payload: string): boolean {
  return payload.trim() === '?';
}

export function parseOsc7501Report(agentType: AgentType, payload: string): Osc7501Report | undefined {
  const text = payload.trim();
  if (text === '' || text === '?' || text.startsWith('?:')) return undefined;
  const fields = readFields(text);
  const rawState = fields.get('state');
  if (fields.get('id') || !rawState) return undefined;

  const app = fields.get('app') || undefined;
  const isExpected = app !== undefined && EXPECTED_OSC7501_APPS[agentType].includes(app);
  if (rawState === 'clear') {
    if (app === undefined) return { state: 'clear', rawState };
    return isExpected ? { state: 'clear', rawState, app } : undefined;
  }
  if (!isExpected) return undefined;

  const report: Osc7501Report = { state: lifecycleStates.get(rawState) ?? 'unknown', rawState, app };
  const kind = fields.get('kind')?.toLowerCase();
  if (kind) report.kind = kind;
  const progress = Number(fields.get('progress') ?? Number.NaN);
  if (Number.isInteger(progress) && progress >= 0 && progress <= 100) report.progress = progress;
  const title = decodeOscBase64(fields.get('title'));
  if (title) report.title = title;
  const message = decodeOscBase64(fields.get('msg'));
  if (message) report.message = message;
  return report;
}

/** The first field of a name counts. */
function readFields(text: string): Map<string, string> {
  const fields = new Map<string, string>();
  for (const field of text.split(':')) {
    const equals = field.indexOf('=');
    const key = field.slice(0, equals).trim();
    if (equals > 0 && !fields.has(key)) fields.set(key, field.slice(equals + 1).trim());
  }
  return fields;
}

const MAX_TEXT_LENGTH = 240;

export function decodeOscBase64(raw: string | undefined): string | undefined {
  const value = raw?.trim();
  if (!value || /[^A-Za-z0-9+/=_-]/.test(value)) return undefined;
  const text = Buffer.from(value, 'base64')
    .toString('utf8')
    .replace(/[\x00-\x08\x0b-\x1f\x7f-\x9f]/g, '')
    .trim();
  return text.slice(0, MAX_TEXT_LENGTH) || undefined;
}

const PROBE = /\x1b\]7501;\s*\?\s*(?:\x07|\x1b\\)/;
const MAX_PROBE_LENGTH = 24;

/**
 * Finds the probe in the raw output. Tools listen for the answer only for a moment, so it cannot wait until
 * the emulator has parsed the chunk.
 */
export class Osc7501ProbeScanner {
  private tail = '';

  scan(chunk: string): boolean {
    if (chunk === '') return false;
    const text = this.tail + chunk;
    this.tail = startedProbe(text);
    return PROBE.test(text);
  }

  reset(): void {
    this.tail = '';
  }
}

/** The end of the text that may be the first part of a probe whose rest comes with the next chunk. */
function startedProbe(text: string): string {
  const start = text.search(/\x1b(?:\](?:7(?:5(?:0(?:1(?:;\s*(?:\?\s*\x1b?)?)?)?)?)?)?)?$/);
  return start >= 0 && text.length - start <= MAX_PROBE_LENGTH ? text.slice(start) : '';
}
