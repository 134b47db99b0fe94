import { useAtomValue } from 'jotai';
import { ExternalLink, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { CODEX_PROVIDER } from '../../../shared/agents/providers';
import { localizeApiPayload, say, t } from '../../../shared/language';
import { Button, Card, CopyButton, Message, Radio, Tag, TextField, tooltip } from '../../../ui';
import { useBusy } from '../../settings/controls/useBusy';
import { codexAuthAtom, isSignInActive } from '../../settings/models/codexSignIn';
import { ModelField, type ProviderCardProps } from './ModelField';

export function SubscriptionCard({ setup, form }: ProviderCardProps) {
  const auth = useAtomValue(codexAuthAtom);
  const isSelected = form.provider === CODEX_PROVIDER;
  const select = () => isSelected || setup.selectProvider(CODEX_PROVIDER);
  const title = t('onboarding.provider.codexTitle');
  return (
    <Card
      active={isSelected}
      className="setup-card"
      data-testid="provider-card-openai-codex"
      onClick={select}
    >
      <Radio aria-label={title} checked={isSelected} onChange={select} />
      <div className="setup-card-body">
        <div className="setup-line setup-card-name">
          <strong>{title}</strong>
          <Tag tone="accent">{t('onboarding.provider.recommendedBadge')}</Tag>
          {auth.signedIn ? (
            <Tag tone="ok">{t('onboarding.provider.codexSignedIn')}</Tag>
          ) : isSignInActive(auth) ? (
            <Tag tone="ask">{t('onboarding.provider.codexWaiting')}</Tag>
          ) : (
            <Tag>{t('onboarding.provider.codexNotSignedIn')}</Tag>
          )}
        </div>
        <p className="setup-note">{t('onboarding.provider.codexSubtitle')}</p>
        {isSelected && (
          <div className="ui-form setup-card-form">
            <SignIn setup={setup} form={form} />
            <ModelField setup={setup} form={form} />
          </div>
        )}
      </div>
    </Card>
  );
}

function SignIn({ setup, form }: ProviderCardProps) {
  const auth = useAtomValue(codexAuthAtom);
  const { signedIn, userCode, url, loginId, promptId } = auth;
  const isActive = isSignInActive(auth);
  const [isBusy, run] = useBusy();
  const [code, setCode] = useState('');
  const codeHint = t('onboarding.provider.manualCodePlaceholder');
  return (
    <>
      <div className="setup-line">
        <Button
          look={signedIn ? 'default' : 'primary'}
          icon={<ExternalLink />}
          busy={isActive}
          disabled={isBusy}
          onClick={() => run(setup.startSignIn('browser'))}
        >
          {t('onboarding.provider.signInBrowser')}
        </Button>
        <Button disabled={isBusy || isActive} onClick={() => run(setup.startSignIn('device_code'))}>
          {t('onboarding.provider.signInDeviceCode')}
        </Button>
        {isActive && (
          <Button disabled={isBusy} onClick={() => run(setup.cancelSignIn())}>
            {t('onboarding.provider.cancelLogin')}
          </Button>
        )}
        {signedIn && !isActive && (
          <>
            <Button
              icon={<RefreshCw />}
              data-testid="onboarding-refresh-models-btn"
              busy={isBusy || form.isRefreshing}
              onClick={() => setup.refreshModels()}
            >
              {t('onboarding.provider.refreshModels')}
            </Button>
            <Button look="danger" disabled={isBusy} onClick={() => run(setup.signOut())}>
              {t('onboarding.provider.signOut')}
            </Button>
          </>
        )}
      </div>
      {auth.state === 'failed' && <Message tone="err">{localizeApiPayload({ ...auth }).message}</Message>}
      {userCode && (
        <p>
          {say('Code:')} <code>{userCode}</code>
        </p>
      )}
      {url && (
        <div className="setup-fields">
          <code className="setup-cut" {...tooltip(url)}>
            {url}
          </code>
          <CopyButton size="small" text={url} copiedLabel={t('onboarding.env.copied')}>
            URL
          </CopyButton>
        </div>
      )}
      {isActive && loginId && promptId && (
        <div className="setup-fields">
          <TextField code aria-label={codeHint} placeholder={codeHint} value={code} onChange={setCode} />
          <Button
            disabled={isBusy || !code.trim()}
            onClick={() => run(setup.submitCode(loginId, promptId, code.trim())).then(() => setCode(''))}
          >
            {t('onboarding.provider.submitCode')}
          </Button>
        </div>
      )}
    </>
  );
}
