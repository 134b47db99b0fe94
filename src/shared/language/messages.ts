export type MessageValues = Readonly<Record<string, string | number>>;

/** Where in an answer a translatable text stands: the steps that lead to it, its key and its values. */
export interface MessagePlace {
  path: (string | number)[];
  key: string;
  values: Record<string, string>;
}

/** All texts of one language: message key to text with named placeholders such as "{name}". */
export interface LanguagePack {
  version: 1;
  locale: string;
  name: string;
  messages: Record<string, string>;
}
