/*
 * Checks a stored goal run against tables of rules, one for each kind of record in it, and changes
 * it in place. The run's own members come first, then the entries of its lists, down to the
 * proposals in chat messages and the lists of the report. Each step notes whether something was
 * lost, and the answer is true if one of them did.
 */
import { applyRules, isRecord, isText, type Members, type Rule } from '../../files/memberRules';

const TEXT: Rule = [isText, ''];
const MAYBE_TEXT: Rule = [isText];
/**
 * The second place holds what a missing member gets: a command stored as {} comes back with
 * `offsetMs` 0. `Number.isFinite` converts nothing, so the text "5" fails too.
 */
const COUNT: Rule = [Number.isFinite, 0];
const MAYBE_COUNT: Rule = [Number.isFinite];
const LIST: Rule = [Array.isArray, []];
const MAYBE_LIST: Rule = [Array.isArray];
const MAYBE_RECORD: Rule = [isRecord];

type Rules = Record<string, Rule>;

/**
 * Turns 'tag mode' into { tag: rule, mode: rule }. Exactly one space may stand between two names,
 * or a rule for an empty name arises.
 */
const every = (rule: Rule, names: string): Rules =>
  Object.fromEntries(names.split(' ').map((name) => [name, rule]));

/**
 * `id` and `goal` have no rule here: nothing could stand in for them, and the store leaves out a
 * run without them.
 */
const RUN = {
  ...every(TEXT, 'tag projectId projectName projectKey mode colorKey status startedAt'),
  ...every(MAYBE_TEXT, 'persona statusReason endedAt'),
  ...every(COUNT, 'level totalDurationMs reviewerCalls reviewerLatencyMs'),
  ...every(LIST, 'participants commands'),
  ...every(MAYBE_RECORD, 'advancedPlan advancedState report'),
  chatMessages: MAYBE_LIST,
};

const PARTICIPANT = {
  ...every(TEXT, 'sessionId title agentType cwd worktreeRoot state'),
  ...every(MAYBE_TEXT, 'worktreeLabel roleHint lastSummary'),
  ...every(COUNT, 'workingMs waitingAutopilotMs waitingUserMs idleMs stateSinceAt dispatchCount'),
  healthCheck: MAYBE_RECORD,
  verifiedResults: MAYBE_LIST,
};

const HEALTH_CHECK = every(TEXT, 'at status summary reason reviewer');

const COMMAND = {
  ...every(TEXT, 'id at kind sessionId sessionTitle agentType questionFromAgent promptSent reviewer'),
  ...every(MAYBE_TEXT, 'worktreeLabel delivery reason'),
  offsetMs: COUNT,
  latencyMs: MAYBE_COUNT,
};

const MESSAGE = {
  ...every(TEXT, 'id role at text'),
  activities: [(value) => Array.isArray(value) && value.every(isText)] satisfies Rule,
  proposals: MAYBE_LIST,
  reviewer: MAYBE_TEXT,
  latencyMs: MAYBE_COUNT,
};

const PROPOSAL = {
  ...every(TEXT, 'id kind title summary reason status'),
  ...every(MAYBE_TEXT, 'sessionId sessionTitle text updateMode executedAt resultNote'),
};

const REPORT = {
  ...every(TEXT, 'generatedAt reviewer source executiveSummary'),
  ...every(LIST, 'completed blocks nextSteps'),
};

const REPORT_ENTRIES = {
  completed: { ...every(TEXT, 'title detail'), ...every(MAYBE_TEXT, 'agentTitle evidence') },
  blocks: { ...every(TEXT, 'title detail severity source'), agentTitle: MAYBE_TEXT },
  nextSteps: {
    ...every(TEXT, 'action rationale'),
    ...every(MAYBE_TEXT, 'suggestedPrompt targetAgentTitle'),
  },
};

/**
 * Completes a stored run, in place, so that its readers can rely on the types of its members. Words that this version
 * does not know stay. Answers whether anything was dropped.
 */
export function repairRun(run: Members): boolean {
  const dropped = [applyRules(run, RUN)];
  /** What is no record in a list would make every listing fail. */
  const repairEntries = (owner: Members, name: string, rules: Rules): Members[] => {
    const stored = owner[name];
    if (!Array.isArray(stored)) return [];
    const entries = stored.filter(isRecord);
    // The list is new but its entries are the stored objects, so rules applied to them reach the
    // run.
    owner[name] = entries;
    // Of [null, {…}] one entry is left; the shorter list counts as a loss even if the rest needs
    // no repair.
    dropped.push(entries.length < stored.length, ...entries.map((entry) => applyRules(entry, rules)));
    return entries;
  };

  for (const { healthCheck } of repairEntries(run, 'participants', PARTICIPANT))
    if (isRecord(healthCheck)) dropped.push(applyRules(healthCheck, HEALTH_CHECK));
  repairEntries(run, 'commands', COMMAND);
  for (const message of repairEntries(run, 'chatMessages', MESSAGE))
    repairEntries(message, 'proposals', PROPOSAL);
  const { report } = run;
  // A run may have no report; then there is nothing to look into.
  if (isRecord(report)) {
    dropped.push(applyRules(report, REPORT));
    for (const [name, rules] of Object.entries(REPORT_ENTRIES)) repairEntries(report, name, rules);
  }
  return dropped.includes(true);
}
