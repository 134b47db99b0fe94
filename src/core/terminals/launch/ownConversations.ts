import { existsSync, readdirSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentType } from '../../../shared/terminals/records';
import { KeyValueFile } from '../../files/keyValueFile';
import type { DetectedStatus } from '../monitor/detectedStatus';
import type { AgentHookEvent } from '../monitor/signals/hookEvent';
import { RESTARTED } from '../monitor/statusMachine';
import { claudeConversationAtKeys, claudeConversations } from '../replies/claudeConversations';
import type { PtySession } from '../session/ptySession';

const MAX_RECORDS = 300;

interface OwnConversation {
  terminalId: string;
  agentType: AgentType;
  cwd: string;
  /** In which the agent tool keeps it. */
  file: string;
  /** Since then an agent that the user has started by hand may have had another one. */
  unknownSince?: number;
}

/**
 * Which conversation each terminal's agent had last, also in an earlier run of the application: several agents may work
 * in one folder, and the tools only know which of them spoke last there. Nothing here fails.
 */
export class OwnConversations {
  private readonly stored: KeyValueFile;
  private readonly startedByHand = new WeakSet<PtySession>();

  constructor(userDataDir: string) {
    const writeFailed = (error: unknown) =>
      console.warn('[Terminal] Could not keep the conversations:', error);
    this.stored = new KeyValueFile(join(userDataDir, 'agent-conversations.json'), { writeFailed });
  }

  /** A conversation in which nothing was said yet takes no other's place: the tool has not stored it. */
  note(session: PtySession, { event, conversationFile: file }: AgentHookEvent): void {
    if (!file) return;
    this.startedByHand.delete(session);
    if (event === 'UserPromptSubmit' || existsSync(file)) this.keep(session, { file });
  }

  /** An agent that the user has started by hand does not tell of its conversation, which is looked for instead. */
  async follow(session: PtySession, { reason }: DetectedStatus): Promise<void> {
    const { id, agentType, cwd, ptyProcess } = session;
    if (reason === RESTARTED.reason) {
      this.startedByHand.add(session);
      const known = this.find(id);
      if (known) this.keep(session, { file: known.file, unknownSince: Date.now() });
    }
    if (agentType !== 'claude' || !this.startedByHand.has(session)) return;
    const file = await claudeConversationAtKeys(ptyProcess.pid, cwd);
    if (file && this.startedByHand.has(session)) this.keep(session, { file });
  }

  /** What has the tool go on with it, where it is known and still there. */
  resumeArgs(terminalId: string, agentType: AgentType, cwd: string): string[] | undefined {
    const known = this.find(terminalId);
    if (known?.agentType !== agentType || known.cwd !== cwd) return undefined;
    const file = this.newestSince(known) ?? known.file;
    if (!existsSync(file)) return undefined;
    if (agentType === 'pi') return ['--session', file];
    // Claude Code finds only those of the folder in which it starts.
    const isFound = agentType === 'claude' && existsSync(join(claudeConversations(cwd), basename(file)));
    return isFound ? ['--resume', basename(file, '.jsonl')] : undefined;
  }

  /** The folder's newest conversation, if it has begun since and is no other terminal's, nor could be. */
  private newestSince({ terminalId, file, unknownSince }: OwnConversation): string | undefined {
    const folder = dirname(file);
    const others = this.read().filter((one) => one.terminalId !== terminalId && dirname(one.file) === folder);
    if (!unknownSince || others.some((other) => other.unknownSince)) return undefined;
    const free = conversationsIn(folder).filter(({ path }) => !others.some((other) => other.file === path));
    const [newest] = free.sort((a, b) => b.createdAt - a.createdAt);
    return newest && newest.createdAt > unknownSince ? newest.path : undefined;
  }

  private keep(
    { id, agentType, cwd }: PtySession,
    conversation: Pick<OwnConversation, 'file' | 'unknownSince'>,
  ) {
    const all = this.read();
    const entry = { terminalId: id, agentType, cwd, ...conversation };
    const known = all.find(({ terminalId }) => terminalId === id);
    if (JSON.stringify(known) === JSON.stringify(entry)) return;
    const others = all.filter((one) => one !== known).slice(1 - MAX_RECORDS);
    try {
      this.stored.set('conversations', [...others, entry]);
    } catch {
      // It cannot be read, and is not written over.
    }
  }

  private find(id: string): OwnConversation | undefined {
    return this.read().find(({ terminalId }) => terminalId === id);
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

function conversationsIn(folder: string): { path: string; createdAt: number }[] {
  try {
    const names = readdirSync(folder).filter((name) => name.endsWith('.jsonl'));
    const paths = names.map((name) => join(folder, name));
    return paths.map((path) => ({ path, createdAt: statSync(path).birthtimeMs }));
  } catch {
    return [];
  }
}

function isConversation(entry: unknown): entry is OwnConversation {
  const names = ['terminalId', 'agentType', 'cwd', 'file'];
  return isPlainObject(entry) && names.every((name) => typeof entry[name] === 'string');
}
