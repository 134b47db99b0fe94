import { atom } from 'jotai';
import type { AgentDetection, AgentEnvironment, CodingAgentId } from '../../../shared/agents/agentTools';
import { SUPPORTED_CODING_AGENTS } from '../../../shared/agents/profiles';
import { errorText } from '../../../shared/errorText';
import { languages } from '../../../shared/language';
import type { OnboardingState } from '../../../shared/settings/records';
import type { WindowContext } from '../../state/context';
import { handleSettingsSnapshotUpdated, sectionOf, settingsAtom } from '../../state/settings';
import { onboardingStateAtom } from '../startup';

/** An installation that waits for the user's word. */
export interface InstallPermission {
  agent: AgentDetection;
  scope: 'kest-local' | 'global';
}

export interface AgentStepState {
  report?: AgentEnvironment;
  isDetecting: boolean;
  preferred: CodingAgentId;
  permission?: InstallPermission;
  installing?: CodingAgentId;
  log: string;
  /** The agent whose last installation failed. */
  failed?: CodingAgentId;
  isDiagnosing: boolean;
  diagnosis: string;
}

const LONGEST_LOG = 16_000;

export function detectionOf({ report }: AgentStepState, id: CodingAgentId): AgentDetection | undefined {
  return report?.agents.find((agent) => agent.id === id);
}

export const canFinish = (state: AgentStepState) => detectionOf(state, state.preferred)?.installed === true;

/** What the agent step does: finds the agents' tools, installs one when it is allowed to, and ends the setup. */
export class AgentSetup {
  readonly stateAtom = atom<AgentStepState>({
    isDetecting: false,
    preferred: 'pi',
    log: '',
    isDiagnosing: false,
    diagnosis: '',
  });

  constructor(private readonly window: WindowContext) {}

  /** Begins an opening of the dialog, and returns what ends it. */
  open(): () => void {
    const { store, core } = this.window;
    const supported = (wish: unknown) => SUPPORTED_CODING_AGENTS.find((id) => id === wish);
    const preferred =
      supported(store.get(onboardingStateAtom).preferredAgent) ??
      supported(sectionOf(store.get(settingsAtom), 'agent').default_agent) ??
      'pi';
    this.update({ preferred, permission: undefined });
    return core.onAgentInstallProgress(({ chunk }) => this.append(chunk));
  }

  async detect(): Promise<void> {
    this.update({ isDetecting: true });
    const report = await this.window.core.detectCodingAgents().catch(() => this.state.report);
    this.update({ report, isDetecting: false });
  }

  async choose(preferred: CodingAgentId): Promise<void> {
    this.update({ preferred });
    await this.record({});
  }

  openDocs({ docsUrl }: AgentDetection): void {
    void this.window.core.openExternalUrl(docsUrl).catch(() => {});
  }

  askPermission(
    agent: AgentDetection,
    scope: InstallPermission['scope'] = agent.managedInstallCommand ? 'kest-local' : 'global',
  ): void {
    this.update({ permission: { agent, scope }, failed: undefined, diagnosis: '' });
  }

  refuse(): void {
    this.update({ permission: undefined });
  }

  async allow(): Promise<void> {
    const { permission, installing } = this.state;
    if (!permission || installing) return;
    const agent = permission.agent.id;
    this.update({ permission: undefined, installing: agent, failed: undefined, diagnosis: '', log: '' });
    try {
      const answer = await this.window.core.installCodingAgent({
        agent,
        scope: permission.scope,
        approvedByUser: true,
      });
      if (answer.environment) this.update({ report: answer.environment });
      else await this.detect();
      if (answer.ok) return;
      this.update({ failed: agent });
      if (answer.error) this.appendLine(answer.error);
    } catch (error) {
      this.appendLine(errorText(error));
    } finally {
      this.update({ installing: undefined });
    }
  }

  async diagnose(): Promise<void> {
    const { failed, log } = this.state;
    if (!failed) return;
    this.update({ isDiagnosing: true, diagnosis: '' });
    const diagnosis = await this.window.core
      .diagnoseAgentInstall({ agent: failed, errorOutput: log, locale: languages.active.locale })
      .then(
        (answer) => (answer.ok ? answer.diagnosis : answer.error),
        () => '',
      );
    this.update({ isDiagnosing: false, diagnosis });
  }

  /** Whether the end was recorded. Where the guides follow, the first start ends with them. */
  async finish(guidesFollow: boolean): Promise<boolean> {
    const now = Date.now();
    return (
      canFinish(this.state) &&
      this.record({ environmentCompletedAt: now, ...(!guidesFollow && { initialFlowCompletedAt: now }) })
    );
  }

  /** Stores the preferred agent, and with it the progress. */
  private async record(progress: Partial<OnboardingState>): Promise<boolean> {
    const { store, core } = this.window;
    const preferredAgent = this.state.preferred;
    try {
      const answer = await core.updateSettingPath(['agent', 'default_agent'], preferredAgent);
      if (answer.ok) handleSettingsSnapshotUpdated(this.window, answer.snapshot, answer.providerStatus);
      store.set(onboardingStateAtom, await core.updateOnboardingState({ preferredAgent, ...progress }));
      return true;
    } catch {
      return false;
    }
  }

  private appendLine(line: string): void {
    this.append(this.state.log ? `\n${line}` : line);
  }

  private append(text: string): void {
    this.update({ log: (this.state.log + text).slice(-LONGEST_LOG) });
  }

  private update(change: Partial<AgentStepState>): void {
    this.window.store.set(this.stateAtom, { ...this.state, ...change });
  }

  private get state(): AgentStepState {
    return this.window.store.get(this.stateAtom);
  }
}
