/*
 * Sums up the shared setup state as three badges, one for each step. The two badge functions judge
 * a step that has an answer and return undefined for one that has none; the list then fills in a
 * common badge for unchecked steps.
 */
import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { Tag, type Tone } from '../../../ui';
import type { SetupStatus } from './answers';
import { boardLinkGapAtom, setupAtom } from './BoardSetup';
import { boardReach } from './boardReach';

/** How far each of the three steps is. */
export function StepBadges() {
  const status = useAtomValue(setupAtom);
  const cannotCheck = useAtomValue(boardLinkGapAtom) !== undefined;
  // A missing answer has two readings: with a gap in the link the step is idle, otherwise it still
  // asks to be checked.
  const unchecked: Badge = cannotCheck
    ? { tone: 'idle', text: t('ui.881d23f6ba57') }
    : { tone: 'ask', text: t('ui.aa9e78712422') };
  const steps: [id: string, title: string, badge: Badge | undefined][] = [
    ['badgeStep1', t('ui.cb3246754f67'), connectionBadge(status.step1_connection)],
    [
      'badgeStep2',
      t('ui.3ea99c284418'),
      readyBadge(status.step2_toolchain, t('ui.182e518b14c2'), t('ui.d08041a732ad')),
    ],
    [
      'badgeStep3',
      t('ui.540c165825e3'),
      readyBadge(status.step3_skill_harness, t('ui.5bf2d550923e'), t('ui.60645fbb3277')),
    ],
  ];
  // The default for badge applies to undefined only, so a badge function that returned null would
  // break the row.
  return (
    <ol className="setup-steps">
      {steps.map(([id, title, badge = unchecked], index) => (
        <li key={id}>
          <span>
            <strong>{t('ui.a47aa5e8d1c3', { number: index + 1 })}</strong> {title}
          </span>
          <Tag id={id} tone={badge.tone}>
            {badge.text}
          </Tag>
        </li>
      ))}
    </ol>
  );
}

interface Badge {
  tone: Tone;
  text: string;
}

/**
 * A ready connection is settled before boardReach is asked. Of the rest, only 'partial' gets the
 * milder 'ask' tone; any other reach counts as an error.
 */
function connectionBadge(connection: SetupStatus['step1_connection'] | undefined): Badge | undefined {
  if (!connection) return undefined;
  if (connection.ready) return { tone: 'ok', text: t('ui.8084b934cfe0') };
  return boardReach(connection) === 'partial'
    ? { tone: 'ask', text: t('ui.7628c6c37660') }
    : { tone: 'err', text: t('ui.04dfac3671b4') };
}

/**
 * With no declared return type, `as const` is what keeps the tone a literal; as a plain string it
 * would not fit Badge.
 */
function readyBadge(step: { ready: boolean } | undefined, pass: string, fail: string) {
  if (!step) return undefined;
  return step.ready ? ({ tone: 'ok', text: pass } as const) : ({ tone: 'err', text: fail } as const);
}
