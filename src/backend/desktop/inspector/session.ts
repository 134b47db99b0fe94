import { setTimeout as wait } from 'node:timers/promises';
import type { InspectorState } from '../../../shared/answers/desktop';
import { UI_ERROR_MAX_CHARS } from '../../../shared/inspectorMessages';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import type { BoundedLogProcess } from '../../host/boundedLogProcess';
import type { TargetExecutionScope } from '../../host/executionScope';
import type { InspectorHostView } from '../../host/runner/liveInspector';
import type { CdpConnection } from './devtools/connection';
import { list_page_targets } from './devtools/pageTargets';
import { CdpError } from './devtools/webSocketClient';
import {
  bringToFront,
  connectToPage,
  describePage,
  ignore,
  installBridge,
  screenshotPng,
  tell,
} from './inspectedPage';
import type { LaunchPlan } from './launchPlan';
import { normalize_selection } from './selection';

const ATTACH_TIMEOUT_MS = 120_000;
const POLL_MS = 400;
const TITLE_MS = 3000;
const SEE_LOG = 'Check .agents/runtime/app-run.log.';
const NO_WINDOW = `No application window appeared within ${ATTACH_TIMEOUT_MS / 1000}s. ${SEE_LOG}`;
const OUT_OF_REACH = `${NO_WINDOW} If it is open, the command has not handed --remote-debugging-port on to Electron.`;

type InspectedProcess = Pick<BoundedLogProcess, 'poll' | 'end'> & { readonly pid: number | null };

/** One run of a desktop program under the inspector. It follows the program's window until the program ends. */
export class InspectorSession {
  stopRequested = false;
  private status: InspectorState['status'] = 'starting';
  private error = '';
  private target: InspectorState['target'] = null;
  private targetCount = 0;
  private selection: JsonObject | null = null;
  private selectionSeq = 0;
  private uiError = '';
  private inspect = false;
  private stoppedAtIso: string | null = null;
  private failureRecordedForHost = false;
  private conn: CdpConnection | undefined;
  private readonly startedAt = Date.now();
  private readonly done: Promise<void>;

  constructor(
    readonly scope: TargetExecutionScope,
    private readonly plan: LaunchPlan & { isCustom: boolean },
    private readonly port: number,
    private readonly proc: InspectedProcess,
    private readonly bridgeSource?: string,
  ) {
    this.done = this.run()
      .catch(ignore)
      .then(() => this.finish())
      .catch(ignore);
  }

  get running(): boolean {
    return this.status === 'starting' || this.status === 'attached';
  }

  snapshot(): InspectorState {
    const { rootDir, targetId, workDir, runtimeRel } = this.scope;
    const isOurs = this.proc.pid !== null;
    return {
      ok: true,
      status: this.status,
      running: this.running,
      error: this.running && this.isLate() ? OUT_OF_REACH : this.error,
      exit_code: this.exitCode(),
      project_dir: isOurs ? rootDir : workDir,
      target_id: (isOurs && targetId) || null,
      cwd: workDir,
      command: this.plan.display,
      command_source: this.plan.source,
      pid: this.proc.pid,
      target: this.target,
      target_count: this.targetCount,
      inspect: this.inspect,
      selection: this.selection,
      selection_seq: this.selectionSeq,
      ui_error: this.uiError,
      log_rel_path: isOurs ? `${runtimeRel}/${DEBUG_APP_LOG_FILENAME}` : '',
      uptime_seconds: Math.round((Date.now() - this.startedAt) / 100) / 10,
    };
  }

  hostView(): InspectorHostView {
    return {
      command: this.plan.display,
      isCustomCommand: this.plan.isCustom,
      running: this.running,
      pid: this.running ? this.proc.pid : null,
      startedAtMs: this.startedAt,
      stoppedAtIso: this.stoppedAtIso,
      stopRequested: this.stopRequested,
      exitCode: this.exitCode(),
      error: this.status === 'error' ? this.error : undefined,
      failureRecordedForHost: this.failureRecordedForHost,
      markFailureRecordedForHost: () => {
        this.failureRecordedForHost = true;
      },
    };
  }

  async command({ type, enabled }: JsonObject): Promise<InspectorState> {
    const page = this.requireConn();
    if (type === 'set-inspect') {
      this.inspect = Boolean(enabled);
      await this.pushInspectState(page);
      if (enabled) await bringToFront(page).catch(ignore);
    } else if (type === 'clear-selection') {
      await tell(page, { type: 'kest-inspector:clear' });
      this.dropSelection();
      this.uiError = '';
    } else if (type === 'focus-app') {
      await bringToFront(page);
    } else {
      throw new CdpError(`Unknown inspector command: ${type || '(empty)'}`);
    }
    return this.snapshot();
  }

  async screenshot(): Promise<Buffer> {
    return screenshotPng(this.requireConn());
  }

  async stop(): Promise<void> {
    // How a program has ended by itself stays known.
    this.stopRequested ||= this.running;
    this.conn?.close();
    await Promise.all([this.proc.end(), this.done]);
  }

  private async run(): Promise<void> {
    while (this.goesOn()) {
      const pages = await list_page_targets(this.port).catch(() => []);
      if (pages[0]) {
        await this.attachAndFollow(pages[0], pages.length).catch(ignore);
      } else if (this.proc.pid === null && this.isLate()) {
        // A program of ours is left alone: it may well be at work without our port.
        this.error = NO_WINDOW;
        return;
      }
      if (this.goesOn()) await wait(POLL_MS);
    }
  }

  private isLate(): boolean {
    return !this.target && Date.now() - this.startedAt > ATTACH_TIMEOUT_MS;
  }

  private async attachAndFollow(listed: JsonObject, count: number): Promise<void> {
    const page = await connectToPage(listed, (report) => this.hear(report));
    try {
      await installBridge(page, this.bridgeSource);
      this.conn = page;
      this.target = describePage(listed);
      this.targetCount = count;
      this.status = 'attached';
      await this.pushInspectState(page);
      for (let checkedAt = 0; !page.closed && this.goesOn(); await wait(POLL_MS)) {
        if (Date.now() - checkedAt < TITLE_MS) continue;
        checkedAt = Date.now();
        await this.refreshTargetTitle().catch(ignore);
      }
    } finally {
      page.close();
      this.conn = undefined;
      this.status = 'starting';
      this.dropSelection();
    }
  }

  private async refreshTargetTitle(): Promise<void> {
    const pages = await list_page_targets(this.port, 800);
    this.targetCount = pages.length;
    this.target = pages.map(describePage).find(({ id }) => id === this.target?.id) ?? this.target;
  }

  private hear({ type, selection, message, enabled }: JsonObject): void {
    if (type === 'kest-inspector:selected' && isJsonObject(selection)) {
      this.select(normalize_selection(selection, this.scope.workDir));
    } else if (type === 'kest-inspector:cleared') {
      this.select(null);
    } else if (type === 'kest-inspector:ui-error' && message) {
      this.uiError = String(message).slice(0, UI_ERROR_MAX_CHARS);
    } else if (type === 'kest-inspector:picking-left') {
      this.inspect = Boolean(enabled);
    } else if (type === 'kest-inspector:ready') {
      this.dropSelection();
      if (this.conn) this.pushInspectState(this.conn).catch(ignore);
    }
  }

  private async finish(): Promise<void> {
    await this.proc.end();
    if (!this.target && !this.stopRequested) {
      this.error ||= `Dev command exited with code ${this.proc.poll()} before a window appeared. ${SEE_LOG}`;
    }
    this.status = this.error ? 'error' : 'stopped';
    this.stoppedAtIso = new Date().toISOString();
    this.inspect = false;
    this.select(null);
  }

  private goesOn(): boolean {
    return !this.stopRequested && this.proc.poll() === null;
  }

  private exitCode(): number | null {
    return this.running ? null : this.proc.poll();
  }

  private select(selection: JsonObject | null): void {
    this.selection = selection;
    this.selectionSeq++;
  }

  private dropSelection(): void {
    if (this.selection) this.select(null);
  }

  private pushInspectState(page: CdpConnection): Promise<unknown> {
    return tell(page, { type: 'kest-inspector:set-picking', enabled: this.inspect });
  }

  private requireConn(): CdpConnection {
    if (!this.conn || this.conn.closed) throw new CdpError('The application window is not attached.');
    return this.conn;
  }
}
