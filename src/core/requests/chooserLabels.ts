import { t } from '../../shared/language';
import type { ChooserLabels } from '../desktop/types';

/** Buttons of a chooser, in the user's language. */
export function chooserLabels(): ChooserLabels {
  return { choose: t('ui.c7f937836f5d'), cancel: t('ui.19766ed6ccb2') };
}
