import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import type { GuideUiCommandResult } from '../../src/shared/guide/commands';
import type { VisibleControl } from '../../src/shared/hubMessages';
import type { WorkbenchPersona } from '../../src/shared/persona';
import { Application, PATIENCE } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, inTurn, type ModelRequest, ModelServer } from '../standins/modelServer';

/** Few enough that a busy machine is through with them before the question times out. */
const CALLS_PER_QUESTION = 6;
const EAGERLY = { ...PATIENCE, interval: 5 };

export type GuideAnswer = GuideUiCommandResult & {
  uiState: { visibleControls: VisibleControl[]; visibleControlsScope: string };
};

/** A window with a project and an agent, in which a test decides what the guide's model does. */
export class PointedWindow {
  private constructor(
    private readonly application: Application,
    private readonly server: ModelServer,
    readonly page: Page,
  ) {}

  static async open(persona: WorkbenchPersona): Promise<PointedWindow> {
    const application = new Application();
    const server = await ModelServer.start();
    server.serveAllTiers(application.userData);
    writeWorkspace(application, persona);
    await application.launch(`--${persona}`);
    const page = await application.page(persona);
    await page.setViewportSize({ width: 1520, height: 940 });
    return new PointedWindow(application, server, page);
  }

  async close(): Promise<void> {
    await this.application.dispose();
    await this.server.close();
  }

  readonly inHub = (selector: string) => this.page.frameLocator('.studio-iframe').locator(selector);
  readonly ring = () => this.page.getByTestId('pi-live-highlight-ring');

  async ask(question: string): Promise<void> {
    await this.page.getByTestId('guide-chat-input').fill(question);
    await this.page.getByTestId('guide-chat-input').press('Enter');
  }

  async answered(text: string): Promise<void> {
    await this.page.getByTestId('guide-chat-feed').getByText(text, { exact: true }).waitFor();
  }

  /** What the guide's model does next, step by step. Others who ask the model meanwhile take nothing from it. */
  willReply(...replies: Parameters<typeof inTurn>): void {
    const script = inTurn(...replies);
    this.server.script = (request) => (isOfGuide(request) ? script(request) : '');
  }

  readonly lastRequest = () => this.server.requests.findLast(isOfGuide);

  /** Lets the model call one tool, and gives what it is told. */
  async call(tool: string, args: object = {}): Promise<GuideAnswer> {
    this.willReply(callTool(tool, args), 'There.');
    expect(await this.askCore()).toMatchObject({ answer: 'There.' });
    return JSON.parse(this.lastRequest()?.toolResults[0] ?? '');
  }

  /**
   * Many calls of one tool; the model goes on when the test has looked at the last. A question begins with a search
   * of the library, which takes longer than a call, so one question makes several.
   */
  async *callEach(tool: string, calls: object[]): AsyncGenerator<GuideAnswer> {
    for (let from = 0; from < calls.length; from += CALLS_PER_QUESTION) {
      const batch = calls.slice(from, from + CALLS_PER_QUESTION);
      let told: string[] = [];
      let seen = 0;
      this.server.script = async (request) => {
        if (!isOfGuide(request)) return '';
        told = request.toolResults;
        await vi.waitUntil(() => seen === told.length, EAGERLY);
        return seen < batch.length ? callTool(tool, batch[seen]) : 'There.';
      };
      const result = this.askCore().catch(String);
      for (; seen < batch.length; seen += 1) yield JSON.parse(await vi.waitUntil(() => told[seen], EAGERLY));
      expect(await result).toMatchObject({ answer: 'There.' });
    }
  }

  /** The agent asks for a permission. It has to be up: what is typed before is lost. */
  async letAgentAsk(): Promise<void> {
    await expect
      .poll(() => this.page.evaluate('codingArea.getAgentDashboard()'), PATIENCE)
      .toHaveProperty('0.replyTarget.sessionId');
    await this.page.evaluate("codingArea.writePty('claude', 'run the tests\\r')");
  }

  private askCore(): Promise<unknown> {
    return this.page.evaluate("codingArea.guideChatSend({ text: 'Show me', locale: 'en' })");
  }

  /** The ring surrounds as much of the control as can be seen, and little else. */
  async ringLiesOn(control: Locator, message?: string): Promise<void> {
    const widestGap = async () => {
      const [ring, box, cut] = await Promise.all([
        this.ring().boundingBox(),
        control.boundingBox(),
        control.evaluate(readCutEdges),
      ]);
      if (!ring || !box) return Number.POSITIVE_INFINITY;
      const gaps = [
        ring.x - (box.x + cut.left),
        ring.y - (box.y + cut.top),
        ring.x + ring.width - (box.x + box.width - cut.right),
        ring.y + ring.height - (box.y + box.height - cut.bottom),
      ];
      return Math.max(...gaps.map(Math.abs));
    };
    await expect.poll(widestGap, { ...PATIENCE, message }).toBeLessThanOrEqual(7);
  }
}

const isOfGuide = ({ tools }: ModelRequest) => tools.includes('highlight_component');

/** Runs in the page: how much of each side is scrolled out of sight. */
function readCutEdges(element: Element) {
  return new Promise<Record<'left' | 'top' | 'right' | 'bottom', number>>((resolve) => {
    const observer = new IntersectionObserver((entries) => {
      observer.disconnect();
      for (const { intersectionRect: seen, boundingClientRect: all } of entries) {
        resolve({
          left: seen.left - all.left,
          top: seen.top - all.top,
          right: all.right - seen.right,
          bottom: all.bottom - seen.bottom,
        });
      }
    });
    observer.observe(element);
  });
}

function writeWorkspace({ home, userData }: Application, persona: WorkbenchPersona): void {
  installAgentTools(join(userData, 'tools', 'bin'));
  const path = join(home, 'project');
  for (const folder of [path, join(userData, 'backend')]) mkdirSync(folder, { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(userData, file), JSON.stringify(content));
  const project_type = persona === 'kest-arm' ? 'arm-embedded-app' : 'desktop-app';
  write('backend/studio-state.json', { projects: [{ id: 'project', name: 'project', path, project_type }] });
  const agent = { id: 'claude', title: 'claude', agentType: 'claude', autoStartAgent: true };
  const workspace = {
    version: 1,
    activeSessionId: agent.id,
    visiblePaneIds: [agent.id],
    sessions: [{ ...agent, cwd: path, projectId: 'project' }],
  };
  write('coding-area-workspace.json', {
    lastActivePersona: persona,
    workspaceByPersona: { [persona]: workspace },
  });
}
