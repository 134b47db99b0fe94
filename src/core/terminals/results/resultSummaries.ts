/*
 * Asks a model for summaries of captured snapshots and for one-line recaps of tasks, and keeps the
 * results. A call first builds a key from all that shapes the answer: content, language, tier and
 * model. Only an unknown key leads to a request, whose JSON answer is checked and shortened before
 * it is kept. Whether a summary is stale is never kept but worked out on each call, as the
 * terminal moves on while the text stays valid for its snapshot.
 */
import { textList, textOf } from '../../../shared/jsonValues';
import type { ResultScope, ResultSnapshot, ResultSummary } from '../../../shared/terminals/results';
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { printableText, resultSignature } from '../replies/terminalText';
import type { LiveSessions } from '../session/ptySession';
import type { HeldResults } from './heldResults';
import { NewestEntries } from './newestEntries';
import { DASHBOARD_REPLY_PROMPT, DASHBOARD_TASK_PROMPT, SUMMARY_PROMPT } from './prompts';
import type { Reviewer } from './reviewer';

const HELD_SUMMARIES = 50;
const RECAP_MAX_CHARS = 180;
/**
 * The mark needs a space or the end after it: "- one" becomes "one", "-5 degrees" stays, and a
 * lone "-" becomes empty.
 */
const LIST_MARK = /^[-*•](?:\s+|$)/u;

/**
 * The part that can be kept. Capture time and staleness belong to the snapshot and the moment of
 * asking.
 */
type SummaryText = Omit<ResultSummary, 'capturedAt' | 'stale'>;

export interface SummaryOptions {
  tier: string;
  /** The model that is to answer; the tier's when it is left out. */
  reviewerKey?: string;
  scope?: ResultScope;
  locale?: string;
}

/** What the application's model writes about replies and tasks; asked again for the same, it is not called again. */
export class ResultSummaries {
  private readonly summaries = new NewestEntries<SummaryText>(HELD_SUMMARIES);
  private readonly recaps = new NewestEntries<string>(HELD_SUMMARIES);

  constructor(
    private readonly sessions: LiveSessions,
    private readonly held: HeldResults,
    private readonly reviewer: Reviewer,
  ) {}

  async summarize(snapshotId: string, options: SummaryOptions): Promise<ResultSummary> {
    const { tier, scope = 'recent' } = options;
    // When the caller names no model, the tier's present one goes into the key, so a changed tier
    // setting does not bring back another model's summary.
    const reviewerKey = options.reviewerKey ?? this.reviewer.modelKey(tier);
    const snapshot = this.held.find(snapshotId);
    // An unknown id and a snapshot of another scope fail alike. A reply needs scope "reply"
    // stated, since "recent" is the default.
    if (snapshot?.scope !== scope) throw new Error('Capture the terminal output first.');
    const language = canonicalLanguage(options.locale);
    const { generation, signature, capturedAt } = snapshot;
    // Uses the signature and not the snapshot's id, so the same text captured twice in one
    // generation is summarized once.
    const key = [language, scope, generation, signature, tier, reviewerKey].join(':');
    const summary = this.summaries.get(key) ?? (await this.write(snapshot, options, language));
    this.summaries.set(key, summary);
    return { ...summary, capturedAt, stale: this.isStale(snapshot) };
  }

  /** One sentence that says what an agent was asked to do. */
  async recapTask(instruction: string, options: Omit<SummaryOptions, 'scope'>): Promise<string> {
    const { tier, reviewerKey } = options;
    const language = canonicalLanguage(options.locale);
    // The instruction enters as a signature, which keeps the key short however long the task is.
    const key = JSON.stringify([resultSignature([instruction]), tier, reviewerKey, language]);
    const known = this.recaps.get(key);
    if (known) return known;
    const { text } = await this.reviewer.ask('AgentTaskRecap', `${instruction.length} chars`, {
      tier,
      systemPrompt: language
        ? `${DASHBOARD_TASK_PROMPT}\nWrite the recap in ${language}.`
        : DASHBOARD_TASK_PROMPT,
      wantsJson: true,
      userText: instruction,
      maxTokens: 512,
      expectedModelKey: reviewerKey,
    });
    // Line breaks and runs of spaces become single spaces, so the recap fits on one line. An
    // answer without a usable task ends up empty and is thrown, not kept.
    const recap = printableText(textOf(readJsonAnswer(text)?.task))
      .replace(/\s+/g, ' ')
      .trim();
    if (!recap) throw new Error('The reviewer returned an unreadable task recap.');
    // The ellipsis counts towards the limit: of 209 characters the first 179 are kept, and "…"
    // makes 180. Trimming first avoids a space before it.
    const short =
      recap.length > RECAP_MAX_CHARS ? `${recap.slice(0, RECAP_MAX_CHARS - 1).trimEnd()}…` : recap;
    this.recaps.set(key, short);
    return short;
  }

  /**
   * The evidence is later checked against the snapshot's own text, the same text that the model is
   * given. Only a reply passes on the caller's model as the expected one.
   */
  private async write(
    snapshot: ResultSnapshot,
    { tier, reviewerKey }: SummaryOptions,
    language: string,
  ): Promise<SummaryText> {
    const isReply = snapshot.scope === 'reply';
    const prompt = isReply ? DASHBOARD_REPLY_PROMPT : SUMMARY_PROMPT;
    const { text, reviewer } = await this.reviewer.ask('AgentSummary', `${snapshot.text.length} chars`, {
      tier,
      systemPrompt: language
        ? `${prompt} Write the summary in ${language}. Keep evidence excerpts verbatim.`
        : prompt,
      wantsJson: true,
      userText: describe(snapshot),
      maxTokens: 1000,
      expectedModelKey: isReply ? reviewerKey : undefined,
    });
    const answer = readJsonAnswer(text);
    if (!answer) throw new Error('The reviewer returned an unreadable summary. Try again.');
    return { ...readSummary(answer, snapshot.text), reviewer, tier };
  }

  /** The terminal shows or has answered something newer. */
  private isStale(snapshot: ResultSnapshot): boolean {
    const session = this.sessions.get(snapshot.sessionId);
    // A closed session has no generation and a restarted one has another, so both count as stale.
    if (session?.generation !== snapshot.generation) return true;
    // A reply is stale once another snapshot has been settled for the session, whatever the screen
    // shows. A recent excerpt is compared row by row instead, which is why its signature is made
    // from rows and not from the cleaned text.
    return snapshot.scope === 'reply'
      ? this.held.settledOf(session)?.snapshot.id !== snapshot.id
      : resultSignature(session.rows()) !== snapshot.signature;
  }
}

/** Throws for a locale that is none. */
function canonicalLanguage(locale: string | undefined): string {
  // "zh-tw" becomes "zh-TW", so spellings of one language share a key. Without a locale the result
  // is empty and the prompts name no language.
  return locale ? (Intl.getCanonicalLocales(locale)[0] ?? '') : '';
}

function describe({ agentType, cwd, capturedAt, truncated, text }: ResultSnapshot): string {
  return [
    `Agent: ${agentType}`,
    `Directory: ${cwd}`,
    `Captured: ${capturedAt}`,
    `Partial: ${truncated}`,
    'Terminal text:',
    '<<<',
    text,
    '>>>',
  ].join('\n');
}

function readSummary(
  answer: Record<string, unknown>,
  source: string,
): Omit<SummaryText, 'reviewer' | 'tier'> {
  // Each of the four fields is required: a blank one rejects the whole answer, while a long one is
  // merely cut.
  const read = (name: string, limit: number) => {
    const text = textOf(answer[name]);
    if (!text.trim()) throw new Error('The reviewer returned an incomplete summary.');
    return text.slice(0, limit);
  };
  // Marks are stripped and empty entries dropped before the cut to four, so that blanks do not use
  // up places.
  const highlights = textList(answer.highlights)
    .map((text) => text.trim().replace(LIST_MARK, '').trim().slice(0, 180))
    .filter(Boolean)
    .slice(0, 4);
  // Evidence must occur in the source character for character, which drops quotes the model made
  // up. Blank excerpts are tested separately because every text includes the empty string, and
  // those over 200 characters are left out whole.
  return {
    task: read('task', 800),
    progress: read('progress', 1200),
    needsUser: read('needsUser', 800),
    unverified: read('unverified', 800),
    ...(highlights.length > 0 && { highlights }),
    evidence: textList(answer.evidence)
      .filter((excerpt) => excerpt.trim() && excerpt.length <= 200 && source.includes(excerpt))
      .slice(0, 3),
  };
}
