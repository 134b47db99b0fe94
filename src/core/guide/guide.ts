import { resolveKeybindings } from '../../shared/keymap/bindings';
import { shortcutLabelsOf } from '../../shared/keymap/display';
import type { WindowEventsOut } from '../app/requests';
import type { PersonaWindows } from '../app/windows/personaWindows';
import type { ProviderManager } from '../models/providerManager';
import type { SessionStore } from '../settings/sessionStore';
import type { OperationAuditLog } from './auditLog';
import { GuideAgent } from './guideAgent';
import { GuideMemoryStore } from './memory/guideMemoryStore';
import { createGuideDocClient } from './tools/docClient';
import { createGuideToolExecutor } from './tools/toolExecutor';
import { WindowCommands } from './tools/windowCommands';

export interface GuideServices {
  userDataDir: string;
  store: Pick<SessionStore, 'loadLlmConfig' | 'getSettings'>;
  models: Pick<ProviderManager, 'runToolLoop' | 'completeText'>;
  windows: WindowEventsOut & Pick<PersonaWindows, 'getPersonaWindow'>;
  audit: OperationAuditLog;
  /** Starts the backend when none runs. */
  getBackendUrl(): Promise<string>;
}

export interface Guide {
  agent: GuideAgent;
  memory: GuideMemoryStore;
  commands: WindowCommands;
}

/** Joins the guide's parts. None of them does anything before the first question. */
export function createGuide({
  userDataDir,
  store,
  models,
  windows,
  audit,
  getBackendUrl,
}: GuideServices): Guide {
  const memory = new GuideMemoryStore(userDataDir);
  const docs = createGuideDocClient(getBackendUrl);
  const commands = new WindowCommands((persona) => windows.getPersonaWindow(persona));
  const getShortcutLabels = () => shortcutLabelsOf(resolveKeybindings(store.getSettings().keybindings));
  const agent = new GuideAgent({
    loop: (request) => models.runToolLoop(request),
    complete: (request) => models.completeText(request),
    getTier: () => store.loadLlmConfig().defaultTier,
    docs,
    memory,
    audit,
    tools: createGuideToolExecutor({
      docs,
      memory,
      audit,
      getShortcutLabels,
      ui: commands.dispatchGuideUi,
    }),
    onProgress: (event) => windows.toPersona(event.persona, 'onGuideChatProgress', event),
    log: (line) => console.log(`[Guide] ${line}`),
  });
  return { agent, memory, commands };
}
