import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { resolve_gui_preview_metadata } from './metadata';

const VITE = { 'package.json': '{"devDependencies":{"vite":"8"}}' };

test.each([
  ['/src/main.tsx', {}, 'simulated_fixture'],
  ['/src/main.js', VITE, 'simulated_fixture'],
  ['/src/main.js', {}, 'project_html'],
  ['/assets/index-1.js', VITE, 'project_html'],
])('a page that loads %s in a project with %j is shown as %s', async (script, files, mode) => {
  const page = `<script type="module" src="${script}"></script>`;
  const folder = projectTree({ ...files, 'index.html': page });
  expect(await resolve_gui_preview_metadata(folder)).toMatchObject({ mode });
});
