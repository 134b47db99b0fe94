/*
 * "You need to log in to npm first." is the user's to do, whatever stands around it. Lists of changes are in the same
 * mood, "Log in with Google" or "Add password reset", and ask for nothing.
 */

const LOG_IN = String.raw`(?:(?:re-?)?(?:log|sign)[ -]?(?:back )?in(?:to)?|authenticate)\b`;
const LOGGED_IN = String.raw`(?:logged|signed) in\b`;
const SECRET = String.raw`(?:(?:api|access|secret|private)[ _-]?key|[ _]token|password|passphrase|credentials|(?:2fa|one-time|verification) code)\b`;
const SECRET_NOUN = String.raw`(?:\w*_(?:key|token|password|secret)|(?:\w+-)?(?:keys?|tokens?|passwords?|passphrases?|secrets?|credentials|otp|code|cards?|accounts?))\b`;
/** Between a noun and what is said of it. */
const LINK =
  'for|of|to|from|in|on|with|without|so|that|which|I|we|you|it|is|are|has|before|after|until|because|since|if|when|while|as|at|by|but';
/** "the API key of the shop" and "`NPM_TOKEN`", not "a page for the password" or "token refresh". */
export const SECRET_ITSELF = [
  String.raw`(?:(?!(?:${LINK})\b)[^\s.:(]+\s+){0,5}?`,
  String.raw`[\x60*"']*${SECRET_NOUN}[\x60*"')]*`,
  String.raw`(?=\s*$|\s*[^\w\s]|\s+(?:${LINK}|(?:and|or) (?:the|an?|its|your))\b)`,
].join('');
const GIVE_SECRET = String.raw`(?:set|add|export|enter|provide|paste|put|create|copy) (?:\S+ ){0,4}?\S*${SECRET}`;
/** "run `npm login`" or "type /mcp to log in", not "run the login tests" */
const RUN_LOGIN = String.raw`(?:run|type|use|complete|finish) (?:\S+ ){0,4}?(?:[\W_]*(?:login|sign-in)\b(?! \w*(?:tests?|page|form|flow|script)\b)|to ${LOG_IN})`;
const STEP = `(?:${LOG_IN}|(?:be )?${LOGGED_IN}|${RUN_LOGIN}|${GIVE_SECRET}|an? (?:\\S+ ){0,2}\\S*${SECRET})`;
const ORDER = [
  String.raw`${LOG_IN}(?: (?:to|at|on|here|there|first|again|before|(?:with|using) your)\b|(?<=into)|[.!](?= |$)|,? (?:and )?(?:then|tell|let)\b)(?!(?: \S+){0,4} (?:works?|is|are|was|fails?)\b)`,
  RUN_LOGIN,
  String.raw`(?=.*\b(?:your?|then)\b)${GIVE_SECRET}`,
].join('|');
const REQUESTS = [
  String.raw`\byou(?:['’]ll| will)?(?: first| still| also| now)* (?:need|have|must|should)(?: to)?(?: first| also)* ${STEP}`,
  String.raw`\b(?:can|could|would) you (?:please )?${STEP}`,
  String.raw`\b(?:needs?|requires?|wait(?:ing)? for) you to ${STEP}`,
  String.raw`\b(?:until|make sure(?: that)?) you(?:['’](?:ve|re)| have| are)? ${STEP}`,
  String.raw`\b(?:needs?|without|waiting for) your (?:\S+ ){0,3}\S*${SECRET}`,
  String.raw`\bI need (?:an?|the) (?=(?:\S+ ){0,3}\S*${SECRET})${SECRET_ITSELF}`,
  String.raw`\bI (?:cannot|can['’]t|could(?: not|n['’]t)) .*\b(?:without|because|until)\b.*${SECRET}`,
  String.raw`\b(?:tell me|let me know)\b.*\b${LOGGED_IN}|\b${LOGGED_IN}.*\b(?:tell me|let me know)\b`,
  String.raw`\b(?:give|send|tell) me (?:the|your) (?:\S+ ){0,3}\S*${SECRET}`,
  String.raw`\bplease (?:${ORDER})`,
  // "To deploy, log in to …"
  String.raw`^[\s\p{P}\p{S}\d]*(?:(?:to|before|for|if|when|once|after|next)\b[^,:]{0,80}[,:] )?(?:(?:then|first|next|now|just|(?:don['’]t forget|make sure) to),? )*(?:${ORDER})`,
  `請先?(?:登入|設定.*(?:密碼|金鑰|${SECRET})|執行.*login)|直到[你您]登入`,
].map((pattern) => new RegExp(pattern, 'iu'));

const MUST = String.raw`\byou(?:['’]ll| will)? (?:need to|have to|must)`;
/** What the new login does: "You must be logged in to see /orders, and after an hour, then you have to sign in again." */
const DESCRIPTION_RE = new RegExp(
  [
    String.raw`${MUST} (?:${LOG_IN}|be ${LOGGED_IN}) to (?:(?:see|view|open|visit|reach|add|place|leave|post) (?:["'\x60*]*/\w|(?:\S+ ){0,4}(?:pages?|cart|orders?|checkout|profile|comments?|reviews?)\b)|check out\b|comment\b)`,
    String.raw`\bthen ${MUST} ${LOG_IN} again\b`,
  ].join('|'),
  'giu',
);

const FOLLOW_UP_RE = /\bplease\s+do\s+(?:so|that|this|it)\b/i;

const NAMES_LOGIN_RE = new RegExp(String.raw`\b(?:${LOG_IN}|${LOGGED_IN}|authentication\b)`, 'i');

export function namesLogin(text: string): boolean {
  return NAMES_LOGIN_RE.test(text);
}

/** `next` is the sentence after it. */
export function tellsUserToLogIn(sentence: string, next = ''): boolean {
  const isForUser = FOLLOW_UP_RE.test(`${sentence} ${next}`);
  const told = isForUser ? sentence : sentence.replace(DESCRIPTION_RE, '');
  return REQUESTS.some((pattern) => pattern.test(told));
}
