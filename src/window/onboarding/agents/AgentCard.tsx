/*
 * Shows one detected coding agent: its status, command and version, with buttons to prefer it,
 * install it, copy its install command or open its docs. The card keeps no state of its own. It
 * draws from the detection and the shared step state, and each click but the copying goes to
 * AgentSetup.
 */
import { Check } from 'lucide-react';
import { AGENT_META, type AgentDetection } from '../../../shared/agents/agentTools';
import { say, t } from '../../../shared/language';
import { AgentMark, Button, Card, CardPart, CopyButton, Tag, tooltip } from '../../../ui';
import type { AgentSetup, AgentStepState } from './agentSetup';

/**
 * What the parts of the agent step take: the object to call and the state it held at this render.
 */
export interface AgentPartProps {
  setup: AgentSetup;
  state: AgentStepState;
}

/**
 * Looked up once as the module loads, so the texts keep the language of that moment. The Record
 * type makes a new source without a text fail to compile.
 */
const STATUS: Record<AgentDetection['source'], string> = {
  bundled: t('onboarding.env.statusBundled'),
  managed: t('onboarding.env.statusManaged'),
  system: t('onboarding.env.statusInstalled'),
  missing: t('onboarding.env.statusMissing'),
};

/**
 * Only one installation runs at a time: while state.installing is set, the install button is
 * disabled on every card, and busy only on the card with that id.
 */
export function AgentCard({ setup, state, agent }: AgentPartProps & { agent: AgentDetection }) {
  const { id, installed, needsNode } = agent;
  const isPreferred = id === state.preferred;
  // Governs both the command shown and its copy button. A missing agent has them, but not if it
  // needs a newer Node.js, when the advice to install that stands instead. The install button does
  // not depend on it, only on `installed` and canAutoInstall.
  const hasCommand = !installed && !needsNode;
  const preferredLabel = t('onboarding.env.preferredBadge');
  return (
    <Card active={isPreferred} className="setup-agent" data-testid={`onboarding-agent-card-${id}`}>
      <CardPart className="setup-card">
        <AgentMark agent={id} size={18} />
        <div className="setup-card-body">
          <div className="setup-line setup-card-name">
            <strong>{agent.name}</strong>
            <Tag tone={installed ? 'ok' : 'ask'}>{STATUS[agent.source]}</Tag>
          </div>
          <div className="setup-line">
            <code>{agent.command}</code>
            {isPreferred && <Tag tone="accent">{preferredLabel}</Tag>}
          </div>
          <p className="setup-note">{AGENT_META[id].notes}</p>
          {installed && (
            <code className="setup-cut" {...tooltip(agent.path)}>
              {[agent.version, agent.path].filter(Boolean).join(' · ')}
            </code>
          )}
          {needsNode && (
            <p>{say('Install Node.js {version} or newer and start Pelm again.', { version: needsNode })}</p>
          )}
          {hasCommand && <code>{agent.installCommand}</code>}
        </div>
      </CardPart>
      <CardPart className="setup-line setup-card-name">
        <Button
          look="plain"
          size="small"
          icon={<Check />}
          aria-pressed={isPreferred}
          data-testid={`onboarding-select-agent-${id}`}
          onClick={() => setup.choose(id)}
        >
          {isPreferred ? preferredLabel : t('onboarding.env.setDefault')}
        </Button>
        {!installed && agent.canAutoInstall && (
          <Button
            size="small"
            data-testid={`onboarding-install-agent-${id}`}
            busy={state.installing === id}
            disabled={state.installing !== undefined}
            onClick={() => setup.askPermission(agent)}
          >
            {state.installing === id ? t('onboarding.env.installing') : t('onboarding.env.installNow')}
          </Button>
        )}
        {hasCommand && (
          <CopyButton
            look="plain"
            size="small"
            text={agent.installCommand}
            copiedLabel={t('onboarding.env.copied')}
          >
            {t('onboarding.env.copyCmd')}
          </CopyButton>
        )}
        <Button look="plain" size="small" onClick={() => setup.openDocs(agent)}>
          {t('onboarding.env.openDocs')}
        </Button>
      </CardPart>
    </Card>
  );
}
