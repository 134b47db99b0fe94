import { unwrap } from '../../models/answers/text';
import { SECRET_ITSELF, tellsUserToLogIn } from './loginRequest';

/** Also `STRIPE_SECRET_KEY` and `GITHUB_TOKEN`. */
const SECRET_OR_ACCOUNT_RE =
  /\b(?:api[\s_-]?key|access[\s_-]?token|secret[\s_-]?key|private[\s_-]?key|password|passphrase|otp|2fa|two[\s-]?factor|mfa|sign\s+in|log\s+in|authenticate|oauth|credit\s+card|billing|payment)\b|密碼|金鑰|憑證|登入|驗證碼|_(?:key|token|password|secret)\b|\b(?:api|access|secret|private)[\s_-](?:keys|tokens)\b|\bcredentials\b|\bverification\s+code\b/i;
/**
 * "Please check the page" asks for nothing that is secret, and neither do "我需要新密碼的頁面", `user?.name` and
 * `price ?? 0`.
 */
const ASKING_RE =
  /(?<!\s\?)\?(?![\w.:?([])|？|(?:^\W*|\b(?:and|then)\s+)(?:enter|provide|paste)\b|\bplease\b(?!\s+(?:check|test|try|review|verify))|[你您]需要|需要[你您]的(?!使用者).{0,8}(?:密碼|金鑰|憑證|驗證碼)|我(?:還|仍)?需要[\s\S]*(?:[你您]|(?:密碼|金鑰|憑證|驗證碼)\s*(?:$|\p{P}))|(?:請|麻煩)(?!.*(?:檢查|確認|測試|查看|試))/iu;

/**
 * Whether an agent that speaks of secrets or accounts asks for one. `words` is the part of its text that can ask.
 * Whoever builds a login page names passwords in every report, which ends with a list, an offer or a question about
 * something else.
 */
export function asksForSecretOrAccount(text: string, words: string): boolean {
  if (demandsSecretOrLogin(words)) return true;
  const whole = unwrap(text);
  if (!SECRET_OR_ACCOUNT_RE.test(whole)) return false;
  const sentences = withIntroductions(sentencesOf(words));
  const lacking = sentences.filter((one) => namesSecret(one) && LACKING_RE.test(one));
  const asking = sentences.filter((one) => ASKING_RE.test(one));
  return (
    PROMPT_RE.test(unwrap(words)) ||
    lacking.some((one) => asking.length > 0 || /[:：]/.test(one)) ||
    asking.some((one) => namesSecret(one) && !isOffer(one))
  );
}

/** "You need to log in to npm first.", "I need your API key." */
export function demandsSecretOrLogin(words: string): boolean {
  const sentences = sentencesOf(words);
  return sentences.some((one, index) => tellsUserToLogIn(one, sentences[index + 1]));
}

/** Whether any of its sentences asks the user for anything. */
export function asksForSomething(text: string): boolean {
  return sentencesOf(text).some((one) => ASKING_RE.test(one) || WAITING_RE.test(one));
}

function sentencesOf(text: string): string[] {
  return unwrap(text.replace(REQUEST_ROW_RE, '$&\n'))
    .replace(QUOTE_RE, '""')
    .replace(ADDRESS_RE, '')
    .split(SENTENCE_END_RE);
}

/** "請提供密碼" stays a request when "測試都通過了" stands on the next row. */
const REQUEST_ROW_RE = /(?:請|麻煩)[^，。！？\n]*(?:密碼|金鑰|憑證|驗證碼)[^，。！？\n]*$/gmu;

/** What a program says, such as "Please sign in", is not said to the user. */
const QUOTE_RE = /"[^"]{1,100}"|“[^”]{1,100}”|「[^」]{1,100}」/gu;
/** `http://localhost:3000/pay?step=2`, and the colon in `login.ts:42` or "12:30". */
const ADDRESS_RE = /\b[a-z][\w+.-]*:\/\/\S*[^\s.,:;!?。，：？！)\]'"`*]|(?<=\w):(?=[\w/])/gi;

/** Not the "!" of `! npm login`, nor the number of an item. */
const SENTENCE_END_RE = /(?<=[^\s`][.!?])(?<!^\s*\d+\.)\s+|(?<=[？。！，])|\n/mu;
/** Of the user, or a secret, which may stand in a list below: the agent also says what it still has to build. */
const NEEDED = String.raw`(?:.*\bfrom you\b|\s+you\b|(?:[^:：]*[:：]\W*(?:\d+\.\W*)?|\s+(?:\w+\s+)?is\s+|\s+)(?:your\b|${SECRET_ITSELF}))`;
const WAITING = String.raw`\b(?:waiting for|(?:I|we)(?:['’]ll| will| still)? need(?! to))\b${NEEDED}`;
const WAITING_RE = new RegExp(WAITING, 'is');
const LACKING_RE = new RegExp(
  [
    String.raw`\b(?:(?:is|are|still) missing|lack(?:s|ing)?|(?:not|\w+n['’]t) (?:set|configured|available|found)|(?:have|is|are) no|(?:do not|don['’]t) have|(?:I|we) (?:cannot|can['’]t|could not|couldn['’]t)|needs? your)\b`,
    WAITING,
    '缺|沒有',
  ].join('|'),
  'is',
);
/** "[sudo] password for dev:" at the very end */
const PROMPT_RE =
  /(?:\b(?:username|password|passphrase|key|token|code|otp|pin)\b|密碼|金鑰|驗證碼)[^\n]{0,80}[:：][\s*_`]*$/i;

const ITEM_RE = /^\s*(?:[-*•●⏺]|\d+\.)\s/;
const NEEDS_LIST_RE =
  /(?:\b(?:I|we)(?:['’]ll| will| still| also)* need\b(?! to\b)|\bneeds? from you\b|\bwaiting for\b|(?:^\W*|\b(?:please|could you|can you) )(?:provide|send|give|enter|paste|share)\b|我(?:還|仍)?需要|請提供).*[:：][\s*_]*$/isu;

/** "I need the following:" is said of each item of the list below it. */
function withIntroductions(sentences: string[]): string[] {
  let introduction = '';
  return sentences.map((one) => {
    // The tools mark the beginning of a reply like an item.
    if (ITEM_RE.test(one) && !NEEDS_LIST_RE.test(one)) return introduction + one;
    if (one.trim()) introduction = NEEDS_LIST_RE.test(one) ? `${one} ` : '';
    return one;
  });
}

/** "Should I use your credit card?" is none, and neither is "Which API key should I use?". */
function isOffer(sentence: string): boolean {
  return (
    /\b(?:want me to|should I|shall I|would you like me to)\b|要我|我要|是否要/i.test(sentence) &&
    !/\b(?:your|buy|pay)\b|[你您]的/i.test(sentence) &&
    !WHICH_SECRET_RE.test(sentence)
  );
}

const WHICH_SECRET_RE =
  /\b(?:which|what|whose) (?:\S+ ){0,5}(?:keys?|tokens?|passwords?|passphrase|credentials|accounts?|card) (?:should|shall) I\b|哪.{0,8}(?:金鑰|密碼|帳號|憑證)/iu;

/** In more words than the agent's whole text is searched for: in doubt the user is asked. */
export function namesSecret(text: string): boolean {
  return (
    SECRET_OR_ACCOUNT_RE.test(text) ||
    /\b(?:accounts?|tokens?|secrets?|keys?|cards?|code|sign\s+up|pay|buy)\b/i.test(text)
  );
}
