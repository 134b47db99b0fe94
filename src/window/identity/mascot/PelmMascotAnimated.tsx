import { type HTMLAttributes, useId, useLayoutEffect, useMemo, useState } from 'react';
import { tooltip } from '../../../ui';
import { useTerminalFocus } from '../../terminals/terminalFocus';
import { buildAnimatedPelmSvg, SCOPE_PREFIX } from './picture';
import { getPelmVariantMeta, type MascotState, type MascotVariantId, resolvePelmVariant } from './variants';

/** How long a state lasts before the mascot gets bored. */
const DEFAULT_AUTO_SECRET_MS: Partial<Record<MascotState, number>> = { waiting: 15_000, idle: 25_000 };

interface PelmMascotProps {
  state: MascotState;
  /** Forces or forbids the hidden variant; chance, time and presses then decide nothing. */
  secret?: boolean;
  secretChance?: number;
  /** 0 is never. */
  autoSecretAfterMs?: number;
  /** A press switches between the state's two variants. */
  interactive?: boolean;
  size?: number;
  showTile?: boolean;
  className?: string;
  title?: string;
  /** Must stay the same function: another one rolls the dice again. */
  onSecretTriggered?: (variantId: MascotVariantId) => void;
}

/** The mascot, which tells a state by pose, face and props. */
export function PelmMascotAnimated(props: PelmMascotProps) {
  const { state, interactive = false, size = 48, showTile = false } = props;
  const { isSecret, toggle } = useSecret(props);
  const { id, labelEn, labelZh } = getPelmVariantMeta(resolvePelmVariant(state, isSecret));
  const key = useId();
  const picture = useMemo(
    () => ({ __html: buildAnimatedPelmSvg(id, { size, showTile, scopeId: `${SCOPE_PREFIX}${key}-${id}` }) }),
    [id, size, showTile, key],
  );
  // Its motion has the window drawn in every frame, which delays the echo of keys.
  const holdsStill = useTerminalFocus();
  const press = interactive ? toggle : undefined;
  return (
    <span
      className={props.className}
      style={{
        display: 'inline-flex',
        flex: 'none',
        width: size,
        height: size,
        userSelect: 'none',
        cursor: press && 'pointer',
        '--mascot-play': holdsStill ? 'paused' : 'running',
      }}
      data-pelm-state={state}
      data-pelm-variant={id}
      data-pelm-secret={id !== state}
      {...tooltip(props.title ?? `${labelEn} (${labelZh})`)}
      {...(press && asButton(press))}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: markup of this folder's own drawings
      dangerouslySetInnerHTML={picture}
    />
  );
}

/** Whether the hidden variant is on, by chance, by time or by a press. No `toggle` where there is no choice. */
function useSecret(props: PelmMascotProps): { isSecret: boolean; toggle?: () => void } {
  const { state, secret, secretChance = 0.12, autoSecretAfterMs, onSecretTriggered } = props;
  const [isOn, setOn] = useState(false);
  const hidden = resolvePelmVariant(state, true);
  const isFree = secret === undefined && hidden !== state;
  const delay = autoSecretAfterMs ?? DEFAULT_AUTO_SECRET_MS[state] ?? 0;

  useLayoutEffect(() => {
    setOn(false);
    if (!isFree) return;
    const turnOn = () => {
      setOn(true);
      onSecretTriggered?.(hidden);
    };
    if (Math.random() < secretChance) return turnOn();
    if (delay <= 0) return;
    const timer = setTimeout(turnOn, delay);
    return () => clearTimeout(timer);
  }, [hidden, isFree, secretChance, delay, onSecretTriggered]);

  const toggle = () => {
    setOn(!isOn);
    if (!isOn) onSecretTriggered?.(hidden);
  };
  return isFree ? { isSecret: isOn, toggle } : { isSecret: secret === true };
}

const asButton = (press: () => void): HTMLAttributes<HTMLElement> => ({
  role: 'button',
  tabIndex: 0,
  onClick: press,
  onKeyDown: (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    press();
  },
});
