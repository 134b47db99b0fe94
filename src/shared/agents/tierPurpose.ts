/*
 * Gives each model tier the sentence that `describeTiers` puts into its status; a tier added
 * without one fails to compile.
 */
import { say } from '../language';
import type { ModelTier } from './modelTiers';

export const TIER_PURPOSE: Readonly<Record<ModelTier, string>> = {
  high: say('Complex architecture, hardware root-cause analysis, multi-file refactor.'),
  medium: say('Everyday embedded coding, peripheral drivers, and closed-loop verification.'),
  low: say('Fast log inspection, status summarization, and high-frequency checks.'),
};
