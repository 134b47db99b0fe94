/*
 * Draws the head of one tier's settings: whether it is the default tier, a button to make it so, a
 * button that checks its connection, and the outcome of its last check. It keeps no state of its
 * own. The settings and the two atoms of the models service tell it what to show, and its clicks
 * go to the editing and models services, whose writes to those atoms draw it anew.
 */
import { useAtomValue } from 'jotai';
import { Play } from 'lucide-react';
import { say } from '../../../shared/language';
import { Button, Message, Tag } from '../../../ui';
import { sectionOf, settingsAtom } from '../../state/settings';
import type { SettingsServices } from '../controls/controlProps';

/** Whether a tier is the default one, and whether its model answers. */
export function TierHeader({ tier, editing, models }: SettingsServices & { tier: string }) {
  const isDefault = sectionOf(useAtomValue(settingsAtom), 'agent').default_tier === tier;
  // Holds one tier at most, so a running check disables this button in each tier's header, while
  // only the header of the checked tier shows it as busy.
  const checking = useAtomValue(models.checkingTierAtom);
  // Undefined until this tier has been checked, which leaves the message out.
  const result = useAtomValue(models.checkResultsAtom)[tier];
  return (
    <>
      <div className="settings-line">
        <Tag tone={isDefault ? 'accent' : 'idle'}>
          {isDefault ? say('● ACTIVE DEFAULT TIER') : say('{p0} TIER', { p0: tier.toUpperCase() })}
        </Tag>
        {!isDefault && (
          <Button size="small" onClick={() => editing.handleUpdatePath(['agent', 'default_tier'], tier)}>
            {say('Set as Active Tier')}
          </Button>
        )}
        <Button
          size="small"
          icon={<Play />}
          busy={checking === tier}
          disabled={checking !== null}
          tooltip={say(
            'Verify the API key and model connectivity with one minimal completion of the agent runtime',
          )}
          onClick={() => models.handleVerifyTierConnection(tier)}
        >
          {say('Verify via pi-core')}
        </Button>
      </div>
      {result && (
        <Message tone={result.ok ? 'ok' : 'err'}>
          {result.ok
            ? say('VERIFIED ({latency} ms): {provider}/{model} → “{reply}”', {
                latency: result.latencyMs ?? 0,
                provider: result.provider,
                model: result.model,
                reply: result.reply ?? '',
              })
            : say('CHECK FAILED: {error}', { error: result.error ?? result.message ?? '' })}
        </Message>
      )}
    </>
  );
}
