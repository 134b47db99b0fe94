import { useAtomValue } from 'jotai';
import { KeyRound, RefreshCw } from 'lucide-react';
import {
  CODEX_PROVIDER,
  OPENAI_COMPATIBLE_PROVIDER,
  PROVIDER_SOURCES,
} from '../../../shared/agents/providers';
import { say, t } from '../../../shared/language';
import { Button, Card, TextField } from '../../../ui';
import { providerStatusAtom } from '../../state/settings';
import { ModelField, type ProviderCardProps } from './ModelField';
import { savedCredential, sendsSavedKeyElsewhere } from './providerForm';
import { OPENAI_COMPAT_PRESETS } from './tables';

const TABS = [
  ['google', t('onboarding.provider.tabGemini')],
  ['openrouter', t('onboarding.provider.tabOpenRouter')],
  [OPENAI_COMPATIBLE_PROVIDER, t('onboarding.provider.tabOpenAiCompat')],
] as const;

export function ApiKeyCard({ setup, form }: ProviderCardProps) {
  const isSelected = form.provider !== CODEX_PROVIDER;
  const title = t('onboarding.provider.apiKeySectionTitle');
  return (
    <Card active={isSelected} className="setup-card">
      <KeyRound size={16} />
      <div className="setup-card-body">
        <strong>{title}</strong>
        <p className="setup-note">{t('onboarding.provider.apiKeySectionHint')}</p>
        <div role="tablist" aria-label={title} className="setup-line">
          {TABS.map(([provider, label]) => (
            <Button
              key={provider}
              role="tab"
              aria-selected={provider === form.provider}
              data-testid={`provider-tab-${provider}`}
              onClick={() => setup.selectProvider(provider)}
            >
              {label}
            </Button>
          ))}
        </div>
        {isSelected && (
          <div className="ui-form setup-card-form">
            {form.provider === OPENAI_COMPATIBLE_PROVIDER && <AddressField setup={setup} form={form} />}
            <KeyField setup={setup} form={form} />
            <ModelField setup={setup} form={form}>
              <Button
                icon={<RefreshCw />}
                data-testid="onboarding-refresh-models-btn"
                busy={form.isRefreshing}
                onClick={() => setup.refreshModels()}
              >
                {form.isRefreshing
                  ? t('onboarding.provider.fetchingModels')
                  : t('onboarding.provider.refreshModels')}
              </Button>
            </ModelField>
          </div>
        )}
      </div>
    </Card>
  );
}

function AddressField({ setup, form }: ProviderCardProps) {
  return (
    <div className="setup-address">
      <div className="setup-line">
        {OPENAI_COMPAT_PRESETS.map((preset) => (
          <Button key={preset.label} size="small" onClick={() => setup.choosePreset(preset)}>
            {preset.label}
          </Button>
        ))}
      </div>
      <TextField
        code
        type="url"
        data-testid="onboarding-baseurl-input"
        spellCheck={false}
        label={t('onboarding.provider.baseUrlLabel')}
        placeholder={t('onboarding.provider.baseUrlPlaceholder')}
        note={t('onboarding.provider.baseUrlLocalHint')}
        value={form.baseUrl}
        onChange={(text) => setup.typeAddress(text)}
        onBlur={() => setup.leaveAddress()}
      />
    </div>
  );
}

function KeyField({ setup, form }: ProviderCardProps) {
  const status = useAtomValue(providerStatusAtom);
  const saved = savedCredential(form, status);
  const envVar = PROVIDER_SOURCES.find(({ provider }) => provider === form.provider)?.reference ?? '';
  return (
    <TextField
      // A field of its own for each provider: undoing must not bring back another one's key.
      key={form.provider}
      type="password"
      autoComplete="off"
      spellCheck={false}
      data-testid="onboarding-apikey-input"
      label={t('onboarding.provider.apiKeyLabel')}
      placeholder={
        saved
          ? t('onboarding.provider.apiKeySavedHint', { source: saved.source })
          : t('onboarding.provider.apiKeyPlaceholder', { envVar })
      }
      note={
        sendsSavedKeyElsewhere(form, status) &&
        say('The key that is saved will be sent to this address, too.')
      }
      value={form.keys[form.provider] ?? ''}
      onChange={(key) => setup.typeKey(key)}
      onBlur={() => setup.leaveKey()}
    />
  );
}
