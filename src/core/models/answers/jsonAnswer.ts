import { parseJsonObject } from '../../../shared/jsonValues';

/** Unlike the "{ Cart }" or "{id}" in what a model says about code. */
const START_RE = /\{\s*"/;

/** The one JSON object in a model's answer, whatever the model wrote around it. */
export function readJsonAnswer(text: string): Record<string, unknown> | undefined {
  const start = text.search(START_RE);
  let end = start < 0 ? start : text.lastIndexOf('}');
  while (end > start) {
    const answer = parseJsonObject(text.slice(start, end + 1));
    if (answer) return START_RE.test(text.slice(end)) ? undefined : answer;
    end = text.lastIndexOf('}', end - 1);
  }
  return undefined;
}
