/*
 * Checks how a target is chosen from a project's manifest and which ones are refused. `scopeIn`
 * writes a manifest into a new project and resolves an id in it, so the tables need only give
 * manifest, id and outcome.
 */
import { symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree } from '../paths/projectTree.fixture';
import { requireHostExecution, resolveTargetExecution } from './executionScope';

/**
 * With no manifest, a named id is looked for by inspection; this one fails, which counts as no
 * targets.
 */
const findNothing = async () => ({ ok: false as const, error: '' });

const scopeIn = (manifest: unknown, id: string) => {
  const folder = projectTree(manifest === undefined ? {} : { 'ipc-deploy.json': JSON.stringify(manifest) });
  symlinkSync(tmpdir(), join(folder, 'away'));
  return resolveTargetExecution(folder, id, findNothing);
};

/**
 * Faulty entries may stand beside good ones because only the chosen target is checked. `Twin` and
 * `twin` collide since duplicates are compared without case, while the lookup is exact: `App` does
 * not find `app`. `away/not/there` does not exist, so its nearest existing ancestor, the link,
 * decides that it lies outside.
 */
const TARGETS = [
  { id: 'app', cwd: './web', target_profile: 'desktop.host-os.native' },
  { id: 'Twin' },
  { id: 'twin' },
  { id: 'up', cwd: 'web/../..' },
  { id: 'away', cwd: 'away/not/there' },
  { id: 'a/b' },
  {},
];

test.each<[string, unknown, string, object]>([
  ['the first target', { targets: TARGETS }, '', { targetId: 'app', spec: { mode: 'oneshot' } }],
  ['a named one', { targets: TARGETS }, ' app ', { runtimeRel: '.agents/runtime/targets/app' }],
  ['the older form', { applications: [{ cwd: 'x' }] }, '', { targetId: '', spec: { cwd: 'x' } }],
  ['the project itself', undefined, '', { targetId: '', spec: null, runtimeRel: '.agents/runtime' }],
])('%s is found', async (_, manifest, id, scope) => {
  const found = await scopeIn(manifest, id);
  expect(found).toMatchObject(scope);
  expect(found.workDir).toBe(join(found.rootDir, String(found.spec?.cwd ?? '')));
  expect(found.key).toBe(found.targetId ? `${found.rootDir}::${found.targetId}` : found.rootDir);
});

test.each<[unknown, string, string]>([
  [[], '', 'must contain a project object'],
  [{ targets: TARGETS }, 'App', "Target 'App' not found in /"],
  [undefined, 'app', "Target 'app' not found in /"],
  [{ targets: [{}] }, '', 'A v2 target requires an id.'],
  [{ targets: TARGETS }, 'twin', "Duplicate target id 'twin'."],
  [{ targets: TARGETS }, 'a/b', "Unsafe target id 'a/b'."],
  [{ targets: TARGETS }, 'up', "Target 'up' has unsafe cwd 'web/../..'."],
  [{ targets: TARGETS }, 'away', "Target 'away' resolves outside the project."],
])('of %j the target %j is refused: %s', async (manifest, id, error) => {
  await expect(scopeIn(manifest, id)).rejects.toThrow(error);
});

test('a board’s program does not run here', async () => {
  const board = { id: 'b', target_profile: 'phytec.phyboard-am64x-alpha.linux' };
  const scope = await scopeIn({ targets: [board, ...TARGETS] }, 'b');
  expect(() => requireHostExecution(scope)).toThrow("Target 'b' executes on the board");
  requireHostExecution(await scopeIn({ targets: TARGETS }, ''));
  // The older form is not completed with defaults, so this target says nothing of where it runs
  // and is allowed here.
  requireHostExecution(await scopeIn({ applications: [{ lang: 'rust' }] }, ''));
});
