import { uiText } from '../../../shared/language/authoredText';
import type { FeatureModule } from '../records';

/** What projects can add to themselves, when their board has the peripheral. */
export const FEATURE_MODULES: Readonly<Record<string, FeatureModule>> = {
  gpio: {
    title: uiText('GPIO'),
    summary: uiText('Board line mapping, polarity, ownership and safe-state verification.'),
    peripheral: 'gpio',
  },
};
