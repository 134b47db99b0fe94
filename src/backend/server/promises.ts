import type { ShownPath } from '../../shared/answers/desktop';
import type { AllAnswers } from '../../shared/answers/request';
import type { AuthoredText, UiText } from '../../shared/language/authoredText';
import type { JsonValue } from '../../shared/settings/records';

type Promised = AllAnswers & Record<`GET ${ShownPath}`, unknown>;

/** Nothing, where these tables answer all that pages have been promised. Otherwise what they answer in its place. */
export type BrokenPromises<Tables> = {
  [Route in keyof Promised]: AnswerTo<Route, Tables> extends Promised[Route]
    ? never
    : { route: Route; answers: AnswerTo<Route, Tables> };
}[keyof Promised];

type AnswerTo<Route, Tables> = [HandlerOf<Route, Tables>] extends [never]
  ? 'nobody handles it'
  : RecordOf<HandlerOf<Route, Tables>>;

type HandlerOf<Route, Tables> = Tables extends unknown
  ? { [Name in keyof Tables]: Route extends Covered<Name> ? Tables[Name] : never }[keyof Tables]
  : never;
type Covered<Name> = Name extends `${infer Start}*` ? `${Start}${string}` : Name;

/** What a handler answers when it does not fail. */
type RecordOf<Handler> = Handler extends (request: never) => infer Answer
  ? Awaited<Answer> extends { json: infer Json }
    ? Sent<Exclude<Json, { error: UiText }>>
    : never
  : never;

/** A value as it reaches the page. What another program has told has no type here, and fits every promise. */
type Sent<T> = unknown extends T
  ? T
  : JsonValue extends T
    ? never
    : T extends AuthoredText
      ? string
      : T extends object
        ? string extends keyof T
          ? never
          : { -readonly [Name in keyof T]: Sent<T[Name]> }
        : T;
