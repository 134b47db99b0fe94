/*
 * Lays out what the application needs at its start, then launches it and hands back the page with
 * ways to look into it and end it. Tools, model server, project folders and the two state files
 * all come before `launch`, and the state files point at folders that are there by then. The input
 * log ties both ends together: the application gets its path in the environment, and `typed` reads
 * it back.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { readTyped } from '../standins/inputLog';
import { ModelServer } from '../standins/modelServer';
import { lendSample, workbenchRoot } from './workbenchRoot';

/**
 * The application on a desk, with board projects of these names, which `prepare` fills. The first is active, and a
 * stand-in agent works in it.
 */
export async function openBoardWindow(names: string[], prepare: (folder: string, name: string) => void) {
  const { root, PATH } = workbenchRoot();
  const takeSampleBack = lendSample(root);
  const application = new Application({ PATH, AGENT_INPUT_LOG: join(root, 'typed') });
  const { home, userData } = application;
  installAgentTools(join(userData, 'tools', 'bin'));
  const models = await ModelServer.start(() => '');
  models.serveAllTiers(userData);

  const folderOf = (name: string) => join(home, name);
  for (const name of names) {
    mkdirSync(folderOf(name));
    prepare(folderOf(name), name);
  }
  writeWorkspace(userData, names, folderOf);
  await application.launch();
  // `typed` drops what follows the last carriage return, so `one\rtwo` gives just `one`: a line
  // counts once it has been sent.
  return {
    page: await application.page('kest-arm'),
    folderOf,
    /** The lines that the agent has got. */
    typed: () => readTyped(join(root, 'typed'), 'claude').split('\r').slice(0, -1),
    close: async () => {
      await application.dispose();
      await models.close();
      takeSampleBack();
    },
  };
}

function writeWorkspace(userData: string, names: string[], folderOf: (name: string) => string): void {
  const write = (file: string, content: object) =>
    writeFileSync(join(userData, file), JSON.stringify(content));
  const facts = { project_type: 'arm-embedded-app', lang: 'c', skip_docs: true, skip_skill: true };
  mkdirSync(join(userData, 'backend'));
  write('backend/studio-state.json', {
    projects: names.map((name) => ({ id: name, name, path: folderOf(name), ...facts })),
  });
  // The name is the id of both the project and its session, which is how the two files match. For
  // `['a', 'b']` the sessions are `a-agent`, which starts its agent by itself, and `b-shell`.
  const sessions = names.map((name, place) => ({
    id: name,
    title: `${name}-${place === 0 ? 'agent' : 'shell'}`,
    agentType: place === 0 ? 'claude' : 'shell',
    autoStartAgent: place === 0,
    cwd: folderOf(name),
    projectId: name,
  }));
  const workspace = { version: 1, activeSessionId: names[0], visiblePaneIds: [names[0]], sessions };
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: { 'kest-arm': workspace },
  });
}
