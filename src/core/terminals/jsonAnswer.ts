import { isPlainObject } from '../../shared/settings/plainObjects';

/** The JSON object in a model's answer, whatever the model wrote around it. */
export function readJsonAnswer(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
    return isPlainObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
