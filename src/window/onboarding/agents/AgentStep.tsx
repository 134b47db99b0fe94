/*
 * Shows the agent step: the Node.js and npm found, a card for each agent, and a gate that tells
 * whether the setup can be finished. Everything is drawn from the one state atom of AgentSetup,
 * and the buttons call back into that object, whose changes then redraw the step. Until there is a
 * report, only the header and whatever permission or log the state holds are shown.
 */
import { useAtomValue } from 'jotai';
import { RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import type { AgentDetection, AgentEnvironment } from '../../../shared/agents/agentTools';
import { t } from '../../../shared/language';
import { Button, Tag } from '../../../ui';
import { GateBox } from '../GateBox';
import { AgentCard, type AgentPartProps } from './AgentCard';
import { type AgentSetup, type AgentStepState, canFinish, detectionOf } from './agentSetup';
import { InstallOutput, PermissionBox } from './Installation';

export function AgentStep({ setup }: { setup: AgentSetup }) {
  const state = useAtomValue(setup.stateAtom);
  // The permission box is keyed by its agent's id, so asking for another agent mounts a new box
  // instead of reusing the old one's state.
  const { report, permission, isDetecting } = state;
  // Detects anew whenever the step is mounted, also on coming back from the provider step. `void`
  // drops the result, as an effect may return nothing but a cleanup function.
  useEffect(() => void setup.detect(), [setup]);
  return (
    <div className="ui-form" data-testid="onboarding-step-environment">
      <header className="setup-intro">
        <div className="setup-line">
          <h3>{t('onboarding.env.heading')}</h3>
          {report && <Toolchain report={report} />}
          <Button
            look="plain"
            size="small"
            icon={<RefreshCw />}
            busy={isDetecting}
            onClick={() => setup.detect()}
          >
            {isDetecting ? t('onboarding.env.checking') : t('onboarding.env.recheck')}
          </Button>
        </div>
        <p>{t('onboarding.env.intro')}</p>
      </header>
      {permission && <PermissionBox key={permission.agent.id} setup={setup} state={state} {...permission} />}
      <div className="setup-agents">
        {report?.agents.map((agent) => (
          <AgentCard key={agent.id} setup={setup} state={state} agent={agent} />
        ))}
      </div>
      {report && <Readiness setup={setup} state={state} />}
      {state.log && <InstallOutput setup={setup} state={state} />}
    </div>
  );
}

function Toolchain({ report }: { report: AgentEnvironment }) {
  // One of the two missing is enough for the warning, as both are needed for the ready text.
  if (!report.nodeInstalled || !report.npmInstalled)
    return <Tag tone="ask">{t('onboarding.env.nodeMissing')}</Tag>;
  return (
    <Tag tone="ok">
      {t('onboarding.env.nodeReady', { node: report.nodeVersion || 'OK', npm: report.npmVersion || 'OK' })}
    </Tag>
  );
}

function Readiness({ setup, state }: AgentPartProps) {
  const isReady = canFinish(state);
  const preferred = detectionOf(state, state.preferred);
  // Pi is a way out only while the gate is closed and another agent is preferred; if Pi itself is
  // preferred, the offer above covers it and a second button would repeat it.
  const pi = isReady || state.preferred === 'pi' ? undefined : detectionOf(state, 'pi');
  // Gives false for an agent that is installed or cannot be installed automatically, and React
  // renders false as nothing.
  const offer = (agent: AgentDetection, label: string) =>
    !agent.installed &&
    agent.canAutoInstall && (
      <Button disabled={state.installing !== undefined} onClick={() => setup.askPermission(agent)}>
        {label}
      </Button>
    );
  return (
    <GateBox
      testId="onboarding-env-gate"
      state={isReady ? 'pass' : 'pending'}
      title={t('onboarding.env.gateLabel')}
      line={readinessLine(state)}
    >
      {preferred && offer(preferred, t('onboarding.env.installSelectedBtn', { agent: preferred.name }))}
      {pi && offer(pi, t('onboarding.env.installPiBtn'))}
      {pi?.installed && (
        <Button data-testid="onboarding-use-pi-btn" onClick={() => setup.choose('pi')}>
          {t('onboarding.env.usePiBtn')}
        </Button>
      )}
    </GateBox>
  );
}

function readinessLine(state: AgentStepState): string {
  // Falls back to the bare id when the report has no entry for the preferred agent.
  const agent = detectionOf(state, state.preferred)?.name ?? state.preferred;
  if (canFinish(state)) return t('onboarding.env.gateReady', { agent });
  // Reached when the setup cannot finish yet. If some agent is installed, the line says that the
  // selected one is missing; if none is, it asks for Pi at least.
  return state.report?.agents.some(({ installed }) => installed)
    ? t('onboarding.env.gateMissingSelected', { agent })
    : t('onboarding.env.gateNeedAtLeastPi');
}
