import { t } from '../language';
import { isPlainObject } from './plainObjects';
import type { JsonObject, JsonValue } from './records';

export type AutopilotLevel = 0 | 1 | 2 | 3;

const LEVELS: readonly AutopilotLevel[] = [0, 1, 2, 3];

/** The level that a value stands for, be it a number, its text or a switch; the fallback when it is none. */
export function normalizeAutopilotLevel(value: unknown, fallback: AutopilotLevel = 0): AutopilotLevel {
  const readable = value === null || ['number', 'string', 'boolean'].includes(typeof value);
  const number = readable ? Number(value) : Number.NaN;
  return LEVELS.find((level) => level === number) ?? fallback;
}

/** Where merged settings come from. A file that is merely read has neither an edit nor settings before it. */
export interface SettingsOrigin {
  /** What was written, before the defaults were laid under it. */
  raw: JsonObject;
  /** The settings that held before an edit. */
  previous?: JsonObject;
  /** The one setting that an edit changed. */
  keyPath?: readonly string[];
}

/**
 * Settings in which the Autopilot's switch, its level and the level that switching on brings back agree. People
 * write one of them, or both switch and level; what they changed decides, and when in doubt the Autopilot is off.
 */
export function syncAutopilotFields(merged: JsonObject, origin: SettingsOrigin): JsonObject {
  const section = merged.experimental;
  if (!section || Array.isArray(section)) return merged;
  if (!isPlainObject(section)) throw new Error(t('settings.experimentalNotObject'));

  const before = isPlainObject(origin.previous?.experimental) ? origin.previous.experimental : undefined;
  const remembered = rememberedLevel(before?.autopilot_last_level ?? section.autopilot_last_level);
  const level = decideLevel(section, before, remembered, origin);
  return {
    ...merged,
    experimental: {
      ...section,
      autopilot: level > 0,
      autopilot_level: level,
      autopilot_last_level: level || remembered,
    },
  };
}

const rememberedLevel = (value: JsonValue | undefined) => normalizeAutopilotLevel(value, 1) || 1;

function decideLevel(
  section: JsonObject,
  before: JsonObject | undefined,
  remembered: AutopilotLevel,
  { raw, keyPath }: SettingsOrigin,
): AutopilotLevel {
  const level = normalizeAutopilotLevel(section.autopilot_level);
  const switchedOn = level || remembered;

  const edited = keyPath?.length === 2 && keyPath[0] === 'experimental' ? keyPath[1] : undefined;
  if (edited === 'autopilot') return section.autopilot === true ? switchedOn : 0;
  if (edited === 'autopilot_level') return level;

  const written = isPlainObject(raw.experimental) ? raw.experimental : {};
  const namesLevel = Object.hasOwn(written, 'autopilot_level');
  const namesSwitch = Object.hasOwn(written, 'autopilot');
  const on = written.autopilot === true;
  if (namesLevel && namesSwitch) {
    const levelChanged = before !== undefined && level !== before.autopilot_level;
    const switchChanged = before !== undefined && on !== before.autopilot;
    if (levelChanged && !switchChanged) return level;
    if (switchChanged && !levelChanged) return on ? switchedOn : 0;
    return on ? level : 0;
  }
  if (namesLevel) return level;
  if (namesSwitch) return on ? normalizeAutopilotLevel(before?.autopilot_level) || remembered : 0;
  return section.autopilot ? switchedOn : 0;
}
