import type { ContextInstruction } from '../../../shared/autopilot/context';

/** Stands in Pelm's files in the place of a key or a password that the user has given on a card. */
export const ANSWERED = '[answered]';

/** Letters between digits, as in hardly any word or name of a file; or very long. */
const KEY_RE = /^(?:(?=.*\d.*\p{L}.*\d)[^./]{8,}|(?=.*\d)(?:[\w.-]{40,}|[\w/+]{40,}))$/u;

/** As the keys of well-known services begin. */
const SERVICE_RE =
  /^(?:[prsw]k[-_]|gh[oprsu]_|github_pat_|gl[a-z]+-|xox[a-z]-|xapp-|A[KS]IA|AIza|ya29\.|GOCSPX-|npm_|pypi-|hf_|gsk_|xai-|SG\.|whsec_|dop_v1_|shp[a-z]+_|eyJ)/;

const keys = new Set<string>();
/** Answers of one word to who asks for a password. Such a word is looked for nowhere else: it may be "done". */
const passwords = new WeakSet<ContextInstruction>();

/**
 * Notes what looks like a key, also in "STRIPE_KEY=sk-…". Where nobody has asked for one, so do sizes, versions and
 * hashes.
 */
export function noteKeys(answer: string, isAskedFor: boolean): void {
  for (const word of answer.split(/[\s"'`=:,;@]+|\.(?=\s|$)/))
    if (KEY_RE.test(word) && (isAskedFor || SERVICE_RE.test(word))) keys.add(word);
}

export function notePassword(answer: ContextInstruction): void {
  passwords.add(answer);
}

/** What an agent has been told, for a file. */
export function withoutPasswords<Told extends { instructions: ContextInstruction[]; workSummary: string }>(
  told: Told,
): Told {
  const given = told.instructions.filter((one) => passwords.has(one));
  return {
    ...told,
    instructions: told.instructions.map((one) => (given.includes(one) ? { ...one, text: ANSWERED } : one)),
    workSummary: given.reduce((line, { text }) => line.replaceAll(text, ANSWERED), told.workSummary),
  };
}

/** For a file or a report: a copy without the keys, however they are wrapped in it. */
export function withoutKeys<Value>(value: Value): Value {
  if (keys.size === 0) return value;
  const patterns = [...keys].map((key) => {
    const chars = [...key].map((char) => `\\u{${char.codePointAt(0)?.toString(16)}}`);
    return new RegExp(chars.join('\\s*'), 'gu');
  });
  const hide = (text: string) => patterns.reduce((rest, pattern) => rest.replace(pattern, ANSWERED), text);
  return JSON.parse(JSON.stringify(value), (_, one) => (typeof one === 'string' ? hide(one) : one));
}
