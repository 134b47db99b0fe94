import { useAtomValue } from 'jotai';
import { Button, type ButtonProps } from '../../ui';
import { boardLinkGapAtom } from './boardSetup';

/** A button that asks something of the board: it rests, and says why, where no board can be asked. */
export function BoardButton({ tooltip, ...button }: ButtonProps) {
  const gap = useAtomValue(boardLinkGapAtom);
  return <Button size="small" {...button} tooltip={gap ?? tooltip} disabled={button.disabled || !!gap} />;
}
