/*
 * Sends the failed command, the platform and the end of the error output to a model in a single
 * request, and hands back its text as the diagnosis. An agent without an entry is not refused: its
 * id takes the place of both name and command.
 */
import {
  agentMetaOf,
  type InstallDiagnosisRequest,
  type InstallDiagnosisResult,
} from '../../../shared/agents/agentTools';
import type { ProviderManager } from '../providerManager';
import { PLATFORM } from './agentEnvironmentManager';

/**
 * Counted from the end, where a failed command usually prints its reason.
 */
const QUOTED_CHARS = 3_000;

/** Asks a model how an installation that has failed can be mended. */
export async function diagnoseInstallIssue(
  models: Pick<ProviderManager, 'completeText'>,
  { agent, errorOutput, locale }: InstallDiagnosisRequest,
): Promise<InstallDiagnosisResult> {
  const meta = agentMetaOf(agent);
  const { text, error } = await models.completeText({
    tier: 'medium',
    maxTokens: 450,
    timeoutMs: 25_000,
    systemPrompt: [
      `You are Kest's installation helper. Diagnose CLI installation failures for ${meta?.name ?? agent} on ${PLATFORM}.`,
      'Provide 2-4 concrete, safe shell steps the developer can run to fix the issue.',
      'Never suggest piping untrusted scripts or weakening permissions globally.',
      locale === 'zh-TW'
        ? 'Respond concisely in Traditional Chinese (繁體中文).'
        : 'Respond concisely in English.',
    ].join(' '),
    userText: `Command: ${meta?.installCommand ?? agent}\nError output:\n${errorOutput.slice(-QUOTED_CHARS)}`,
  });
  // An empty text counts as a failure too, with a general message if no error came along.
  return text
    ? { ok: true, diagnosis: text }
    : { ok: false, error: error || 'Unable to generate diagnosis.' };
}
