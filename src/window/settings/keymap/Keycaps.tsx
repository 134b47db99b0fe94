/*
 * Draws a chord as key labels with a comma between strokes, so two strokes show one comma. An
 * empty chord leaves an empty span, which is why the callers check the length first and show a
 * text instead.
 */
import { Fragment } from 'react';
import { formatStrokeForDisplay } from '../../../shared/keymap/display';
import type { KeyStroke } from '../../../shared/keymap/strokes';
import { KeyLabel } from '../../../ui';

export function Keycaps({ chord }: { chord: readonly KeyStroke[] }) {
  return (
    <span className="keymap-keycaps">
      {chord.map((stroke, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a chord may hold one stroke twice
        <Fragment key={at}>
          {at > 0 && ','}
          <KeyLabel>{formatStrokeForDisplay(stroke)}</KeyLabel>
        </Fragment>
      ))}
    </span>
  );
}
