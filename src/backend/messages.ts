import type { AuthoredText } from '../shared/language/authoredText';

export { uiMessage, withLanguageMetadata } from '../shared/language/authoredText';

/** A text for people: from the catalogue, so that a window can show it in its own language, or fixed English. */
export type KeyedText = string | AuthoredText;
