import { expect, test } from 'vitest';
import { resolveTargetExecution } from '../../host/executionScope';
import { HERE } from '../../host/hostBackend.fixture';
import { projectTree, type Tree } from '../../paths/projectTree.fixture';
import { resolve_launch_plan } from './launchPlan';

const PORT = '--remote-debugging-port=<port>';
const INSTALLED = { 'node_modules/electron/': '' };
const depending = (more: object = {}) => ({
  ...INSTALLED,
  'package.json': JSON.stringify({ devDependencies: { electron: '1' }, ...more }),
});
const scripts = (list: object) => depending({ scripts: list });
const MEMBER = { ...depending(), 'ui/package.json': '{ "scripts": { "dev": "electron ." } }' };

/** Without a target the project has no manifest. */
test.each<[string, Tree, object | undefined, string]>([
  [
    'a tool that takes the port from outside',
    scripts({ dev: 'electron-vite dev' }),
    undefined,
    'npm run dev',
  ],
  ['only the main file', depending({ main: 'main.js' }), undefined, `npx electron . ${PORT}`],
  ['nothing to start', depending(), undefined, 'no_dev_cmd'],
  ['no installed framework', { 'package.json': depending()['package.json'] }, {}, 'needs_install'],
  ['another kind of project', { 'package.json': '{}' }, {}, 'not_electron'],
  [
    'a guessed script that only serves the page',
    scripts({ dev: 'vite', start: 'electron-forge start' }),
    {},
    `npm run start -- -- ${PORT}`,
  ],
  [
    'that script by the wish of the manifest',
    scripts({ dev: 'vite', start: 'electron .' }),
    { run_cmd: 'npm run dev' },
    'npm run dev',
  ],
  ['a direct command', depending(), { dev_cmd: 'electron .', run_cmd: 'x' }, `electron . ${PORT}`],
  [
    'a command that places the port',
    depending(),
    { dev_cmd: 'electron . -p {port}' },
    'electron . -p <port>',
  ],
  ['a member of a workspace', MEMBER, { cwd: 'ui' }, `npm run dev -- ${PORT}`],
  ['a member of another stack', MEMBER, { cwd: 'ui', lang: 'ts-react-web' }, 'not_electron'],
])('the launch plan for %s', async (_, files, target, expected) => {
  const targets = [{ ...HERE, id: 'app', lang: 'ts-react-electron', ...target }];
  const folder = projectTree({ ...files, ...(target && { 'ipc-deploy.json': JSON.stringify({ targets }) }) });
  const plan = resolve_launch_plan(await resolveTargetExecution(folder, '', () => Promise.reject()));
  expect(plan.ok ? plan.display : plan.code).toBe(expected);
});
