import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { AgentType, PtyStatus } from '../../../../shared/terminals/records';
import { HOOK_EVENTS } from '../../hooks/hookEvents';
import type { AgentHookEvent } from '../signals/hookEvent';

export type RecordedEvent =
  | { at: number; kind: 'output' | 'input'; data: string }
  | { at: number; kind: 'resize'; cols: number; rows: number }
  | { at: number; kind: 'hook'; hook: Omit<AgentHookEvent, 'at'> }
  | { at: number; kind: 'truth'; state: PtyStatus }
  | { at: number; kind: 'processExit' };

/** A session of a real agent tool with its true states in time. */
export interface Recording {
  name: string;
  agentType: AgentType;
  cols: number;
  rows: number;
  events: RecordedEvent[];
}

/** Where the recordings lie that the tests use. */
export const FIXTURES = join(import.meta.dirname, '../../../../../test/fixtures/agents');

const AGENT_TYPES: readonly AgentType[] = ['claude', 'codex', 'pi'];

/** Reads an asciicast v2 file, plain or compressed; its marks hold hook events and true states. */
export function readRecording(path: string): Recording {
  const file = readFileSync(path);
  const text = (path.endsWith('.gz') ? gunzipSync(file) : file).toString('utf8');
  const [header, ...lines] = text
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));
  const name = basename(path).replace(/\.cast(?:\.gz)?$/, '');
  const agentType = AGENT_TYPES.find((type) => name.startsWith(type)) ?? 'shell';
  const events = lines.flatMap(([seconds, kind, data]) => readEvent(agentType, seconds * 1000, kind, data));
  markFailures(events);
  // A shell that ends together with the tool does not report it.
  const exit = events.findIndex((event) => event.kind === 'truth' && event.state === 'exited');
  const at = events[exit]?.at;
  if (at !== undefined && !text.includes(']633;')) events.splice(exit + 1, 0, { at, kind: 'processExit' });
  return { name, agentType, cols: header.width, rows: header.height, events };
}

/** The recordings call an agent idle that an error has stopped; here it needs attention. */
function markFailures(events: RecordedEvent[]): void {
  let hasFailed = false;
  for (const event of events) {
    if (event.kind === 'output') hasFailed ||= event.data.includes('\x1b]7501;state=error');
    if (event.kind !== 'truth') continue;
    if (hasFailed) event.state = 'needs_attention';
    hasFailed = false;
  }
}

function readEvent(agentType: AgentType, at: number, kind: string, data: string): RecordedEvent[] {
  if (kind === 'o') return [{ at, kind: 'output', data }];
  if (kind === 'i') return [{ at, kind: 'input', data }];
  if (kind === 'r') {
    const [cols = 0, rows = 0] = data.split('x').map(Number);
    return [{ at, kind: 'resize', cols, rows }];
  }
  const [mark, rest] = [data.slice(0, data.indexOf(' ')), data.slice(data.indexOf(' ') + 1)];
  if (mark === 'state') return [{ at, kind: 'truth', state: rest as PtyStatus }];
  const { event, payload } = JSON.parse(rest);
  if (!HOOK_EVENTS.includes(event)) return [];
  const prompt = payload['input-messages']?.at(-1);
  const text = payload['last-assistant-message'];
  const hook = {
    sessionId: 'sess_replay',
    agentType,
    event,
    cliSessionId: payload.session_id ?? payload['thread-id'],
    ...(typeof prompt === 'string' && typeof text === 'string' && { codexReply: { prompt, text } }),
  };
  return [{ at, kind: 'hook', hook }];
}
