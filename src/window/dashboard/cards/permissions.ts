import { atom } from 'jotai';
import type { AgentDashboardRow, DashboardPermissionTarget } from '../../../shared/terminals/dashboard';
import type { PermissionDecision } from '../../../shared/terminals/records';
import type { DashboardWindow } from '../liveRows';
import { isDashboardShownAtom, liveRowsAtom, storeRows } from '../liveRows';

/** Says that an answer came too late, for as long as the agent stays as it was found afterwards. */
export interface PermissionNotice {
  generation: string;
  /** The screen of the prompt that stood there instead; absent when the agent asked nothing any more. */
  afterSignature?: string;
}

export const isAnsweringAtom = atom(false);

/** The prompt of each agent that was answered last, and when. Its row shows it for up to a second longer. */
export const answeredPromptsAtom = atom<Readonly<Record<string, { promptId?: number; at: number }>>>({});
export const permissionNoticesAtom = atom<Readonly<Record<string, PermissionNotice>>>({});

/** Answers permission prompts, one at a time and each only for the screen that the user saw. */
export class Permissions {
  constructor(private readonly window: DashboardWindow) {}

  /** Drops each notice when its agent moves on, and all of them when the watch ends. */
  watch(): () => void {
    const { store } = this.window;
    const stop = store.sub(liveRowsAtom, () =>
      this.keepNotices((id, notice) => noticeMatchesRuntime(notice, store.get(liveRowsAtom).get(id))),
    );
    return () => {
      stop();
      this.keepNotices(() => false);
    };
  }

  async handleRespondPermission(target: DashboardPermissionTarget, decision: PermissionDecision) {
    const { store } = this.window;
    if (store.get(isAnsweringAtom)) return;
    store.set(isAnsweringAtom, true);
    this.keepNotices((id) => id !== target.sessionId);
    const answered = { promptId: store.get(liveRowsAtom).get(target.sessionId)?.promptId, at: Date.now() };
    const notice = await this.answer(target, decision).catch(() => noticeOf(target, undefined));
    if (!notice) store.set(answeredPromptsAtom, (all) => ({ ...all, [target.sessionId]: answered }));
    if (notice && store.get(isDashboardShownAtom)) {
      store.set(permissionNoticesAtom, (notices) => ({ ...notices, [target.sessionId]: notice }));
    }
    store.set(isAnsweringAtom, false);
  }

  private async answer(target: DashboardPermissionTarget, decision: PermissionDecision) {
    const { core, store } = this.window;
    const { ok } = await core.respondDashboardPermission({ ...target, decision });
    if (!store.get(isDashboardShownAtom)) return undefined;
    const rows = await core.getAgentDashboard();
    if (store.get(isDashboardShownAtom)) storeRows(store, rows);
    const refreshed = rows.find((row) => row.sessionId === target.sessionId);
    return ok ? undefined : noticeOf(target, refreshed);
  }

  private keepNotices(stays: (sessionId: string, notice: PermissionNotice) => boolean): void {
    const { store } = this.window;
    const notices = Object.entries(store.get(permissionNoticesAtom));
    const kept = notices.filter(([id, notice]) => stays(id, notice));
    if (kept.length < notices.length) store.set(permissionNoticesAtom, Object.fromEntries(kept));
  }
}

function noticeOf(target: DashboardPermissionTarget, row: AgentDashboardRow | undefined): PermissionNotice {
  if (!row) return { generation: target.generation, afterSignature: target.screenSignature };
  return { generation: row.generation, afterSignature: permissionTargetOf(row)?.screenSignature };
}

export function noticeMatchesRuntime(
  notice: PermissionNotice | undefined,
  row: AgentDashboardRow | undefined,
): boolean {
  if (!notice || !row || notice.generation !== row.generation) return false;
  if (notice.afterSignature === undefined) return row.status !== 'waiting_permission';
  return permissionTargetOf(row)?.screenSignature === notice.afterSignature;
}

export const permissionTargetOf = (row: AgentDashboardRow) =>
  row.status === 'waiting_permission' ? row.permissionTarget : undefined;
