import type { Refused } from '../../../shared/autopilot/goalRuns';
import { say, t } from '../../../shared/language';
import { settingAt } from '../../../shared/settings/keyPaths';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { Settings } from '../../../shared/settings/records';
import type { ProviderManager } from '../../models/providerManager';
import { readAutopilotConfig } from '../../terminals/autopilot/autopilotServices';

export type AutopilotModelCheck = Pick<ProviderManager, 'validateAutopilotModel'>;

const SWITCH_LIMIT_MS = 20_000;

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

/**
 * Only switching the Autopilot on, or giving it another model while it is on, waits for a check. All else that the user
 * sets waits behind it, so not for long: a slow model's answer serves the next try.
 */
export async function checkAutopilotSettingsTransition(
  models: AutopilotModelCheck,
  previous: Settings,
  next: Settings,
): Promise<{ ok: true } | Refused> {
  const isChecked = isActive(previous) && JSON.stringify(modelOf(previous)) === JSON.stringify(modelOf(next));
  if (!isActive(next) || isChecked) return { ok: true };
  const detail = say(
    'The model has not answered within 20 seconds. It is still being asked: try again in a minute.',
  );
  const late: Refused = { ok: false, error: t('autopilot.error.modelDetail', { detail }) };
  const refused = new Promise<Refused>((resolve) => setTimeout(resolve, SWITCH_LIMIT_MS, late).unref());
  return Promise.race([checkAutopilotModel(models, next), refused]);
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
