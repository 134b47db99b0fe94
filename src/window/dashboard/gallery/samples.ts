/*
 * Builds the sample rows, results, summary and provider status that the gallery's core and the
 * dashboard's tests share. The row helper supplies a complete row and lays the given facts over
 * it, so a sample states only what differs. The other helpers make values for those facts, and
 * ROWS combines them into one list.
 */
import { describeTiers, type ProviderStatus } from '../../../shared/agents/providerStatus';
import type { AgentDashboardRow, DashboardResult } from '../../../shared/terminals/dashboard';
import type { ResultSummary } from '../../../shared/terminals/results';
import { buildFallbackProviderStatus } from '../../browserFallback/providers';

/** A row of an agent that is ready for a message. */
export const row = (sessionId: string, facts: Partial<AgentDashboardRow> = {}): AgentDashboardRow => ({
  sessionId,
  generation: 'first',
  agentType: 'claude',
  status: 'completed',
  startedAt: 0,
  runningMs: 760_000,
  work: '',
  replyTarget: { sessionId, generation: 'first', inputRevision: 0, workSeq: 0, screenSignature: 'idle' },
  ...facts,
});

/** What a row says while its agent asks for leave to run a command. */
export function asking(sessionId: string, command: string) {
  // The same constant goes into the row and its permission target, so the two agree. The explicit
  // undefined for the reply target matters as well: spread over the defaults of a row, it removes
  // the target that an idle agent has.
  const question = 'Do you want to run this command?';
  return {
    status: 'waiting_permission',
    question,
    promptExcerpt: command,
    replyTarget: undefined,
    permissionTarget: { sessionId, generation: 'first', question, screenSignature: command },
  } as const;
}

/**
 * The text is its own revision, so another text counts as another task. In a summary key, 'task 1'
 * gives the source 'first:task 1'.
 */
export const task = (preview: string) => ({ revision: preview, preview });

/**
 * The text serves as id too, so a row whose result changes from 'reply 2' to 'reply 3' has
 * something new to summarize. Facts come last and can replace any default.
 */
export const result = (text: string, facts: Partial<DashboardResult> = {}): DashboardResult => ({
  id: text,
  excerpt: text,
  fullText: text,
  capturedAt: '2026-03-02T13:51:00Z',
  artifacts: [],
  ...facts,
});

/**
 * The gallery's core answers a reply with this whole object and a task with its first field alone.
 */
export const SUMMARY: ResultSummary = {
  task: 'Describe the holding registers in one table.',
  progress: 'One table now describes all 64 holding registers; the reader, the writer and the docs use it.',
  highlights: ['25 new tests pass on the host', 'The RS-485 direction pin is still set in code'],
  needsUser: 'move the direction pin to the device tree?',
  unverified: 'None.',
  evidence: ['test result: ok. 25 passed; 0 failed'],
  reviewer: 'openrouter/anthropic/claude-sonnet-4.5',
  tier: 'medium',
  capturedAt: '2026-03-02T13:51:00Z',
  stale: false,
};

/**
 * The five rows differ in state: waiting for permission, running, completed, waiting for input and
 * exited. Counted by agentCountsAtom, they would give two for attention, one running and one done,
 * while the exited one falls under none. Session ids must stay distinct, since live rows are kept
 * in a map by id; the gallery's core adds a suffix for each further copy, which makes 25 rows.
 */
export const ROWS = [
  row('gateway-telemetry', {
    ...asking('gateway-telemetry', 'cargo test -p gateway -- --include-ignored'),
    launchModel: 'claude-sonnet-4.5',
    task: task('Bounded queue between the CAN reader and the broker, with a counter for dropped frames'),
    result: result(
      'The bridge blocks when the CAN queue is full. A bounded ring buffer replaces the channel.',
    ),
    autopilotDelivery: 'confirmed',
  }),
  row('boot-layout-offsets', {
    agentType: 'codex',
    status: 'running',
    launchModel: 'gpt-5-codex',
    replyTarget: undefined,
    task: task('Make the boot image check accept the new partition table'),
    result: result('Reading both partition tables and comparing the offsets of tiboot3, tispl and u-boot.', {
      artifacts: [
        { kind: 'file', value: 'src/board/layout.rs', label: 'src/board/layout.rs', openable: true },
      ],
    }),
  }),
  row('Modbus RTU register map and regression tests', {
    agentType: 'pi',
    runningMs: 4_625_000,
    launchModel: 'claude-sonnet-4.5',
    task: task('Replace the four Modbus match arms by one register map and cover it with regression tests'),
    result: result('All 64 registers are in one table now.', {
      partial: true,
      artifacts: [
        { kind: 'pull', value: '214', label: '#214', openable: false },
        { kind: 'file', value: 'src/modbus/map.rs', label: 'src/modbus/map.rs', openable: true },
      ],
    }),
  }),
  row('touch-latency', {
    agentType: 'agy',
    status: 'waiting_input',
    task: task('Cut the touch-to-paint delay on the line 3 panel'),
    question:
      'The driver reports touches at 60 Hz. Should I raise it to 120 Hz, which costs about 4 % more CPU?',
  }),
  row('i18n-strings', { status: 'agent_exited', replyTarget: undefined }),
];

/** The status of a gateway whose tiers are ready, all with this model. */
export function providerStatus(provider: string, model: string): ProviderStatus {
  // All three tiers share this profile, so the model is the same whichever tier the Autopilot is
  // set to.
  const profile = { provider, model, thinkingLevel: 'off' } as const;
  const config = {
    defaultTier: 'medium',
    modelProfiles: { high: profile, medium: profile, low: profile },
  } as const;
  // The described tiers are spread last and so win over the fallback's fields. Each tier is
  // reported ready, without which summaryModelAtom would yield no model. With provider 'maker' and
  // model ' small ' it yields 'maker/small'.
  return {
    ...buildFallbackProviderStatus({}),
    ...describeTiers(config, () => ({ credentialPresent: true, ready: true })),
  };
}
