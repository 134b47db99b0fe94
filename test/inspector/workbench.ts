import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { HERE } from '../../src/backend/host/hostBackend.fixture';
import { addFiles, projectTree, type Tree } from '../../src/backend/paths/projectTree.fixture';
import type { WorkbenchPersona } from '../../src/shared/persona';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { readTyped } from '../standins/inputLog';

interface Setting {
  persona: WorkbenchPersona;
  target: object;
  files: Tree;
  /** Stand-ins that record what they are typed; each session has the name of its tool. */
  agents?: string[];
  environment?: Record<string, string>;
}

/** The real application with one project, and the tab that shows its interface open at the right. */
export async function openInspectTab({ persona, target, files, agents = ['claude'], environment }: Setting) {
  const kind = persona === 'kest-desktop' ? HERE : { project_type: 'arm-embedded-app' };
  // The fields of target come last and win over those of kind. Its id has to stay "app", because
  // runtimeFile looks in the folder of that name.
  const targets = [{ id: 'app', ...kind, ...target }];
  const folder = projectTree({ 'ipc-deploy.json': JSON.stringify({ targets }), ...files }, 'recipes');
  // The log lies beside the project, not in it, with one file for each agent, such as
  // typed.claude.
  const log = join(folder, '../typed');
  const application = new Application({ AGENT_INPUT_LOG: log, KEST_SKIP_ONBOARDING: '1', ...environment });
  // Registered before the launch, so that a start that fails is cleaned up too.
  onTestFinished(() => application.dispose());
  installAgentTools(join(application.userData, 'tools/bin'));
  const sessions = agents.map((id) => ({
    ...{ id, title: id, agentType: id },
    ...{ autoStartAgent: true, cwd: folder, projectId: 'recipes' },
  }));
  // With no agents, activeSessionId is undefined and JSON.stringify leaves it out.
  const workspace = {
    version: 1,
    layoutMode: 'split-2',
    activeSessionId: agents[0],
    visiblePaneIds: agents,
    sessions,
  };
  addFiles(application.userData, {
    'backend/studio-state.json': JSON.stringify({
      projects: [{ ...kind, ...target, id: 'recipes', name: 'recipes', path: folder }],
    }),
    'coding-area-workspace.json': JSON.stringify({
      lastActivePersona: persona,
      workspaceByPersona: { [persona]: workspace },
    }),
  });
  const core = await application.launch();
  const page = await application.page(persona);
  await page.setViewportSize({ width: 1520, height: 940 });
  const pane = (agent: string) => page.locator(`.terminal-sheet [data-session-id="${agent}"]`);
  for (const agent of agents) {
    // This runs in the page as text, and evaluate waits for its promise. Until the session has a
    // row, find gives undefined, which has no such property, so the poll tries again.
    const replyTarget = `codingArea.getAgentDashboard().then((rows) => rows.find((row) => row.sessionId === '${agent}'))`;
    await expect.poll(() => page.evaluate(replyTarget)).toHaveProperty('replyTarget.sessionId');
  }
  // Without a terminal the window begins with the hub, which would come up over a tab that was opened before.
  if (agents.length === 0) await page.locator('.studio-iframe').waitFor();
  const name = persona === 'kest-desktop' ? 'inspect' : 'gui.sim';
  await page.locator('.status-bar-toggles').getByRole('button', { name }).click();
  const dock = page.locator('[data-tour-target="right-dock"]');
  const runtimeFile = (file: string) => join(folder, '.agents/runtime/targets/app', file);
  return {
    ...{ application, core, page, dock, folder, pane, runtimeFile },
    press: (name: string) => dock.getByRole('button', { name, exact: true }).first().click(),
    card: dock.locator('.inspect-selection'),
    says: (text: string) => dock.locator('.dock-status').getByText(text).waitFor(),
    // Reads the disk at each call and throws if nothing has been stored yet, so wait for a sign of
    // the handoff first.
    stored: () => JSON.parse(readFileSync(runtimeFile('debug-context.json'), 'utf8')),
    typedInto: (agent: string) => readTyped(log, agent),
    forgetTyped: (agent: string) => writeFileSync(`${log}.${agent}`, ''),
  };
}

/** The colour of a PNG at a place given in parts of its size, as a page decodes it. */
export async function colourAt([png, x, y]: readonly [base64: string, x: number, y: number]) {
  // page.evaluate sends this function to the page as source, so it can use nothing from this
  // module, and its values come as one tuple. In a picture of 1000 by 500, 0.9 and 0.9 mean the
  // pixel at 900, 450.
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob());
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
  canvas?.drawImage(picture, 0, 0);
  // A pixel has four bytes; without the alpha, pure green reads "0,255,0".
  return canvas
    ?.getImageData(picture.width * x, picture.height * y, 1, 1)
    .data.slice(0, 3)
    .join();
}
