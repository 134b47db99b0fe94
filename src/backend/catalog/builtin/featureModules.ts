import { uiMessage } from '../../../shared/language/authoredText';
import type { FeatureModule } from '../../projects/neighbours';

/** What projects can add to themselves, when their board has the peripheral. */
export const FEATURE_MODULES: Readonly<Record<string, FeatureModule>> = {
  gpio: {
    title: uiMessage('ui.7c87ab37b6e6'),
    summary: uiMessage('ui.4aba51fd5281'),
    peripheral: 'gpio',
  },
};
