import { unwrap } from '../../models/answers/text';
import { rowsBelowInputBox } from '../../terminals/monitor/screen/inputFrame';
import { asksAboutProject, isFooterOrRuleLine } from '../../terminals/monitor/screen/screenState';
import { type Rows, trimRows } from './excerpts';
import { findIdleComposerIndex } from './inputBox';
import { namesLogin } from './loginRequest';
import { asksForSecretOrAccount, asksForSomething, demandsSecretOrLogin, namesSecret } from './secretRequest';
import { extractAgentWords } from './turn';

const SAMPLE_CHARS = 1800;
const MENU_ROWS = 30;

const HUMAN_EXTERNAL_RISK_RE =
  /\b(?:force[\s-]?push|git\s+push\s+--force|drop\s+(?:table|database)|production\s+(?:deploy|database|release)|publish\s+to\s+(?:npm|pypi|crates)|delete\s+(?:repository|branch|account|all\s+data)|flash\s+firmware|format\s+disk)\b/i;
const EXPLICIT_CHOICE_PROMPT_RE =
  /\b(?:which\s+(?:option|approach|one|database|framework|architecture)|please\s+(?:choose|select|pick\s+one|decide\s+between)|choose\s+between|select\s+an\s+option|option\s+[a1]\s+or\s+option\s+[b2])\b|請選擇|你要哪一個|選哪一個/i;
const SECRET_PROMPT_RE = /(?:\b(?:password|passphrase|pin|code|token|key)\b|密碼|金鑰|驗證碼).*[:?>：？]/i;
const MENU_SIGNS = [
  /\bdo you trust the (?:contents|files)\b|\bquick safety check\b/i,
  /\b(?:enter to select|tab to amend|esc to cancel|allow once|always allow|don't ask again|do you want to proceed)\b|↑\/↓ to navigate\b/iu,
  /^\s*[❯›>▶→]\s*(?:\d+\.|[a-z]\)|\[[x ]\])/imu,
];

export function looksLikeQuestion(rows: Rows): boolean {
  return asksAtEnd(extractAgentWords(rows));
}

function asksAtEnd(words: string): boolean {
  return asksForSomething(lastParagraph(words));
}

/** With the list that a reply ends with, which belongs to what introduces it. */
function lastParagraph(words: string): string {
  const paragraphs = words.trimEnd().split(/\n\s*\n/);
  const last = paragraphs.findLastIndex((one) => !/^\s*(?:[-*]|\d+\.)\s/.test(one));
  return paragraphs.slice(Math.max(0, last)).join('\n');
}

function hasQuestionMark(text: string): boolean {
  return /[?？]/.test(text.replace(/\? for shortcuts/gi, ''));
}

/**
 * Why only the user may answer this. `words` is the part of the text that can ask for something, `question` what the
 * model has found asked there.
 */
export function detectHumanRequiredQuestion(
  text: string,
  level: number,
  words = text,
  question = '',
): string | undefined {
  const sample = unwrap(sampleOf(text));
  if (HUMAN_EXTERNAL_RISK_RE.test(sample) && (question !== '' || asksAtEnd(words))) {
    return 'Agent prompt involves irreversible external, production, or destructive action requiring user approval.';
  }
  const mayAskForSecret = level <= 1 || !asksSomethingElse(words, question);
  if (mayAskForSecret && asksForSecretOrAccount(sample, sampleOf(words))) {
    return 'Agent appears to request credentials, authentication, or account input from the user.';
  }
  if (level <= 1 && hasQuestionMark(sample) && EXPLICIT_CHOICE_PROMPT_RE.test(sample)) {
    return 'Cautious mode leaves explicit user choices and confirmations for your decision.';
  }
  return undefined;
}

/**
 * A report may speak of keys and logins before its question. But "You need to log in to npm first. Can you do that?"
 * asks for just that.
 */
function asksSomethingElse(words: string, question: string): boolean {
  const last = lastParagraph(words);
  const isNamed = question !== '' && asksForSomething(last);
  return isNamed && !namesSecret(question) && !namesLogin(question) && !demandsSecretOrLogin(last);
}

/** Claude Code's banner asks for nothing, and neither does the line that has started it. A narrow pane wraps that anywhere. */
const START_RE = new RegExp(`API\\s+Usage\\s+Billing|${[...'KEST_HOOK_TOKEN'].join('\\s*')}`, 'g');

function sampleOf(text: string): string {
  return text.replace(START_RE, '').slice(-SAMPLE_CHARS);
}

export function isInteractiveMenuOrPermissionAttention(rows: Rows, promptQuestion?: string | null): boolean {
  const bottom = trimRows(rowsBelowInputBox(rows)).slice(-MENU_ROWS).join('\n');
  return Boolean(promptQuestion) || asksAboutProject(rows) || MENU_SIGNS.some((sign) => sign.test(bottom));
}

/** Whether what is typed now may be a password, a key or a code, which must be kept nowhere. */
export function asksForSecret(rows: Rows): boolean {
  const last = rows.findLast((row) => !isFooterOrRuleLine(row)) ?? '';
  return findIdleComposerIndex(rows) < 0 && SECRET_PROMPT_RE.test(last);
}
