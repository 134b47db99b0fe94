import { Download, ShieldAlert, Sparkles, Terminal } from 'lucide-react';
import { t } from '../../../shared/language';
import { Button, Excerpt, Message, Radio } from '../../../ui';
import type { AgentPartProps } from './AgentCard';
import type { InstallPermission } from './agentSetup';

/** Shows the exact command before anything is installed. */
export function PermissionBox({ setup, state, agent, scope }: AgentPartProps & InstallPermission) {
  const title = t('onboarding.env.permissionTitle', { agent: agent.name });
  const option = (own: InstallPermission['scope'], label: string) => (
    <Radio name="install-scope" checked={scope === own} onChange={() => setup.askPermission(agent, own)}>
      {label}
    </Radio>
  );
  return (
    <div
      ref={bringIntoView}
      role="alertdialog"
      aria-label={title}
      className="setup-card setup-permission"
      data-testid="onboarding-install-permission-box"
    >
      <ShieldAlert size={16} />
      <div className="setup-card-body">
        <strong>{title}</strong>
        <p>{t('onboarding.env.permissionBody', { agent: agent.name })}</p>
        {agent.managedInstallCommand && (
          <div className="setup-line">
            {option('kest-local', t('onboarding.env.scopeLocal'))}
            {option('global', t('onboarding.env.scopeGlobal'))}
          </div>
        )}
        <Excerpt>{(scope === 'kest-local' && agent.managedInstallCommand) || agent.installCommand}</Excerpt>
        <div className="setup-line setup-answers">
          <Button data-testid="onboarding-cancel-install-btn" onClick={() => setup.refuse()}>
            {t('onboarding.env.cancelInstall')}
          </Button>
          <Button
            look="primary"
            icon={<Download />}
            data-testid="onboarding-confirm-install-btn"
            disabled={state.installing !== undefined}
            onClick={() => setup.allow()}
          >
            {t('onboarding.env.allowInstall')}
          </Button>
        </div>
      </div>
    </div>
  );
}

export function InstallOutput({ setup, state }: AgentPartProps) {
  return (
    <section ref={bringIntoView} className="setup-output">
      <div className="setup-line">
        <Terminal size={14} />
        <strong>{t('onboarding.env.installLogTitle')}</strong>
        {state.failed && (
          <Button size="small" icon={<Sparkles />} busy={state.isDiagnosing} onClick={() => setup.diagnose()}>
            {state.isDiagnosing ? t('onboarding.env.diagnosing') : t('onboarding.env.diagnoseAi')}
          </Button>
        )}
      </div>
      <div className="setup-log">
        <pre>{state.log}</pre>
      </div>
      {state.diagnosis && (
        <div ref={bringIntoView}>
          <Message tone="run">{state.diagnosis}</Message>
        </div>
      )}
    </section>
  );
}

function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
