/*
 * Detects and installs coding agents and diagnoses failed installs. An install reports its
 * progress to the window that asked while it runs, and leaves one audit entry when it comes back
 * with a result. Diagnosis needs only text completion from the models.
 */
import { textOf } from '../../../shared/jsonValues';
import type { RequestHandlers } from '../../app/requests';
import type { PersonaWindows } from '../../app/windows/personaWindows';
import type { OperationAuditLog } from '../../guide/auditLog';
import type { AgentEnvironmentManager } from '../../models/agentTools/agentEnvironmentManager';
import { diagnoseInstallIssue } from '../../models/agentTools/installDiagnosis';
import type { ProviderManager } from '../../models/providerManager';

export interface AgentToolServices {
  agentTools: AgentEnvironmentManager;
  models: Pick<ProviderManager, 'completeText'>;
  windows: Pick<PersonaWindows, 'getPersonaWindow' | 'toPersona'>;
  audit: OperationAuditLog;
}

export function agentToolRequests({ agentTools, models, windows, audit }: AgentToolServices) {
  return {
    detectCodingAgents: () => agentTools.detectAgents(),
    installCodingAgent: async ({ window, persona }, sent) => {
      // Accepts a bare agent name as well as an object: 'x' becomes { agent: 'x' }, while an
      // object keeps its other fields and has its agent passed through textOf.
      const request = typeof sent === 'string' ? { agent: sent } : { ...sent, agent: textOf(sent?.agent) };
      const result = await agentTools.installAgent(request, (progress) => {
        // A window that was opened in its place has not asked.
        if (windows.getPersonaWindow(persona) === window)
          windows.toPersona(persona, 'onAgentInstallProgress', progress);
      });
      // Written for failed results too. The detail is the error if there is one, else the
      // requested scope, else 'kest-local', so a failure with a scope logs the error.
      audit.record({
        persona,
        category: 'settings',
        action: 'env.install-agent',
        targetId: request.agent,
        status: result.ok ? 'ok' : 'error',
        detail: result.error ?? request.scope ?? 'kest-local',
      });
      return result;
    },
    // The two cleaned texts follow the spread and therefore replace the raw fields of the request.
    diagnoseAgentInstall: (_, request) =>
      diagnoseInstallIssue(models, {
        ...request,
        agent: textOf(request?.agent),
        errorOutput: textOf(request?.errorOutput),
      }),
  } satisfies RequestHandlers;
}
