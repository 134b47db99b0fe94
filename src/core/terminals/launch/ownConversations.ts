import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentType } from '../../../shared/terminals/records';
import { KeyValueFile } from '../../files/keyValueFile';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import type { PtySession } from '../session/ptySession';
import { claudeConversations } from './claudeConversations';

const MAX_RECORDS = 300;

interface OwnConversation {
  terminalId: string;
  agentType: AgentType;
  cwd: string;
  /** In which the agent tool keeps it. */
  file: string;
}

/**
 * Which conversation each terminal's agent had last, also in an earlier run of the application: several agents may work
 * in one folder, and the tools only know which of them spoke last there. Nothing here fails.
 */
export class OwnConversations {
  private readonly stored: KeyValueFile;

  constructor(userDataDir: string) {
    const writeFailed = (error: unknown) =>
      console.warn('[Terminal] Could not keep the conversations:', error);
    this.stored = new KeyValueFile(join(userDataDir, 'agent-conversations.json'), { writeFailed });
  }

  /** A conversation in which nothing was said yet takes no other's place: the tool has not stored it. */
  note({ id, agentType, cwd }: PtySession, { event, conversationFile: file }: AgentHookEvent): void {
    if (!file) return;
    const all = this.read();
    const known = all.find(({ terminalId }) => terminalId === id);
    if (known?.file === file && known.cwd === cwd && known.agentType === agentType) return;
    if (event !== 'UserPromptSubmit' && !existsSync(file)) return;
    const others = all.filter((one) => one !== known).slice(1 - MAX_RECORDS);
    try {
      this.stored.set('conversations', [...others, { terminalId: id, agentType, cwd, file }]);
    } catch {
      // It cannot be read, and is not written over.
    }
  }

  /** What has the tool go on with it, where it is known and still there. */
  resumeArgs(terminalId: string, agentType: AgentType, cwd: string): string[] | undefined {
    const known = this.read().find((one) => one.terminalId === terminalId);
    if (known?.agentType !== agentType || known.cwd !== cwd || !existsSync(known.file)) return undefined;
    if (agentType === 'pi') return ['--session', known.file];
    // Claude Code finds only those of the folder in which it starts.
    const isFound =
      agentType === 'claude' && existsSync(join(claudeConversations(cwd), basename(known.file)));
    return isFound ? ['--resume', basename(known.file, '.jsonl')] : undefined;
  }

  async written(): Promise<void> {
    await this.stored.written().catch(() => {});
  }

  private read(): OwnConversation[] {
    try {
      const all = this.stored.get('conversations');
      return Array.isArray(all) ? all.filter(isConversation) : [];
    } catch {
      return [];
    }
  }
}

function isConversation(entry: unknown): entry is OwnConversation {
  const names = ['terminalId', 'agentType', 'cwd', 'file'];
  return isPlainObject(entry) && names.every((name) => typeof entry[name] === 'string');
}
