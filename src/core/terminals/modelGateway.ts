import type { ProviderManager } from '../models/providerManager';

/** What terminals need of the application's models. */
export type TerminalModels = Pick<
  ProviderManager,
  'getExecutionEnvironment' | 'getPiDefaultCliArgs' | 'getActiveProfile' | 'completeText' | 'runToolLoop'
>;
