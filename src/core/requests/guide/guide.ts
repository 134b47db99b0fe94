/*
 * Connects guide chat and guide memory requests to the agent and the memory behind them. The
 * handlers that change memory go through publish, which broadcasts the new state to the windows
 * and hands the same state back as the answer. Chat payloads pass through textOf and contextOf
 * before the agent sees them.
 */
import type { GuideContext } from '../../../shared/guide/chat';
import type { GuideMemoryState } from '../../../shared/guide/memory';
import { textOf } from '../../../shared/jsonValues';
import type { MessageHandlers, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { OperationAuditLog } from '../../guide/auditLog';
import type { Guide } from '../../guide/guide';

export interface GuideRequestServices {
  guide: Guide;
  windows: WindowEventsOut;
  audit: OperationAuditLog;
}

export function guideRequests({ guide: { agent, memory }, windows, audit }: GuideRequestServices) {
  const publish = (state: GuideMemoryState) => {
    windows.broadcastToAllWindows('onGuideMemoryUpdated', state);
    return state;
  };
  return {
    // Memory is broadcast once the send settles, whether it succeeds or rejects. finally ignores
    // what publish returns, so the caller still gets the outcome of send and not the memory.
    guideChatSend: ({ persona }, request) =>
      agent
        .send({
          persona,
          text: textOf(request?.text),
          locale: request?.locale,
          context: contextOf(request?.context),
        })
        .finally(() => publish(memory.getState())),
    guideChatStop: ({ persona }) => agent.stop(persona),
    guideChatReset: ({ persona }) => agent.reset(persona),
    guideChatSuggestSamples: ({ persona }, request) =>
      agent.suggestSamples({ persona, locale: request?.locale, context: contextOf(request?.context) }),
    guideChatSuggestSamplesStop: ({ persona }) => agent.stopSamples(persona),
    getGuideMemory: () => memory.getState(),
    clearGuideMemory: ({ persona }) => publish(memory.clearPersona(persona)),
    recordGuidePanelVisit: ({ persona }, { panelId }) => {
      // Audit entry and memory share this one text, so the two can be matched.
      const targetId = textOf(panelId);
      audit.record({ persona, category: 'guide', action: 'panel-overview.open', targetId, status: 'info' });
      return publish(memory.recordPanelVisit(persona, targetId));
    },
  } satisfies RequestHandlers;
}

export function guideMessages({ commands }: Guide) {
  return { ackGuideUiCommand: (_caller, result) => commands.acknowledge(result) } satisfies MessageHandlers;
}

function contextOf(sent: GuideContext | undefined): GuideContext {
  // Drops entries whose value is not a string: { a: 'x', b: 3 } becomes { a: 'x' }, and a missing
  // context becomes {}. Keys are not checked.
  return Object.fromEntries(Object.entries(sent ?? {}).filter(([, value]) => typeof value === 'string'));
}
