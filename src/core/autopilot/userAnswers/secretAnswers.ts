/** Stands in every record in the place of a key or a password. */
export const ANSWERED = '[answered]';

/** So short a text stands in too many others. */
const MIN_CHARS = 6;

/** What an agent shows or says, without these answers, however they are wrapped there. */
export function withoutSecrets(shown: string, answers: readonly string[] = []): string {
  return answers.reduce((text, answer) => {
    const chars = [...answer.replace(/\s+/g, '')].map((char) => `\\u{${char.codePointAt(0)?.toString(16)}}`);
    return chars.length < MIN_CHARS ? text : text.replace(new RegExp(chars.join('\\s*'), 'gu'), ANSWERED);
  }, shown);
}
