import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { previewAddress } from './assets';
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

test.each([
  ['<link rel="icon" href="%PUBLIC_URL%/favicon.ico">', 'simulated_fixture'],
  ['<link rel="icon" href="<%= BASE_URL %>favicon.ico">', 'simulated_fixture'],
  ['<title><%= htmlWebpackPlugin.options.title %></title>', 'simulated_fixture'],
  ['<script type="text/template"><b><%= name %></b></script>', 'project_html'],
])('a page with %s is shown as %s', async (page, mode) => {
  const folder = projectTree({ 'public/index.html': page });
  expect(await resolve_gui_preview_metadata(folder)).toMatchObject({ mode });
});

test.each([
  ['<script src="/notes/assets/app.js"></script>', 'notes/'],
  ['<link href=/my%20notes/v2/app.css rel=stylesheet>', 'my%20notes/v2/'],
  ['<base href="/notes/"><script src="assets/app.js"></script>', 'notes/'],
  ['<script src="/app.css"></script><script src="/notes/assets/app.js"></script>', 'notes/'],
  ['<script src="/assets/app.js"></script>', ''],
  ['<base href="./"><script src="assets/app.js"></script>', ''],
  ['<!-- <script src="/notes/assets/app.js"></script> -->', ''],
  ['<link rel="canonical" href="/notes/app.css"><script src="//cdn.test/notes/app.css"></script>', ''],
  ['<script src="/none/at/all.js"></script>', ''],
])('a page with %s is opened at /%s', async (page, place) => {
  const files = { 'dist/index.html': page, 'dist/app.css': '', 'dist/assets/app.js': '' };
  const metadata = await resolve_gui_preview_metadata(projectTree(files));
  const token = (metadata.ok && metadata.asset_token) || '';
  expect(previewAddress(token, 1)).toBe(`http://${token}.localhost:1/${place}`);
});
