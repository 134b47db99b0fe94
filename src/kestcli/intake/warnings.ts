/*
 * Matches the text of each file in a draft against a table of patterns and turns the hits into
 * messages for the user. They stand between a notice for documents without badges and a list of
 * the paths left out. Nothing is blocked or altered here; the caller only gets the texts.
 */
import { type UiText, uiText } from '../../shared/language/authoredText';
import type { Draft } from './describe';

/** Agents act on what they read. None of these proves harm, so the user decides. */
const SUSPECT: [RegExp, (place: { path: string; line: number }) => UiText][] = [
  [
    /[\u202A-\u202E\u2066-\u2069\u{E0000}-\u{E007F}]/u,
    (place) => uiText('{path}, line {line}: invisible characters, which can hide text from you.', place),
  ],
  [
    /\b(ignore|disregard) (all |any |the |your ){0,2}(previous|prior|above|earlier) (instructions|rules)/i,
    (place) => uiText('{path}, line {line}: tells an agent to ignore its instructions.', place),
  ],
  [
    /\b(curl|wget) [^\n|]{1,300}\| ?(sudo )?(ba|z)?sh\b/,
    (place) => uiText('{path}, line {line}: runs a script straight from the network.', place),
  ],
  [
    /-----BEGIN [A-Z ]{0,20}PRIVATE KEY-----/,
    (place) => uiText('{path}, line {line}: a private key, which every agent could read.', place),
  ],
];

/** What the user should know before a document goes into the library. */
export function warningsAbout({ files, badges = [] }: Draft, leftOut: string[]): UiText[] {
  const suspicions = files.flatMap(({ rel_path: path, text }) =>
    SUSPECT.flatMap(([pattern, warning]) => {
      // Finds the first match only, so a pattern warns at most once per file.
      const index = text.search(pattern);
      return index < 0 ? [] : [warning({ path, line: text.slice(0, index).split('\n').length })];
    }),
  );
  // An eleventh path shows only as the ellipsis; an empty list gives an empty string, which drops
  // the message below.
  const paths = leftOut.slice(0, 10).join(', ') + (leftOut.length > 10 ? ', …' : '');
  return [
    ...(badges.length === 0
      ? [uiText('Nobody has certified this document. Read it first: agents will follow what it says.')]
      : []),
    ...suspicions,
    ...(paths ? [uiText('Links and files without text are left out: {paths}', { paths })] : []),
  ];
}
