/*
 * Turns the stored setup status into three badges, one per step. Each helper returns undefined for
 * a step that has no status yet, and the list then falls back to the shared "checking" badge, so
 * not yet checked never looks like failed.
 */
import { useAtomValue } from 'jotai';
import type { SetupStatus } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Tag, type Tone } from '../../ui';
import { boardReach } from './boardReach';
import { setupAtom } from './boardSetup';

/** How far each of the three steps is. */
export function StepBadges() {
  const status = useAtomValue(setupAtom);
  const unchecked: Badge = { tone: 'ask', text: say('CHECKING') };
  // The order of the rows gives the step numbers through index + 1, so moving a row renumbers it.
  const steps: [id: string, title: string, badge: Badge | undefined][] = [
    ['badgeStep1', say('Wiring and Identity Check'), connectionBadge(status.step1_connection)],
    [
      'badgeStep2',
      say('Local Cross-compilation Toolchains'),
      readyBadge(status.step2_toolchain, say('PASS · Ready'), say('Not Installed')),
    ],
    [
      'badgeStep3',
      say('Skills and Project Harness Injection'),
      readyBadge(status.step3_skill_harness, say('PASS · Injected'), say('Missing Files')),
    ],
  ];
  return (
    <ol className="setup-steps">
      {steps.map(([id, title, badge = unchecked], index) => (
        <li key={id}>
          <span>
            <strong>{say('Step {number}.', { number: index + 1 })}</strong> {title}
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
 * Ready wins outright. Otherwise, with SSH unconnected and only X20 found, boardReach gives
 * 'partial' and the badge asks for attention instead of reporting an error.
 */
function connectionBadge(connection: SetupStatus['step1_connection'] | undefined): Badge | undefined {
  if (!connection) return undefined;
  if (connection.ready) return { tone: 'ok', text: say('PASS · Connected') };
  return boardReach(connection) === 'partial'
    ? { tone: 'ask', text: say('USB Only · No Network') }
    : { tone: 'err', text: say('Disconnected') };
}

/**
 * Serves steps two and three, which differ only in wording. The const assertions keep tone a
 * literal, as Badge requires, instead of widening it to string.
 */
function readyBadge(step: { ready: boolean } | undefined, pass: string, fail: string) {
  if (!step) return undefined;
  return step.ready ? ({ tone: 'ok', text: pass } as const) : ({ tone: 'err', text: fail } as const);
}
