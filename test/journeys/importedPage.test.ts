/*
 * Imports a folder with build and preview scripts through the hub, runs it from the bottom dock
 * and watches its page in the inspect tab. The project's server takes a free port and prints its
 * address, then writes to its error output whenever the file "mistakes" grows. The test uses that
 * file to make noise without touching the page, and afterwards edits the source to see whether a
 * restart builds again.
 */
import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { projectTree } from '../../src/backend/paths/projectTree.fixture';
import { Application } from '../shell/application';
import { Person } from './person';

// Somebody brings a page that has a build and a server, works on it, and makes mistakes.

const SERVER = `
const { readFileSync, watchFile } = require('node:fs');
const server = require('node:http').createServer((_, answer) => {
  answer.setHeader('Content-Type', 'text/html');
  answer.end('<h1>Bread</h1><input aria-label="Flour">');
});
server.listen(0, '127.0.0.1', () => console.log('  Local:   http://127.0.0.1:' + server.address().port + '/'));
watchFile('mistakes', { interval: 20 }, ({ size }) => console.error('x'.repeat(4000) + '\\nMistake ' + size));
`;

test('a page that was imported is built before each start, and stays in sight through eight mistakes', async () => {
  // The server that runs is the copy in dist, so a change to server.cjs shows only after another
  // build.
  const scripts = { build: 'mkdir -p dist && cp server.cjs dist/', preview: 'node dist/server.cjs' };
  const folder = projectTree(
    { 'package.json': JSON.stringify({ scripts }), 'index.html': '', 'server.cjs': SERVER, mistakes: '' },
    'recipes',
  );
  const application = new Application({ KEST_SKIP_ONBOARDING: '1' });
  onTestFinished(() => application.dispose());
  await application.launch('--kest-desktop');
  const ana = new Person(await application.page('kest-desktop'));
  await ana.page.setViewportSize({ width: 1520, height: 940 });
  const dock = ana.page.locator('[data-tour-target="bottom-dock"]');
  const panels = ana.page.locator('.status-bar-toggles');
  const shown = ana.page.frameLocator('.inspect-stage iframe');

  await ana.press('Import Existing Project', ana.hub);
  await ana.write('Existing Project Directory Path', folder, ana.hub);
  await ana.press('Scan', ana.hub);
  await ana.see('Safe to Import', ana.hub);
  await ana.press('Import and Add Pelm Harness', ana.hub);
  await ana.see('recipes', ana.page.locator('.sidebar'));
  await ana.press('run', panels);
  await ana.press('inspect', panels);
  await ana.press('Start', dock);
  await shown.getByRole('heading', { name: 'Bread' }).waitFor();

  // This text exists only in the loaded page; a reload would empty the field.
  await shown.getByRole('textbox').fill('500 g');
  // Each append adds one byte, and the server reports the file's size, so the third round waits
  // for "Mistake 3". Without that wait, two appends could fall between two looks of watchFile and
  // be reported as one. The 4000 characters before each message push the printed address ever
  // further back.
  for (let mistake = 1; mistake <= 8; mistake += 1) {
    appendFileSync(join(folder, 'mistakes'), 'x');
    await ana.see(`Mistake ${mistake}`, dock);
  }
  expect(await shown.getByRole('textbox').inputValue()).toBe('500 g');

  const source = join(folder, 'server.cjs');
  writeFileSync(source, readFileSync(source, 'utf8').replace('Bread', 'Rye bread'));
  await ana.press('Restart', dock);
  await shown.getByRole('heading', { name: 'Rye bread' }).waitFor();
  await ana.press('Stop', dock);
  await ana.see('STOPPED', dock);
});
