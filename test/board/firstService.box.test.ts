/*
 * Makes a new service project for each language, deploys it as it was generated and asks the
 * running service for its health.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createCatalogs } from '../../src/backend/catalog/catalogs';
import { bundledLibrary } from '../../src/backend/catalog/documents/bundledLibrary.fixture';
import { inject_into_project } from '../../src/backend/projectModel/injection/injectIntoProject';
import { boardAndProjectForEachTest } from './applications';
import { workbenchRoot } from './workbenchRoot';

const bench = boardAndProjectForEachTest();

test.each(['rust-api', 'c'])('a new service in %s passes its own first deploy', async (lang) => {
  process.env.PATH = workbenchRoot().PATH;
  const catalogs = createCatalogs(bundledLibrary);
  const project_dir = join(bench.project, 'service');
  await inject_into_project(project_dir, { lang, exec_mode: 'service' }, catalogs);
  expect(await bench.deploy({ project_dir })).toMatchObject({ ok: true, run_state: 'running' });
  // The request is made inside the box to its loopback address, so the service itself has to
  // answer; a deploy that merely reports it as running is not enough.
  expect(bench.box.run('wget -qO- http://127.0.0.1:8790/healthz')).toContain('"ok":true');
});
