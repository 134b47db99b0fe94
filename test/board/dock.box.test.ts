/*
 * Drives the board window's docks in a browser page and checks each action twice where it can: in
 * the text shown, and in what the board, the service or the agent's terminal received. Box, window
 * and page are made once in `beforeAll` and shared, so the tests run in order on one state and put
 * back what the next ones need, such as the selected project or tab. Small helpers look up, press
 * and wait within a dock, and `handOver` follows a button to the record it wrote for the agent.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pressOnAfterItIsGone } from '../support/pressing';
import { openBoardWindow } from './boardWindow';
import { BoardBox, compileForBoard } from './box/boardBox.mjs';
import { askService, writeServiceProject } from './box/sampleProject.mjs';
import { readLeds, setLeds } from './workbenchRoot';

let box: BoardBox;
let window: Awaited<ReturnType<typeof openBoardWindow>>;
let page: Page;

beforeAll(async () => {
  box = await BoardBox.start({ oneLogin: true });
  // A known start: the LED test later expects just the second of these five values to change.
  setLeds(box, 0, 0, 0, 255, 255);
  // The panel's target is called 'screen', so a row for 'app' can come only from the gateway. The
  // test that switches projects relies on this.
  window = await openBoardWindow(['gateway', 'panel'], (folder, name) =>
    writeServiceProject(folder, 1, name === 'panel' ? { id: 'screen' } : {}),
  );
  page = window.page;
  // Applies to each wait in the page without a limit of its own, among them those for builds and
  // deploys.
  page.setDefaultTimeout(90_000);
  await page.setViewportSize({ width: 1520, height: 940 });
  await page.getByRole('button', { name: 'deploy', exact: true }).click();
});
afterAll(async () => {
  // The window is still undefined if `beforeAll` failed before opening it.
  await window?.close();
  await box.dispose();
});

/**
 * These are functions because `page` is not set until `beforeAll` has run.
 */
const dock = (zone = 'bottom') => page.locator(`[data-tour-target="${zone}-dock"]`);
const press = (name: string, within = dock()) => within.getByRole('button', { name, exact: true }).click();
/**
 * One text can stand in several places, and `first()` keeps the wait from failing on more than one
 * match.
 */
const shows = (text: string | RegExp, within = dock()) => within.getByText(text).first().waitFor();
const target = () => dock().locator('[data-project-target="app"]');
const application = () => dock().locator('[data-board-application="app"]');
const deploy = () => press('Deploy & Verify (gateway)');

/** Presses a button that hands something over, and reads the file that the agent is told of. */
async function handOver(button: string) {
  // The count is taken before the press, so the new line is the one at this index, and older
  // handoffs are not mistaken for it.
  const before = window.typed().length;
  await press(button);
  await expect.poll(window.typed).toHaveLength(before + 1);
  const line = window.typed()[before] ?? '';
  // The line names the file between backticks, relative to the gateway's folder. Without a match
  // `file` is empty and reading the folder fails the test.
  const [, file = ''] = /`([^`]*debug-context\.json)`/.exec(line) ?? [];
  return { line, record: JSON.parse(readFileSync(join(window.folderOf('gateway'), file), 'utf8')) };
}

test('a press on a button that rests does not choose its target', async () => {
  const file = join(window.folderOf('gateway'), 'ipc-deploy.json');
  const [app] = JSON.parse(readFileSync(file, 'utf8')).targets;
  // A second target is needed because a row that is already chosen could not show whether the
  // press chose it.
  writeFileSync(file, JSON.stringify({ targets: [app, { ...app, id: 'other' }] }));
  const other = dock().locator('[data-project-target="other"]');
  // Changing the button's text makes it rest. The click then goes to whatever lies at that point,
  // as a real pointer's would, and must not fall through to the row. The timeout lets the page
  // react to the change first.
  await other.getByRole('button', { name: 'Build' }).evaluate(async (button) => {
    const { x, y } = button.getBoundingClientRect();
    button.append('ing');
    await new Promise((resolve) => setTimeout(resolve));
    const pressed = document.elementFromPoint(x + 10, y + 10);
    pressed?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  expect(await other.getAttribute('aria-current')).toBe('false');
  // The same row is chosen by a press on its name, so the 'false' above was not due to a row that
  // cannot be chosen.
  await other.getByText('other').click();
  await expect.poll(() => other.getAttribute('aria-current')).toBe('true');
  // Back to one target for the tests that follow.
  writeFileSync(file, JSON.stringify({ targets: [app] }));
  await other.waitFor({ state: 'detached' });
});

test('a service is deployed, a bad version of it is rolled back, and it is stopped', async () => {
  const folder = window.folderOf('gateway');
  writeServiceProject(folder, 1);
  await page.getByRole('button', { name: 'Deploy / Run' }).click();
  await shows(/RUNNING · PID \d+/, target());
  await shows(/RUNNING \(PID/, application());
  await shows("Deploying & running board target 'app'");
  await expect.poll(askService).toContain('v1');
  await press('Deploy Output & Logs');
  await shows('1 app(s) verified');

  writeServiceProject(folder, 2);
  await deploy();
  await shows('Rollback (.prev)', application());

  // A program that ends at once with 3 takes the place of the service. Version 2 was deployed
  // before it, so version 2 is what has to come back.
  compileForBoard('int main(void) { return 3; }', join(folder, 'program'));
  await deploy();
  await shows('Deployment Error:');
  await expect.poll(askService).toContain('v2');
  expect((await handOver('Ask Agent to Fix')).record).toMatchObject({ rolled_back: true });

  await press('Stop', target());
  await shows('STOPPED', target());
  await shows('STOPPED', application());
  // `askService` gives undefined when nothing answers, which shows that the process is gone and
  // not just the label changed.
  expect(await askService()).toBeUndefined();
});

test('of two applications with one name, each row acts on its own program', async () => {
  // Id and file name are equal, so only the directory tells the two apart.
  const paths = ['/root/one/twin', '/root/two/twin'];
  for (const path of paths) box.write(path, '#!/bin/sh\nexec sleep 600\n', 0o755);
  const applications = paths.map((target_bin_path) => ({ id: 'twin', mode: 'service', target_bin_path }));
  box.write('/var/lib/brenvik/registry.json', JSON.stringify({ applications }));
  const [first, second] = paths.map((path) => dock().locator('[data-board-application]', { hasText: path }));
  await press('Start', second);
  await shows('RUNNING', second);
  await shows('STOPPED', first);
  // While the second twin runs, the first must not restart it in its own name. Stopping the second
  // afterwards still works from its own row.
  await press('Restart', first);
  await shows('belongs to a different application');
  await press('Stop', second);
  await shows('STOPPED', second);

  await press('Diagnose', second);
  // The full path is filled in, as the id 'twin' would fit both.
  await expect.poll(() => dock().getByPlaceholder('App ID').inputValue()).toBe(paths[1]);
  await dock().getByRole('tab', { name: 'deploy.apps' }).click();
});

test('the fix button names the file of a failed build, and another project shows nothing of it', async () => {
  const folder = window.folderOf('gateway');
  // The source uses an undeclared name, so the compiler's message holds a word that can be looked
  // for in the alert, in the record and later in the other project.
  writeServiceProject(folder, 1, { build_cmd: 'aarch64-linux-gnu-gcc broken.c' });
  writeFileSync(join(folder, 'broken.c'), 'int main(void) { return no_such_name; }');
  await press('Build', target());
  await shows('no_such_name', dock().getByRole('alert'));
  const { line, record } = await handOver('Ask Agent to Fix');
  expect(line).toContain('Build/deploy for `gateway` failed');
  expect(record).toMatchObject({ source: 'target_build', error: expect.stringContaining('no_such_name') });

  const projects = page.locator('[data-tour-target="project-target-selector"]');
  await projects.selectOption({ index: 1 });
  await shows('Deploy & Verify (panel)');
  expect(await dock().getByRole('tabpanel').textContent()).not.toMatch(/no_such_name|Ask Agent|gateway/);
  expect(await target().count()).toBe(0);
  // Later tests hand over to the gateway again, so it is selected once more.
  await projects.selectOption({ index: 0 });
});

test('an LED is switched with the pointer and with the keyboard', async () => {
  await page.getByRole('button', { name: 'board.io', exact: true }).click();
  const led = dock('right').getByRole('button', { name: 'rgb-green' });
  // The pointer takes the green value from 0 to 255, and the space key below takes it back. The
  // other four must stay as they were.
  await led.click();
  await shows('255', led);
  expect(readLeds(box)).toEqual([0, 255, 0, 255, 255]);
  await led.press('Space');
  await shows('LED rgb-green → OFF (0)', dock('right'));
  expect(readLeds(box)).toEqual([0, 0, 0, 255, 255]);
});

test('a crash is diagnosed, and the agent is led to the file that holds it', async () => {
  // It crashes only when given an argument: `count` is 1 without one and 2 with '--crash-test'. A
  // SIGSEGV therefore proves that the typed argument reached the program.
  const source = 'void fall(void) { *(volatile int *)0 = 1; } int main(int count) { if (count > 1) fall(); }';
  compileForBoard(source, box.path('/root/falls'), { forThisMachine: true, flags: ['-g'] });
  // The arrow key moves to the next tab, and Tab below moves from the id to the arguments, so the
  // keyboard order is tested on the way.
  await dock().getByRole('tab', { name: 'deploy.apps' }).press('ArrowRight');
  await dock().getByPlaceholder('App ID').fill('/root/falls');
  await page.keyboard.press('Tab');
  await page.keyboard.type('--crash-test');
  await press('Run Diagnosis');
  await shows('Signal: SIGSEGV');

  const { line, record } = await handOver('Ask gateway-agent to Fix Crash');
  expect(line).toContain('Diagnosis for `/root/falls` caught signal `SIGSEGV`');
  expect(record.command).toBe('/root/falls --crash-test');
  expect(record.stack_frames[0]).toContain('fall');
  await shows('Sent debug-context.json handoff to gateway-agent');
});

// The last one: its many presses keep the board busy for a while.
test('who goes on pressing Remove does not remove the next program', async () => {
  // Several programs, so that another row can move up under the pointer when one is removed.
  const names = ['left-0', 'left-1', 'left-2', 'left-3', 'left-4', 'left-5', 'left-6'];
  for (const name of names) box.write(`/usr/local/bin/${name}`, '#!/bin/sh\n', 0o755);
  // Collects the ids sent to the server, so a press that hits the wrong row shows up even if its
  // request fails. Repeated requests for one id count once.
  const asked = new Set<string>();
  page.on('request', (request) => {
    if (request.url().endsWith('/apps/control')) asked.add(JSON.parse(request.postData() ?? '').app_id);
  });
  await dock().getByRole('tab', { name: 'deploy.apps' }).click();
  await press('Refresh');
  const rowOf = (name: string) => dock().getByRole('listitem').filter({ hasText: name });
  // The buttons of a new row rest at first.
  await rowOf('left-0').waitFor();
  await rowOf('left-0').locator('[inert]').first().waitFor({ state: 'detached' });
  // Then one rests when it has changed, and the one beside it does not.
  await rowOf('left-0').evaluate(async (row) => {
    // `elementFromPoint` finds only what is inside the viewport, so the row has to be in view
    // before its buttons are measured.
    row.scrollIntoView();
    const buttons = [...row.querySelectorAll('button')];
    buttons[0]?.append('ed');
    await new Promise((resolve) => setTimeout(resolve));
    // Both buttons are pressed at their places. The changed one rests and the press on it finds no
    // button to click, while its neighbour still acts and removes the row.
    for (const button of buttons) {
      const { x, y } = button.getBoundingClientRect();
      document
        .elementFromPoint(x + 10, y + 10)
        ?.closest('button')
        ?.click();
    }
  });
  await rowOf('left-0').waitFor({ state: 'detached' });
  expect([...asked]).toEqual(['left-0']);
  asked.clear();

  await rowOf('left-1').evaluate((row) => row.scrollIntoView());
  const remove = rowOf('left-2').getByRole('button', { name: 'Remove' });
  await remove.evaluate(pressOnAfterItIsGone);
  // Not polled: by now the presses are over, and 'left-3' must not have been asked for. The next
  // line then shows that a deliberate press on it does work.
  expect([...asked]).toEqual(['left-2']);
  await rowOf('left-3').getByRole('button', { name: 'Remove' }).click();
  await expect.poll(() => [...asked]).toEqual(['left-2', 'left-3']);
});
