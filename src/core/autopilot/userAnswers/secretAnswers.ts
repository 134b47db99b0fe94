/** Stands in every record in the place of a key or a password. */
export const ANSWERED = '[answered]';

/** With a digit, or alone and not of letters only: "continue" and "I have logged in" stand in other texts, too. */
const SECRET_WORD_RE = /(?=\S*\d)\S{8,}|^(?=\S*[^\p{L}\s]\S)\S{8,}$/gu;

/** Of what the user has answered on a card for credentials, what must not be quoted from the agent's screen. */
export function secretWordsOf(answer: string): string[] {
  return answer.match(SECRET_WORD_RE) ?? [];
}

/** What an agent shows or says, without these words, however they are wrapped there. */
export function withoutSecrets(shown: string, words: readonly string[] = []): string {
  return words.reduce((text, word) => {
    const chars = [...word].map((char) => `\\u{${char.codePointAt(0)?.toString(16)}}`);
    return text.replace(new RegExp(chars.join('\\s*'), 'gu'), ANSWERED);
  }, shown);
}
