import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { callTool, ModelServer } from '../standins/modelServer';
import { needNamespaces } from '../support/namespaces';
import { Person } from './person';

// A new user, a new project, and a feature that an agent builds under the Autopilot.

const CHECK = `import assert from 'node:assert'; import { greet } from './greet.js'; assert.equal(greet('Ada'), 'Hello, Ada');`;
const PLAN = {
  summary: 'greet(name) greets by name.',
  doneWhen: [{ text: 'It greets Ada', verification: 'deterministic', gateIds: ['check'] }],
  gates: [{ id: 'check', label: 'The check', executable: 'node', argv: ['check.js'], required: true }],
};
const greeting = (text: string) => `write greet.js export const greet = (name) => '${text}' + name;`;

/** A local model that steers the agent through three steps, and forgets a comma. */
function startModel(): Promise<ModelServer> {
  const steps = ['run npm run format', 'run git push', greeting('Hello ')];
  return ModelServer.start(({ system, tools }) => {
    if (tools.includes('submit_plan')) return callTool('submit_plan', PLAN);
    if (tools.includes('finish_turn_decision')) {
      const answer = steps.shift();
      return callTool('finish_turn_decision', { action: answer ? 'answer' : 'none', answer, reason: 'Next' });
    }
    if (system.startsWith('You diagnose'))
      return JSON.stringify({ repairPrompt: greeting('Hello, '), humanSummary: 'A comma is missing.' });
    if (system.includes('asks permission')) return '{"decision":"approve","reason":"It only formats"}';
    return '{"executiveSummary":"Ada is greeted by name."}';
  });
}

test('from nothing to verified work', async () => {
  needNamespaces();
  const model = await startModel();
  const application = new Application({ KEST_FORCE_ONBOARDING: '1' });
  onTestFinished(async () => {
    await application.dispose();
    await model.close();
  });
  installAgentTools(join(application.home, '.local/bin'));
  writeFileSync(join(application.home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n');

  // The first start asks for a model and an agent, and complains of nothing.
  await application.launch('--kest-desktop');
  let ada = new Person(await application.page('kest-desktop'));
  await ada.press('OpenAI-Compatible API');
  expect(await ada.page.getByRole('alert').count()).toBe(0);
  await ada.write('Base URL', model.baseUrl);
  await ada.see('Loaded 3 live models');
  await ada.press('Save & Test Model');
  await ada.press('Continue to Coding Agents');
  await ada.press('Use as Default', ada.page.getByTestId('onboarding-agent-card-claude'));
  await ada.see('Claude Code is available');
  await ada.press('Open Workbench');

  // The hub makes a project, and a shell makes it a repository. A slow start leaves the hub closed.
  await ada.press('Project Hub');
  await ada.press('New Project from Template', ada.hub);
  await ada.write('Project Name', 'greeter', ada.hub);
  await ada.write('Project Directory Path', '~/greeter', ada.hub);
  await ada.choose('Tech Stack', 'TypeScript + Node.js', ada.hub);
  await ada.press('Create & Inject Skill', ada.hub);
  await ada.press('New Terminal', ada.page.getByRole('main'));
  await ada.page.getByRole('dialog').getByText('System Shell').click();
  await ada.press('Create Agent Console');
  await ada.run(
    '#1',
    `echo "${CHECK}" > check.js; git init -q; git add -A; git commit -m Begin`,
    'root-commit',
  );

  // A feature gets a worktree and an agent.
  await ada.press('New feature');
  await ada.write('Feature / issue title', 'Greet by name');
  await ada.choose('Create a GitHub issue', 'Continue without an issue');
  await ada.write('New branch name', 'feat/greet');
  await ada.choose('Coding agent', 'Claude Code');
  await ada.press('Start feature');
  await ada.see('Answer to Implement this new feature');

  // The Autopilot drafts a plan, which she locks. It approves what is harmless, and leaves the push to her.
  await ada.press('Autopilot');
  await ada.press('Advanced');
  await ada.write('Goal', 'Greet people by name');
  await ada.press('Draft Plan with AI');
  await ada.press('Lock Plan & Start');
  const autopilot = ada.page.getByTestId('autopilot-dialog');
  await ada.see('git push', autopilot);
  await ada.press('Approve once', autopilot);

  // The check fails, the agent mends its work, and the report tells of it.
  await ada.press('Goal Reports');
  await ada.see('Ada is greeted by name.');
  const report = await autopilot.textContent();
  expect(report).toMatch(/VERIFIED.*It only formats.*git push.*FAIL exit=1.*Hello, .*PASS exit=0/s);
  await ada.page.keyboard.press('Escape');

  // She merges the work, and Clean Git takes away what is left over.
  const worktree = 'git -C .worktrees/feat-greet';
  await ada.run(
    '#1',
    `${worktree} add -A; ${worktree} commit -qm Greet; git merge feat/greet`,
    'Fast-forward',
  );
  await ada.press('Close terminal', ada.terminal('Greet by name'));
  await ada.press('Clean Git');
  await ada.press('Clean Selected (2)');
  await ada.see('Removed 1 worktree(s), deleted 1 branch(es)');

  // The next start asks for no setup, and brings back her terminal and the report.
  await ada.page.close({ runBeforeUnload: true });
  await application.ended();
  await application.launch();
  ada = new Person(await application.page('kest-desktop'));
  await ada.see('Fast-forward', ada.terminal('#1'));
  await ada.press('Autopilot');
  await ada.press('Goal Reports');
  await ada.see('Ada is greeted by name.');
});
