import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from '../shell/application';
import { openTestDisplay, type TestDisplay } from '../support/testDisplay';

let display: TestDisplay;
beforeAll(async () => {
  display = await openTestDisplay();
});
afterAll(() => display.close());

test('a browser with real windows ends with the program that started it', async () => {
  const application = new Application({ DISPLAY: process.env.DISPLAY ?? '' });
  const core = await application.launch();
  await application.page('kest-arm');
  expect(await display.input('search', '--onlyvisible', '--class', 'Pelm')).toMatch(/^\d+$/);
  core.kill('SIGKILL');
  await application.ended();
  await application.dispose();
});
