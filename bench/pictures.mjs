// Takes the pictures of the README anew, with the real Claude Code, Codex and pi; both models are scripted.
//   node bench/pictures.mjs FOLDER
// In FOLDER: npm install @anthropic-ai/claude-code @openai/codex @earendil-works/pi-coding-agent@1 node@24
// On the PATH: rg and fd, which pi misses aloud.
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ensureDisplay, startApplication } from './application.mjs';
import { setUpAgents, startAgentServer } from './autopilot/agentServer.mjs';
import { bundle } from './autopilot/sources.mjs';

const PATIENCE_MS = 60_000;
/**
 * The project that the agents work on. Its test requires ./tides, which is not among these files,
 * so npm test fails until an agent has written it. The line that the server logs when it listens
 * is what takePictures waits for at the end.
 */
const FILES = {
  'package.json': JSON.stringify({
    name: 'tides',
    scripts: { dev: 'node server.js', test: 'node --test tides.test.js' },
  }),
  'server.js': `const tides = [['04:12', 'low', 0.6], ['10:31', 'high', 3.9], ['16:47', 'low', 0.8]];
require('node:http')
  .createServer((request, response) => {
    console.log(request.method, request.url);
    response.setHeader('Content-Type', 'text/html');
    response.end('<body style="font: 17px sans-serif; margin: 2em"><h1>Tides today</h1><table cellpadding="8">' +
      tides.map((row) => '<tr><td>' + row.join('</td><td>') + ' </td></tr>').join('') + '</table>');
  })
  .listen(4173, '127.0.0.1', () => console.log('Tides on http://127.0.0.1:4173/'));
`,
  'tides.test.js': `const { equal } = require('node:assert');
require('node:test')('tells the next high tide', () => equal(require('./tides').nextHigh('09:00'), '10:31'));
`,
  'ipc-deploy.json': JSON.stringify({
    targets: [{ id: 'web', name: 'Tide page', lang: 'ts-node-cli', project_type: 'desktop-app' }],
  }),
  '.gitignore': 'node_modules\n.agents\n.worktrees\n',
};
/**
 * A shell command that writes tides.js; the quotes around END keep the shell from expanding
 * anything in it. Times compare as text: for '09:00' the version with '10:13' answers '10:13' and
 * fails the test, which wants '10:31', and the second version passes.
 */
const source = (time) => `cat > tides.js <<'END'
exports.nextHigh = (now) => ['${time}', '22:58'].find((time) => time > now);
END`;
/** What each agent answers to what it is told. */
const REPLIES = [
  [
    'on the page',
    'The page has a table, but nothing that looks ahead. First I see what its tests say.',
    'npm test',
  ],
  ['Add a function', 'I write the function.', source('10:13')],
  ['digits', 'Two digits were swapped. I put them right.', source('10:31')],
  [
    'slow',
    'Each request reads the whole year. Keep today in memory:\n\n  const today = readDay(new Date());\n\nThat takes 3 ms in place of 840.',
  ],
  [
    'tests',
    'Three cases matter: an ordinary day, the change to summer time, and a day with one high tide only.',
  ],
];
/**
 * The first entry whose words occur in the prompt wins, so the order of REPLIES matters. "Tell me
 * the next high tide on the page" finds "on the page" and gets npm test as its command. Questions
 * have no command, and a prompt that matches nothing gets "Done."
 */
const reply = (prompt) => {
  const [, text, command] = REPLIES.find(([words]) => prompt.includes(words)) ?? [];
  return { text: text ?? 'Done.', command };
};
/**
 * The one criterion points to the gate by its id, and the gate runs the project's own npm test.
 * That fails with the first version of tides.js, which brings the repair into play.
 */
const PLAN = {
  summary: 'The page tells when the next high tide is.',
  doneWhen: [{ text: 'The next high tide is right', verification: 'deterministic', gateIds: ['tests'] }],
  gates: [{ id: 'tests', label: 'Tests of the tides', executable: 'npm', argv: ['test'], required: true }],
};
/**
 * takePictures waits for the action of the first next step to know that the report is on the
 * screen.
 */
const REPORT = {
  executiveSummary:
    'The page can tell the next high tide. Its first version had two digits swapped, which the tests found.',
  completed: [{ title: 'nextHigh()', detail: 'Answers the first high tide after a time of the day.' }],
  nextSteps: [{ action: 'Show it above the table', rationale: 'The page does not call the function yet.' }],
};

ensureDisplay();
const { ModelServer, callTool } = await import(await bundle('../../../test/standins/modelServer'));
/**
 * Used up by the model below: the first decision takes this step, each later one finds the list
 * empty and answers none.
 */
const steps = ['Add a function that tells the next high tide'];
/**
 * One server plays several parts and tells them apart by the tools on offer, then by words of the
 * system prompt; whatever is left gets the report. Where bash is offered, an agent is asking. Once
 * it sends tool results the prompt is taken as empty, which gives "Done." and ends its turn.
 */
const model = await ModelServer.start(({ system, user, tools, toolResults }) => {
  if (tools.includes('bash')) return reply(toolResults.length > 0 ? '' : user).text;
  if (tools.includes('submit_plan')) return callTool('submit_plan', PLAN);
  if (tools.includes('finish_turn_decision')) {
    const answer = steps.shift();
    return callTool('finish_turn_decision', {
      action: answer ? 'answer' : 'none',
      answer,
      reason: 'Next step',
    });
  }
  if (system.startsWith('You diagnose'))
    return JSON.stringify({
      repairPrompt: 'The digits of the time are wrong',
      humanSummary: 'Swapped digits.',
    });
  if (system.includes('asks permission'))
    return '{"decision":"approve","reason":"Writes one file of the project"}';
  return JSON.stringify(REPORT);
});
const url = await startAgentServer(reply);
/**
 * prepare reads url and model, so both servers must be up before this call.
 */
const { page, stop } = await startApplication(['claude'], {
  agentType: 'claude',
  desktopStack: 'ts-node-cli',
  prepare,
});
try {
  await takePictures();
} finally {
  await stop();
  await model.close();
}

/**
 * Fills the home before the application uses it: a project under git, a workspace with three
 * sessions and the set-up of the agents. The other folders follow from that of the tools: user
 * data lies two levels above it, and the home is the parent of that.
 */
function prepare(tools) {
  const userData = join(tools, '..', '..');
  const home = join(userData, '..');
  const path = join(home, 'tides');
  for (const [name, text] of Object.entries(FILES)) write(join(path, name), text);
  // The identity is passed along with each command, so the commit works on a machine where git has
  // none configured.
  const git = (...args) =>
    execFileSync('git', ['-C', path, '-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', ...args]);
  git('init', '-qb', 'main');
  git('add', '-A');
  git('commit', '-qm', 'A page with the tides');
  const kind = { project_type: 'desktop-app', target_profile: 'desktop.host-os.native', lang: 'ts-node-cli' };
  write(join(userData, 'backend/studio-state.json'), {
    projects: [{ id: 'tides', name: 'tides', path, ...kind }],
  });
  const titles = { claude: 'Next high tide', codex: 'Slow page', pi: 'Tests' };
  // Each session has the name of its agent as its id. That is why tell and reach can be called
  // with 'claude', 'codex' or 'pi'.
  const sessions = Object.entries(titles).map(([id, title]) => ({
    ...{ id, title, agentType: id, autoStartAgent: true, cwd: path, projectFolder: path, projectId: 'tides' },
  }));
  const ids = Object.keys(titles);
  const workspace = {
    version: 1,
    layoutMode: 'split-3',
    activeSessionId: 'claude',
    visiblePaneIds: ids,
    sessions,
  };
  write(join(userData, 'coding-area-workspace.json'), {
    lastActivePersona: 'kest-desktop',
    workspaceByPersona: { 'kest-desktop': workspace },
  });
  // process.argv[2] is the FOLDER of the command line, made absolute here.
  setUpAgents({ installed: resolve(process.argv[2]), home, tools, url, folders: [path] });
  model.serveAllTiers(userData);
}

/**
 * The pictures build on each other. The first shows one agent held at a permission and two that
 * have answered; the second needs that permission out of the way before the autopilot can use the
 * session; the third has the program itself running in the dock.
 */
async function takePictures() {
  page.setDefaultTimeout(PATIENCE_MS);
  await page.setViewportSize({ width: 1520, height: 940 });
  await tell('claude', 'Tell me the next high tide on the page');
  await tell('codex', 'Why is the page slow?');
  await tell('pi', 'Which tests does the tide table need?');
  // The first reply wants to run npm test, and the agent stops to ask for it.
  await reach('claude', 'waiting_permission');
  await reach('codex', 'waiting_input');
  // For pi the text itself is the sign, not a status.
  await page.getByText('Three cases matter').first().waitFor();
  await take('terminals');

  // Denying ends the turn without running the command, so the session is free for the autopilot.
  await page.locator('.terminal-sheet').getByRole('button', { name: 'Deny' }).click();
  await reach('claude', 'waiting_input');
  await press('Autopilot');
  await press('Advanced');
  // Switches the boxes of the two sessions that only answered questions, found by the titles from
  // prepare.
  for (const title of ['Slow page', 'Tests']) await page.getByRole('checkbox', { name: title }).click();
  await page.getByRole('textbox', { name: 'Goal' }).fill('The page tells when the next high tide is');
  await press('Draft Plan with AI');
  await press('Lock Plan & Start');
  await press('Goal Reports');
  // By now the whole run has passed: the function, the failed test, the repair and the report.
  await page.getByText(REPORT.nextSteps[0].action).waitFor();
  await press('Goal Chat');
  await take('report');

  await page.keyboard.press('Escape');
  await press('Deploy / Run');
  // The server logs this only once it listens.
  await page.getByText('Tides on').waitFor();
  await take('dock');
}

/**
 * Takes the first match in the page, button or tab. The name matches as a part and in any case, so
 * a label that contains another one can be hit in its place.
 */
function press(name) {
  return page.getByRole('button', { name }).or(page.getByRole('tab', { name })).first().click();
}

/**
 * Waits for the prompt first, as keys typed while the agent is still starting could get lost.
 */
async function tell(id, text) {
  await reach(id, 'waiting_input');
  await page.locator(`.terminal-sheet [data-session-id="${id}"]`).click();
  await page.keyboard.type(text);
  // Codex takes an Enter right behind a text for a part of it.
  await page.waitForTimeout(500);
  await page.keyboard.press('Enter');
}

/**
 * The function runs in the page, where codingArea is a global, so id and status have to travel as
 * an argument. A session without a program yet counts as not there.
 */
function reach(id, status) {
  return page.waitForFunction(
    async ([id, status]) => (await codingArea.getTerminalProgram(id))?.status === status,
    [id, status],
  );
}

async function take(name) {
  // The pointer and what it raises do not belong there, nor does a note that is about to go.
  await page.mouse.move(760, 2);
  await page.waitForTimeout(3000);
  await page.screenshot({ path: fileURLToPath(new URL(`../docs/pictures/${name}.png`, import.meta.url)) });
}

function write(file, content) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
}
