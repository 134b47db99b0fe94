import { getAutopilotColorSpec } from '../../shared/autopilot/colors';

/** The colours of a run as style variables, for its tag and for the rows and panes that take part. */
export function goalColorVariables(key: string): Record<`--goal-${string}`, string> {
  const { accent, tint, border, text } = getAutopilotColorSpec(key);
  return { '--goal-accent': accent, '--goal-tint': tint, '--goal-border': border, '--goal-text': text };
}
