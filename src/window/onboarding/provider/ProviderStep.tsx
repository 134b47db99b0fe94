import { useAtomValue } from 'jotai';
import { Check } from 'lucide-react';
import { say, t } from '../../../shared/language';
import { Button, Message } from '../../../ui';
import { providerStatusAtom } from '../../state/settings';
import { GateBox, type GateState } from '../GateBox';
import { onboardingStateAtom } from '../startup';
import { ApiKeyCard } from './ApiKeyCard';
import { canTest, hasPassed, type ProviderForm } from './providerForm';
import type { ProviderSetup } from './providerSetup';
import { SubscriptionCard } from './SubscriptionCard';

export function ProviderStep({ setup, startupError }: { setup: ProviderSetup; startupError?: string }) {
  const form = useAtomValue(setup.formAtom);
  const status = useAtomValue(providerStatusAtom);
  const { providerVerifiedAt } = useAtomValue(onboardingStateAtom);
  const passed = hasPassed(form);
  // On a first start no model was chosen or tried yet, so none has failed.
  const hasFailed = startupError && (status?.ready || providerVerifiedAt);
  const isTestable = canTest(form, status);
  return (
    <div className="ui-form" data-testid="onboarding-step-provider">
      <header className="setup-intro">
        <h3>{t('onboarding.provider.heading')}</h3>
        <p>{t('onboarding.provider.intro')}</p>
      </header>
      {hasFailed && (
        <div role="alert">
          <Message tone="ask">
            {t('onboarding.provider.startupAlert', {
              provider: status?.activeProfile.provider || say('unset'),
              model: status?.activeProfile.model || say('unset'),
              error: startupError,
            })}
          </Message>
        </div>
      )}
      <SubscriptionCard setup={setup} form={form} />
      <ApiKeyCard setup={setup} form={form} />
      <GateBox
        testId="onboarding-validation-gate"
        title={t('onboarding.provider.gateLabel')}
        {...verdictOf(form)}
      >
        <Button
          look={isTestable && !passed ? 'primary' : 'default'}
          data-testid="onboarding-validate-btn"
          icon={passed && <Check />}
          busy={Boolean(form.testing)}
          disabled={!isTestable}
          onClick={() => setup.test()}
        >
          {form.testing ? t('onboarding.provider.testingBtn') : t('onboarding.provider.testAndVerify')}
        </Button>
      </GateBox>
    </div>
  );
}

function verdictOf(form: ProviderForm): { state: GateState; line: string } {
  const { provider, model, result } = form;
  if (form.testing) return { state: 'testing', line: t('onboarding.provider.gateTesting', form.testing) };
  if (result && hasPassed(form)) {
    const values = {
      provider: result.provider || provider,
      model: result.model || model,
      latencyMs: result.latencyMs ?? 0,
      reply: result.reply || 'OK',
    };
    return { state: 'pass', line: t('onboarding.provider.gatePass', values) };
  }
  if (result && !result.ok)
    return {
      state: 'fail',
      line: t('onboarding.provider.gateFail', { error: result.error || say('Unknown error') }),
    };
  return { state: 'pending', line: t('onboarding.provider.gatePending') };
}
