import { say } from '../../../shared/language';
import type { ChooserLabels } from '../../desktop/types';

/** Buttons of a chooser, in the user's language. */
export function chooserLabels(): ChooserLabels {
  return { choose: say('Choose'), cancel: say('Cancel') };
}
