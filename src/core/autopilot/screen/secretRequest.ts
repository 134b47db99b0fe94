import { tellsUserToLogIn } from './loginRequest';

const SECRET_OR_ACCOUNT_RE =
  /\b(?:api[\s_-]?key|access[\s_-]?token|secret[\s_-]?key|private[\s_-]?key|password|passphrase|otp|2fa|two[\s-]?factor|mfa|sign\s+in|log\s+in|authenticate|oauth|credit\s+card|billing|payment)\b|密碼|金鑰|憑證|登入|驗證碼/i;
const ASKING_RE = /[?？:]|enter|provide|paste|please|需要|請輸入/i;

/**
 * Whether an agent that speaks of secrets or accounts asks for one. `words` is the part of its text that can ask.
 * Whoever builds a login page names passwords in every report, which ends with a list or an offer.
 */
export function asksForSecretOrAccount(text: string, words: string): boolean {
  const sentences = words.replace(ADDRESS_RE, '').split(SENTENCE_END_RE);
  if (sentences.some(tellsUserToLogIn)) return true;
  if (!SECRET_OR_ACCOUNT_RE.test(text)) return false;
  const lacksSecret = sentences.some((one) => namesSecret(one) && LACKING_RE.test(one));
  return sentences.some((one) => ASKING_RE.test(lacksSecret ? one : withoutReport(one)));
}

/** `http://localhost:3000/pay?step=2`, and the colon in `login.ts:42` or "12:30". */
const ADDRESS_RE = /\b[a-z][\w+.-]*:\/\/\S*[^\s.,:;!?。，：？！)\]'"`*]|(?<=\w):(?=[\w/])/gi;

const SENTENCE_END_RE = /(?<=[.!?？。！])\s+|\n\s*\n|\n(?=\s*(?:[-*•●⏺]|\d+\.)\s)/u;
const LACKING_RE =
  /\b(?:missing|lack(?:s|ing)?|waiting for|not (?:set|configured|available|found)|(?:have|is|are) no|(?:do not|don['’]t) have|(?:I|we)(?:['’]ll| will| still)? need|(?:I|we) (?:cannot|can['’]t|could not|couldn['’]t)|needs? your)\b|缺|沒有/i;
const OFFER_RE =
  /\b(?:want me to|should I|shall I|would you like me to)\b.*[?？][\s*_]*$|(?:要我|我要|是否要).*[?？][\s*_]*$/isu;
/** "Files:", "Tests passed:", "Here is a summary:" */
const REPORT_LABEL_RE =
  /^\W*(?:[\w'’]+ ){0,4}(?:files?|changes?|changed|tests?|checks?|summary|results?|details|did|done|added|updated|fixed|removed|verified|檔案|變更|測試|摘要|結果)(?: \w+)?:/gimu;
/** What follows may well be the user's to do. */
const PLAN_LABEL_RE = /^\W*(?:next )?(?:steps?|status|notes?):/gim;

function withoutReport(sentence: string): string {
  const keepIfSecret = (part: string) => (namesSecret(part) ? part : '');
  if (OFFER_RE.test(sentence)) return keepIfSecret(sentence);
  const rest = sentence.replace(REPORT_LABEL_RE, keepIfSecret);
  return namesSecret(sentence) ? rest : rest.replace(PLAN_LABEL_RE, '');
}

/** In more words than the agent's whole text is searched for: in doubt the user is asked. */
function namesSecret(text: string): boolean {
  return (
    SECRET_OR_ACCOUNT_RE.test(text) ||
    /\b(?:accounts?|credentials?|tokens?|secrets?|keys?|cards?|code|sign\s+up|pay|buy)\b/i.test(text)
  );
}
