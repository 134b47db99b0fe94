import { t } from '../language';
import type { ModelTier } from './modelTiers';

export const TIER_PURPOSE: Readonly<Record<ModelTier, string>> = {
  high: t('ui.56424edecf9a'),
  medium: t('ui.7c56a5e339d8'),
  low: t('ui.8266e2917290'),
};
