import type { Refused } from '../../../shared/autopilot/goalRuns';
import { settingAt } from '../../../shared/settings/keyPaths';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { Settings } from '../../../shared/settings/records';
import type { ProviderManager } from '../../models/providerManager';
import { readAutopilotConfig } from '../../terminals/autopilot/autopilotServices';

export type AutopilotModelCheck = Pick<ProviderManager, 'validateAutopilotModel'>;

const NO_MODEL =
  'Autopilot requires a configured provider and working model in Settings → Model Tiers & Providers.';

/** Nothing that will need the Autopilot's model begins before that model has answered. */
export async function checkAutopilotModel(
  models: AutopilotModelCheck,
  settings: Settings,
): Promise<{ ok: true } | Refused> {
  const { ok, error } = await models.validateAutopilotModel(modelOf(settings));
  return ok ? { ok } : { ok, error: error || NO_MODEL };
}

/** Only switching the Autopilot on, or giving it another model while it is on, waits for a check. */
export async function checkAutopilotSettingsTransition(
  models: AutopilotModelCheck,
  previous: Settings,
  next: Settings,
): Promise<{ ok: true } | Refused> {
  const isChecked = isActive(previous) && JSON.stringify(modelOf(previous)) === JSON.stringify(modelOf(next));
  return isActive(next) && !isChecked ? checkAutopilotModel(models, next) : { ok: true };
}

export function hasAutopilotSwitched(previous: Settings, next: Settings): boolean {
  return ['autopilot', 'autopilot_level'].some(
    (name) => settingAt(previous, 'experimental', name) !== settingAt(next, 'experimental', name),
  );
}

function isActive(settings: Settings): boolean {
  const level = Number(settingAt(settings, 'experimental', 'autopilot_level'));
  return settingAt(settings, 'experimental', 'autopilot') === true && level > 0;
}

function modelOf(settings: Settings) {
  const { tier } = readAutopilotConfig(settings);
  const profile = settingAt(settings, 'models', tier);
  return { tier, profileOverride: isPlainObject(profile) ? profile : undefined };
}
