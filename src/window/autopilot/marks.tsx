import type { ReactNode } from 'react';
import type { GateResultRecord } from '../../shared/autopilot/gates';
import type { GoalLevel, GoalRun } from '../../shared/autopilot/goalRuns';
import { t } from '../../shared/language';
import { StatusGlyph, Tag, type Tone } from '../../ui';
import './marks.css';

// What several of the Autopilot's screens show alike.

export const AUTOPILOT_LEVEL_LABEL_KEY: Record<GoalLevel, string> = {
  1: 'autopilot.level.cautious',
  2: 'autopilot.level.balanced',
  3: 'autopilot.level.max',
};

// A stored run may hold words of another version. They are shown as they stand, since each known one claims something.

export function nameOf(labelKeys: Record<string, string>, word: string | number): string {
  const key = Object.hasOwn(labelKeys, word) ? labelKeys[word] : undefined;
  return key ? t(key) : String(word);
}

export interface WordFacts {
  labelKey: string;
  tone?: Tone;
  icon?: ReactNode;
}

/** The name of a stored word, and what else this version knows of it. */
export function factsOf<Facts extends WordFacts>(
  words: Record<string, Facts>,
  word: string,
): Partial<Facts> & { name: string } {
  const facts: Partial<Facts> = (Object.hasOwn(words, word) && words[word]) || {};
  return { ...facts, name: facts.labelKey ? t(facts.labelKey) : word };
}

/** How much the Autopilot may decide in a run. */
export function FreedomTags({ run }: { run: GoalRun }) {
  return (
    <>
      <Tag>{nameOf(AUTOPILOT_LEVEL_LABEL_KEY, run.level)}</Tag>
      <Tag>
        {t(run.allowAutoDeny ? 'autopilot.allowAutoDeny.onBadge' : 'autopilot.allowAutoDeny.offBadge')}
      </Tag>
    </>
  );
}

export function AgentTag({ title }: { title: string | undefined }) {
  if (!title) return null;
  return (
    <Tag tone="outline" className="autopilot-agent" tooltip={title}>
      <span className="autopilot-name">{title}</span>
    </Tag>
  );
}

export function GateResults({ results, withExit }: { results: GateResultRecord[]; withExit?: boolean }) {
  if (results.length === 0) return null;
  return (
    <ul className="autopilot-gate-results">
      {results.map(({ id, passed, gateLabel, exitCode, durationMs, isolationMode }) => (
        <li key={id} className="autopilot-line">
          <Tag tone={passed ? 'ok' : 'err'} icon={<StatusGlyph status={passed ? 'completed' : 'failed'} />}>
            {passed ? 'PASS' : 'FAIL'}
          </Tag>
          <span>{gateLabel}</span>
          <span className="autopilot-note">
            {withExit && `exit=${exitCode ?? 'timeout'} · `}
            {`${Math.round(durationMs)}ms · ${isolationMode}`}
          </span>
        </li>
      ))}
    </ul>
  );
}
