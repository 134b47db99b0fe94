/*
 * Types into terminals as a user would and reads back what their rows show, to check size, focus,
 * keys, mouse, clipboard, search and survival. Before the launch a stored workspace with three
 * bash sessions is written, and all tests share that application and page. Most go through run,
 * which clears a terminal, runs a command and waits for a numbered end mark with a prompt behind
 * it; a terminal that a test left inside a program would therefore block the next one. Files in
 * the project folder serve as signals between the tests and programs in the background.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { Application } from '../shell/application';

// Three real shells in the real application. Each test leaves them at their prompt.

const NAMES = ['one', 'two', 'three'];

let application: Application;
let page: Page;

beforeAll(async () => {
  application = new Application();
  const path = join(application.home, 'project');
  // The workspace and the projects have to lie on the disk before the launch, so that the
  // application starts with them.
  for (const folder of [path, join(application.userData, 'backend')]) mkdirSync(folder, { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(application.userData, file), JSON.stringify(content));
  const project = { id: 'project', name: 'project', path, project_type: 'arm-embedded-app' };
  // The second project has the same folder but no session, which gives the tests a place without a
  // terminal.
  write('backend/studio-state.json', { projects: [project, { ...project, id: 'empty', name: 'empty' }] });
  const sessions = NAMES.map((id) => ({
    id,
    title: id,
    agentType: 'shell',
    cwd: path,
    projectId: 'project',
  }));
  const workspace = {
    version: 1,
    layoutMode: 'split-3',
    activeSessionId: 'one',
    visiblePaneIds: NAMES,
    sessions,
  };
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: { 'kest-arm': workspace },
  });
  // A short, fixed prompt, which run and many of the patterns below rely on.
  writeFileSync(join(application.home, '.bashrc'), "PS1='> '\n");
  await application.launch();
  page = await application.page('kest-arm');
});
afterAll(() => application?.dispose());

// Tests change the window size and the layout, so both are set anew each time.
beforeEach(async () => {
  await page.setViewportSize({ width: 1520, height: 940 });
  await layout('3-Pane');
});

/**
 * Found by the session id, which stays the same when a test renames the terminal.
 */
const pane = (name: string) => page.locator(`.terminal-pane[data-session-id="${name}"]`);
const screen = (name: string) => pane(name).locator('.xterm-rows');
const layout = (name: string) => page.getByRole('button', { name }).click();
/**
 * Removes the empty rows below the text and also the space behind the prompt, so a waiting shell
 * ends in > here.
 */
const text = async (rows: Locator) => (await rows.innerText()).trimEnd();

/**
 * Gives undefined when the focus is outside the terminals.
 */
const typesInto = () =>
  page.evaluate(() => document.activeElement?.closest<HTMLElement>('[data-session-id]')?.dataset.sessionId);

const CURSOR = 'rgb(31, 127, 196)';
const groundOf = (element: Element) => getComputedStyle(element).backgroundColor;

/** Programs in the terminals wait for such a file, or say with one how far they are. */
const sign = (name: string) => join(application.home, 'project', name);
/**
 * The name is relative and works because the shells start in the project folder, where sign puts
 * its files too.
 */
const after = (name: string) => `until [ -e ${name} ]; do sleep 0.1; done`;

let runs = 0;

/** Runs a command in a terminal on an empty screen; answers what it printed. */
async function run(name: string, command: string): Promise<string> {
  // A busy window may still show the end of an earlier command.
  const end = `<end ${++runs}>`;
  // The click gives this terminal the keyboard.
  await pane(name).locator('.pane-viewport').click();
  // The typed line is wiped by its own clear, so the mark can be seen once it is printed. The
  // output before it has to end with a line break, since the mark must begin a line.
  await page.keyboard.type(`clear; ${command}; echo "${end}"`);
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen(name))).toMatch(new RegExp(`^${end}\\n> ?$`, 'm'));
  // From a screen with here, <end 3> and > on three lines this leaves here. A command that prints
  // nothing gives an empty string, and of long output just the rows in view come back.
  return (await text(screen(name))).replace(new RegExp(`\\n?${end}\\n> ?$`), '');
}

test.each([
  ['three beside each other', 1520, 940, '3-Pane', NAMES],
  ['three in the smallest window', 1024, 640, '3-Pane', NAMES],
  ['in two rows', 1024, 640, '4-Agent', NAMES],
  ['one alone', 1024, 640, 'Single', ['two']],
])('the program knows the size that is shown: %s', async (_case, width, height, layoutName, names) => {
  await page.setViewportSize({ width, height });
  // Makes this terminal the active one, the one that the Single layout then shows.
  await pane(names[0] as string)
    .locator('.pane-name')
    .click();
  await layout(layoutName);
  for (const name of names) {
    // The first line is what the terminal tells its programs, such as 40 80. For the second,
    // printf pads an empty string to the 80 columns of tput and tr turns the spaces into x, which
    // makes a line that should fill the row exactly.
    const size = await run(name, 'stty size; printf "%$(tput cols)s" | tr " " x; echo');
    const [rows, cols] = (size.split('\n')[0] ?? '').split(' ').map(Number);
    expect(size.split('\n')[1]).toHaveLength(cols ?? 0);
    // Measures the line of x in the second row against the right edge of the pane, and the last
    // row against the bottom. If a part is missing the result is undefined and the comparison of
    // rows fails.
    const shown = await screen(name).evaluate((element) => {
      const line = element.children[1]?.firstElementChild?.getBoundingClientRect();
      const last = element.lastElementChild?.getBoundingClientRect();
      const room = element.closest('.pane-viewport')?.getBoundingClientRect();
      return line && last && room
        ? { rows: element.children.length, right: room.right - line.right, bottom: room.bottom - last.bottom }
        : undefined;
    });
    expect(shown?.rows).toBe(rows);
    // Less than one more column and row would fit; the scroll bar has 8 pixels.
    expect(shown?.right).toBeGreaterThan(0);
    // A gap of 12 would be the scroll bar and 4 pixels to spare. From 17 on, another column of 9
    // pixels would have had room.
    expect(shown?.right).toBeLessThan(8 + 9);
    expect(shown?.bottom).toBeGreaterThanOrEqual(0);
    expect(shown?.bottom).toBeLessThan(18);
  }
});

test('panes have the same width after one of them went', async () => {
  await layout('2-Pane');
  const widths = () =>
    page.locator('.terminal-sheet').evaluateAll((sheets) => sheets.map((sheet) => sheet.clientWidth));
  // A set keeps equal widths once, so 500 and 500 give size 1, while 500 and 499 give 2.
  await expect.poll(async () => new Set(await widths()).size).toBe(1);
});

test('after a choice of project with the pointer the keys go to a terminal that shows, or nowhere', async () => {
  const choose = async (name: string) => {
    await page.getByLabel('Active project and target').click();
    await page.getByRole('option', { name }).click();
  };
  await pane('two').locator('.pane-viewport').click();
  await choose('empty');
  await page.getByText('Start a terminal for').waitFor();
  // With no terminal in this project, the keyboard must not stay with the hidden one.
  await expect.poll(typesInto).toBe(undefined);
  await choose('project');
  await expect.poll(typesInto).toBe('one');
});

test('a terminal that a dock covers takes no key; once it shows it has the keyboard, and commands', async () => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  expect(await run('two', 'echo here')).toBe('here');
  await page.keyboard.press('Control+j');
  await press('Maximize Bottom Dock');
  // The dock now covers the terminal, which must not receive this word although it had the
  // keyboard before.
  await page.keyboard.type('unseen');
  await press('Restore Split Size');
  await expect.poll(typesInto).toBe('two');
  await press('terminals');
  await page.keyboard.type('unseen');
  await page.keyboard.press('Control+j');
  await expect.poll(typesInto).toBe('two');
  // Nothing stands behind the last prompt, so neither of the two words has arrived.
  expect(await text(screen('two'))).toMatch(/here\n<end \d+>\n>$/);
  // This chord clears the terminal and has to work as soon as the keyboard is back.
  for (const key of ['Control+k', 'Control+l']) await page.keyboard.press(key);
  await expect.poll(() => text(screen('two'))).toBe('>');
});

test('the Enter that ends a new name is not typed into the terminal', async () => {
  await run('one', 'true');
  await page.keyboard.press('F2');
  await page.keyboard.type('one');
  await page.keyboard.press('Enter');
  await page.keyboard.type('typed');
  await expect.poll(() => text(screen('one'))).toMatch(/typed$/);
  // The word stands on the first prompt after the mark. Had the Enter come through, an empty
  // prompt would lie between them.
  expect(await text(screen('one'))).toMatch(/^<end \d+>\n> typed$/m);
  // Empties the line without running it.
  await page.keyboard.press('Control+u');
});

test('a name that a double press opened keeps the keyboard, however late the terminal would take it', async () => {
  const name = page.locator('.session-card[data-session-id="two"] .session-card-name');
  // The second round gives the terminal its old name back.
  for (const typed of ['second', 'two']) {
    await pane('one').locator('.pane-viewport').click();
    // Click and double click follow each other in one task. Whatever the click has put off, such
    // as passing the keyboard to the terminal, then comes after the name field has opened and must
    // not take the focus from it.
    await name.evaluate((button: HTMLElement) => {
      button.click();
      button.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
    });
    await page.keyboard.type(typed);
    await page.keyboard.press('Enter');
    await expect.poll(() => name.innerText()).toBe(typed);
  }
});

test('the cursor blinks where the keyboard is, and nothing else moves in a quiet window', async () => {
  await pane('one').locator('.pane-viewport').click();
  const ground = () => pane('one').locator('.xterm-cursor').evaluate(groundOf);
  // Colour, transparent and colour again make one full blink.
  for (const colour of [CURSOR, 'rgba(0, 0, 0, 0)', CURSOR]) await expect.poll(ground).toBe(colour);
  // Running CSS animations and transitions would be counted here, so the blinking must get by
  // without one.
  await expect.poll(() => page.evaluate(() => document.getAnimations().length)).toBe(0);

  // Also on a cell that has a ground of its own.
  await page.keyboard.type(String.raw`printf '\e[48;2;9;9;9mgrey\b\e[m'; read`);
  await page.keyboard.press('Enter');
  await pane('one').locator('.xterm-cursor', { hasText: 'y' }).waitFor();
  await expect.poll(ground).toBe(CURSOR);
  await page.keyboard.press('Enter');
});

test("in the system's own colours the cursor and what is marked are seen", async () => {
  // \e[2 q asks for a block that does not blink, so that its colour can be measured at any moment;
  // \e[7m prints inverse text.
  await run('one', String.raw`printf '\e[2 q\e[7minverse\e[m\n'; echo chosen`);
  const line = await screen('one').getByText('chosen', { exact: true }).boundingBox();
  // The double click selects the word, so that there is a selection to measure.
  if (line) await page.mouse.dblclick(line.x + 20, line.y + 5);
  await page.emulateMedia({ forcedColors: 'active' });
  const ground = (part: string) => pane('one').locator(part).first().evaluate(groundOf);
  const plain = await ground('.pane-viewport');
  // In forced colours a ground set by the page can be replaced by that of the system. The cursor,
  // the inverse text and the selection still have to differ from the plain pane.
  for (const mark of ['.xterm-cursor', '.xterm-bg-257', '.xterm-selection div'])
    expect(await ground(mark), mark).not.toBe(plain);

  // A cursor that is only a line lets its letter be read.
  await page.keyboard.type(String.raw`printf '\e[6 q\e[47mgrey\b\e[m'; read`);
  await page.keyboard.press('Enter');
  await pane('one').locator('.xterm-cursor-bar', { hasText: 'y' }).waitFor();
  expect(await ground('.xterm-cursor')).toBe(plain);
  await page.keyboard.press('Enter');
  // Colours and cursor shape would otherwise stay changed for the tests that follow.
  await page.emulateMedia({ forcedColors: null });
  await run('one', String.raw`printf '\e[0 q'`);
});

test('a terminal out of sight keeps its program and the place that was read', async () => {
  // The job in the background waits for the file unseen, prints 101 more lines and reports with
  // printed. Both files are removed first, or an old one would set it off at once. The true is
  // needed because run adds a semicolon, and bash takes no semicolon right after &.
  await run(
    'one',
    `seq 300; rm -f unseen printed; (${after('unseen')}; seq 1000 1100; touch printed) & true`,
  );
  await pane('one').locator('.pane-viewport').hover();
  for (let turn = 0; turn < 8; turn += 1) await page.mouse.wheel(0, -200);
  // The first row falls below 250 once the view has moved up from the end of the 300 lines.
  await expect.poll(async () => Number((await text(screen('one'))).split('\n')[0])).toBeLessThan(250);
  const read = await text(screen('one'));
  // Makes two the active terminal, so that Single hides one. The page of projects then takes the
  // whole workspace out of sight.
  await pane('two').locator('.pane-name').click();
  await layout('Single');
  await page.getByTestId('topbar-projects-hub-btn').click();
  writeFileSync(sign('unseen'), '');
  // Waits until the hidden program has finished its output, which shows that it went on running.
  await expect.poll(() => existsSync(sign('printed'))).toBe(true);
  await page.getByTestId('topbar-workspace-btn').click();
  await layout('3-Pane');
  // The 101 new lines must not have moved the rows that were being read.
  await expect.poll(() => text(screen('one'))).toBe(read);
  // The shell reports the end of its job, so it is still the one that started it.
  expect(await run('one', 'wait')).toContain('Done');
});

test('text that was drawn out of sight stands right as soon as it shows', async () => {
  await run('one', 'echo 0123456789');
  const width = () =>
    screen('one')
      .getByText('0123456789', { exact: true })
      .evaluate((line) => line.getBoundingClientRect().width);
  const before = await width();
  await pane('one')
    .locator('.pane-viewport')
    .evaluate(async (room: HTMLElement) => {
      // Three frames give the terminal time to draw, first while it is hidden and then while it
      // shows.
      const frame = () => new Promise(requestAnimationFrame);
      room.style.display = 'none';
      // Reports loaded fonts while the room has no size. Letters measured at that moment would
      // have no width, and a spacing worked out from it would stay wrong afterwards.
      document.fonts.dispatchEvent(new Event('loadingdone'));
      for (let frames = 0; frames < 3; frames += 1) await frame();
      room.style.display = '';
      for (let frames = 0; frames < 3; frames += 1) await frame();
    });
  expect(await width()).toBe(before);
});

test('signs that Claude Code 2.1.358 shows are there on a computer without a font for symbols', async () => {
  await run('one', "echo '⎿⏵⏸'");
  // A browser loads a declared font when text on the page needs it, so loaded means that these
  // characters are drawn with it.
  const signs = () =>
    page.evaluate(() => [...document.fonts].find(({ family }) => family.includes('Signs'))?.status);
  await expect.poll(signs).toBe('loaded');
});

test('a notch of the wheel is three lines for a program that fills the screen, also when several come at once', async () => {
  await run('one', 'true');
  // Mode 1049 switches to the alternate screen, where the wheel is passed on as arrow keys. cat -v
  // makes them readable: ^[[A is up and ^[[B is down.
  await page.keyboard.type("printf '\\e[?1049hready\\n'; cat -v; printf '\\e[?1049l'");
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toMatch(/^ready$/m);
  await pane('one').locator('.pane-viewport').hover();
  // The turns come to one notch down, two up and one down. The last counts as a whole notch
  // although it is 100 and not 120.
  for (const turn of [120, -240, 100]) await page.mouse.wheel(0, turn);
  const keys = '^[[B'.repeat(3) + '^[[A'.repeat(6) + '^[[B'.repeat(3);
  await expect.poll(async () => (await text(screen('one'))).split('\n')[1]).toBe(keys);
  // Control+d ends cat only at the beginning of a line, hence the Enter before it. The printf that
  // follows leaves the alternate screen.
  for (const key of ['Enter', 'Control+d']) await page.keyboard.press(key);
});

test('copying, pasting and interrupting share their keys', async () => {
  await run('one', 'echo copied-text');
  await screen('one').getByText('copied-text', { exact: true }).dblclick({ force: true });
  // With text selected the key copies. In the loop below nothing is selected, and the same key
  // interrupts.
  await page.keyboard.press('Control+c');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('copied-text');

  // Holds the sequence that ends a bracketed paste, then a carriage return and a Control+C. If the
  // escape character came through, the shell would take the rest as typed and run it.
  const dangerous = 'safe\x1b[201~; echo run\r\x03';
  await page.evaluate((content) => navigator.clipboard.writeText(content), dangerous);
  const ways = [
    () => page.keyboard.press('Control+v'),
    () => page.keyboard.press('Control+Shift+V'),
    () => pane('one').locator('.pane-viewport').click({ button: 'right' }),
  ];
  for (const paste of ways) {
    await run('one', 'true');
    await paste();
    await page.keyboard.type(' later');
    // The escape and the Control+C are gone, while the carriage return is a mere line break within
    // the text. What is typed afterwards joins the same unfinished command.
    await expect.poll(() => text(screen('one'))).toMatch(/safe\[201~; echo run\n *later/);
    await page.keyboard.press('Control+c');
    await expect.poll(() => text(screen('one'))).toMatch(/\^C\n> ?$/);
    // A line that begins with run would be output of the pasted echo.
    expect(await text(screen('one'))).not.toMatch(/^run/m);
  }
});

test('a program that follows the mouse gets the right click, and with Shift the text', async () => {
  await page.evaluate(() => navigator.clipboard.writeText('pasted'));
  await pane('one').locator('.pane-viewport').click();
  // Mode 1000 reports mouse buttons and 1006 chooses the form ^[[<button;column;row, in which the
  // right button is 2.
  await page.keyboard.type("clear; printf '\\e[?1000;1006hready\\n'; cat -v; printf '\\e[?1000;1006l'");
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toMatch(/^ready$/m);
  const click = (modifiers: 'Shift'[]) =>
    pane('one').locator('.pane-viewport').click({ button: 'right', modifiers });
  await click([]);
  await expect.poll(() => text(screen('one'))).toContain('^[[<2;');
  await click(['Shift']);
  await expect.poll(() => text(screen('one'))).toContain('pasted');
  // Exactly one: the click without Shift went to the program and pasted nothing.
  expect((await text(screen('one'))).match(/pasted/g)).toHaveLength(1);
  for (const key of ['Enter', 'Control+d']) await page.keyboard.press(key);
});

test.each([
  ['begins a new line in an agent', '1049', '^['],
  ['does so in a shell that has changed the cursor keys', '1', '^['],
  ['does so in Claude Code within tmux', '1049;1;1003', '^['],
  ['is Enter in an editor', '1049;1;1002', ''],
])('Shift+Enter %s', async (_case, modes, received) => {
  await run('one', 'true');
  // No line break follows ready, so the echo of the keys stands behind it. A line that begins with
  // < is thus printed by cat and shows what the program received.
  await page.keyboard.type(`printf '\\e[?${modes}hready'; cat -v; printf '\\e[?${modes}l'`);
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toMatch(/ready$/);
  await page.keyboard.type('<');
  await page.keyboard.press('Shift+Enter');
  // In the first three cases an escape comes before the Enter, shown as ^[, and in the editor
  // nothing does. The last two cases differ just in the mouse mode, 1003 against 1002.
  await expect.poll(() => text(screen('one'))).toContain(`\n<${received}`);
  await page.keyboard.type('>');
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toContain(`\n<${received}\n>`);
  await page.keyboard.press('Control+d');
});

test('programs may fill the clipboard, never read it, and learn the colours', async () => {
  // This sequence carries the text for the clipboard in base64.
  await run('one', `printf '\\e]52;c;%s\\a' $(printf 'from a program' | base64)`);
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('from a program');
  // Reads up to a backslash, the last character of the sequence that closes an answer, or gives up
  // after the time set.
  const read = (name: string, seconds: number) => `read -r -t ${seconds} -d '\\' ${name}`;
  const ask = (query: string, seconds: number) =>
    `stty -echo; printf '${query}'; ${read('answer', seconds)}; ${read('second', 1)}; stty echo; echo "\${answer@Q}\${second:-, once}"`;
  // An empty answer after one second: the question about the clipboard is met with silence.
  expect(await run('one', ask('\\e]52;c;?\\a', 1))).toBe("'', once");
  expect(await run('one', ask('\\e]11;?\\a', 60))).toMatch(/]11;rgb:fbfb\/fbfb\/fbfb.*, once$/);
});

test('a composed word arrives once, when it is done, also after a selection with the mouse', async () => {
  await run('one', 'echo selected');
  await page.keyboard.type('echo ');
  // The selection is made while a command is half typed; the composition has to work in spite of
  // it.
  await screen('one').getByText('selected', { exact: true }).dblclick({ force: true });
  const input = await page.context().newCDPSession(page);
  for (const part of ['ㄘ', 'ㄘㄜ', '測']) {
    await input.send('Input.imeSetComposition', { text: part, selectionStart: 1, selectionEnd: 1 });
  }
  // A key in the midst of the composition must not send the unfinished word, so neither of its
  // characters may show yet.
  await page.keyboard.press('AltGraph');
  expect(await text(screen('one'))).not.toMatch(/ㄘ|測/);
  await input.send('Input.insertText', { text: '測試' });
  await expect.poll(() => text(screen('one'))).toContain('測試');
  await page.keyboard.press('Enter');
  // The word is there once in the command and once in the output. Typed twice, it would fit
  // neither line.
  await expect.poll(() => text(screen('one'))).toMatch(/> echo 測試\n測試\n/);
});

test.each([
  ['the browser', 'ü'],
  ['an input method', 'ü'],
  ['nobody, so that both come', '´x'],
])('a dead key and the next are made a letter by %s, and the Enter behind it arrives', async (who, made) => {
  await run('one', 'true');
  await page.keyboard.type('echo ');
  const input = await page.context().newCDPSession(page);
  // The dead key alone types nothing. The three branches differ in who supplies the text after it.
  await input.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Dead', windowsVirtualKeyCode: 222 });
  await input.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Dead', windowsVirtualKeyCode: 222 });
  if (who === 'the browser') {
    const key = { key: 'u', text: made, windowsVirtualKeyCode: 85 };
    await input.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  } else if (who === 'an input method') {
    await input.send('Input.imeSetComposition', { text: '¨', selectionStart: 1, selectionEnd: 1 });
    await input.send('Input.insertText', { text: made });
  } else {
    // 229 is the code that browsers give to a key that an input method has taken; the text then
    // comes separately, accent and letter together.
    const taken = { key: 'Process', windowsVirtualKeyCode: 229 };
    await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...taken });
    await input.send('Input.insertText', { text: made });
  }
  await page.keyboard.press('Enter');
  // The line of output proves that the Enter arrived, and its content that nothing was lost or
  // doubled.
  await expect.poll(() => text(screen('one'))).toMatch(new RegExp(`> echo ${made}\\n${made}\\n`));
});

test('a compose key makes a letter, an emoji is no Escape, and Enter right after a dead key types the accent and submits', async () => {
  await run('one', 'true');
  await page.keyboard.type('echo ');
  const input = await page.context().newCDPSession(page);
  // Key and code disagree on purpose. The emoji sits on the code of Escape and has to count as a
  // character; the last event carries the accent as its text and Enter as its code, and must do
  // the work of both.
  for (const key of [
    { key: 'e', code: 'KeyE', text: 'é', windowsVirtualKeyCode: 69 },
    { key: '👍', code: 'Escape', windowsVirtualKeyCode: 27 },
    { key: 'Process', code: 'Enter', text: '´', windowsVirtualKeyCode: 229 },
  ]) {
    await input.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
  }
  // No Enter is pressed separately, so the output can come only from that last event.
  await expect.poll(() => text(screen('one'))).toMatch(/> echo é👍´\né👍´\n/);
});

const search = async (query: string) => {
  await pane('one').getByRole('button', { name: 'Search in terminal' }).click();
  // The text of the last search is still there.
  await page.keyboard.press('Control+a');
  await page.keyboard.type(query);
};

test('search goes from match to match and gives the keyboard back', async () => {
  await run('one', 'seq 500');
  await search('123');
  await expect.poll(() => text(screen('one'))).toMatch(/^123$/m);
  await page.keyboard.press('Escape');
  expect(await run('one', 'echo back')).toBe('back');
});

test('what was found can be copied after the search, also when the program draws itself anew', async () => {
  // Each change of size triggers WINCH and draws everything anew, with the size before the word.
  // The quotes within nee''dle keep the typed command itself from being a match. The loop sleeps
  // briefly because bash runs a trap between two commands.
  const draw = `draw() { clear; seq $LINES; echo $(stty size) nee''dle; }; trap draw WINCH; draw`;
  await pane('one').locator('.pane-viewport').click();
  await page.keyboard.type(`(${draw}; while :; do sleep 0.1; done)`);
  await page.keyboard.press('Enter');
  const lastLine = async () => (await text(screen('one'))).split('\n').at(-1);
  await expect.poll(lastLine).toMatch(/needle$/);
  const whole = await lastLine();
  await search('needle');
  // The search bar takes room from the terminal, so the program has drawn a new size in its last
  // line.
  await expect.poll(lastLine).not.toBe(whole);
  const selection = pane('one').locator('.xterm-selection div');
  // Presses Enter until a match is selected, as a drawing in progress may have wiped the first
  // one.
  await expect.poll(() => page.keyboard.press('Enter').then(() => selection.count())).toBeGreaterThan(0);
  await page.keyboard.press('Escape');
  // With the bar closed the old size is back, which means one more drawing, and the selection has
  // to outlast it.
  await expect.poll(lastLine).toBe(whole);
  await expect.poll(() => selection.count()).toBeGreaterThan(0);
  // What the program has drawn anew is selected again a moment later, before anybody could press a key.
  await page.waitForTimeout(200);
  await page.keyboard.press('Control+c');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('needle');
  // The program still runs, so Control+C has copied and not interrupted.
  expect(await text(screen('one'))).toMatch(/needle$/);
  // A search without a match has to leave nothing selected, so that Control+C interrupts again
  // below.
  await search('nothing');
  await page.keyboard.press('Escape');
  // An interrupt that comes while it draws ends only the drawing.
  await expect
    .poll(() => page.keyboard.press('Control+c').then(() => text(screen('one'))))
    .toMatch(/\^C\n> ?$/);
});

test('after a new name the keys go to the terminal again', async () => {
  await run('one', 'true');
  await pane('one').locator('.pane-name').dblclick();
  await page.keyboard.type('first');
  await page.keyboard.press('Enter');
  await page.keyboard.type('still here');
  expect(await pane('one').locator('.pane-name').innerText()).toBe('first');
  await expect.poll(() => text(screen('one'))).toContain('> still here');
  await page.keyboard.press('Control+c');
});

test('a restarted shell begins afresh at the size of its pane', async () => {
  await page.setViewportSize({ width: 1024, height: 640 });
  // $$ is the process number of the shell, by which a new shell is told from the old one.
  const shell = await run('one', 'echo $$');
  const size = await run('one', 'stty size');
  // Leaves the alternate screen and the mouse reports switched on, which the new shell must not
  // inherit.
  await page.keyboard.type("printf '\\e[?1049h\\e[?1000h'; cat");
  await page.keyboard.press('Enter');
  await pane('one').getByRole('button', { name: 'Restart terminal & agent' }).click();
  await expect.poll(() => text(screen('one'))).toMatch(/> ?$/);
  expect(await run('one', 'echo $$')).not.toBe(shell);
  // The new shell must know the size of the pane from the beginning, and not start with some
  // default.
  expect(await run('one', 'stty size')).toBe(size);
});

test('a key closes no terminal that a dialog covers, and settings that a key has opened have the keyboard', async () => {
  await pane('two').locator('.pane-viewport').click();
  await page.getByRole('button', { name: 'Application menu' }).click();
  await page.getByRole('menuitem', { name: 'About Me' }).click();
  await page.getByRole('dialog').waitFor();
  // Would close the terminal if it got through the dialog. The click on two below finds its pane
  // only if it is still there.
  await page.keyboard.press('Control+Shift+W');
  await page.keyboard.press('Escape');
  await pane('two').locator('.pane-viewport').click();

  await page.keyboard.press('Control+,');
  await page.locator('.settings:focus-within').waitFor();
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.closest('.settings') !== null)).toBe(true);
  await page.keyboard.press('Escape');
  expect(await run('two', 'echo here')).toBe('here');
});

test('closing a busy terminal leaves the others their output', async () => {
  await pane('three').locator('.pane-viewport').click();
  // An endless stream of output keeps this terminal busy while it is closed.
  await page.keyboard.type('yes');
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('three'))).toMatch(/^y$/m);
  await run('two', `rm -f closed; (${after('closed')}; echo later) & true`);
  // From here on there is no terminal three, so tests added below must do without it.
  await pane('three').getByRole('button', { name: 'Close terminal session' }).click();
  expect(await run('one', 'echo here')).toBe('here');
  writeFileSync(sign('closed'), '');
  // The job in two was started before the closing and prints after it, so its output still finds
  // the way to the page.
  await expect.poll(() => text(screen('two'))).toContain('later');
});

test('shells outlive a browser that fails, also in the middle of their output', async () => {
  await pane('one').locator('.pane-viewport').click();
  // The variable kept lives in the memory of this shell alone. Seeing 42 after the failure proves
  // that the process is the same.
  await page.keyboard.type(
    'rm -f enough; clear; kept=42; until [ -e enough ]; do seq 100000; done; echo "<$kept>"',
  );
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toMatch(/^\d+$/m);
  await application.killBrowser();
  // The old page died with the browser. The helpers read this variable at each call and so find
  // the new one.
  page = await application.page('kest-arm');
  await expect.poll(() => text(screen('one'))).toMatch(/^\d+$/m);
  writeFileSync(sign('enough'), '');
  await expect.poll(() => text(screen('one'))).toContain('<42>');
  expect(await run('one', 'echo "$kept again"')).toBe('42 again');
});

test('on a Mac, Option types what a keyboard has behind it, moves by words, and selects beside a program', async () => {
  const browser = await page.context().newCDPSession(page);
  // Takes effect for the page with the reload, as code that looks at the platform while it starts
  // has to see a Mac.
  await browser.send('Emulation.setUserAgentOverride', { userAgent: 'Macintosh', platform: 'MacIntel' });
  await page.reload();
  await run('one', 'true');
  // The menu that it shows is in nobody's way.
  await page.keyboard.press('Alt');
  await page.locator('html > [popover]').waitFor();
  await page.keyboard.type('echo one two');
  // Moves the cursor in front of two, where the @ is then inserted.
  await page.keyboard.press('Alt+ArrowLeft');
  // In this protocol, modifiers 1 means Alt, which is Option on a Mac.
  const behindL = { key: '@', code: 'KeyL', windowsVirtualKeyCode: 76, modifiers: 1 };
  await browser.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '@', ...behindL });
  await browser.send('Input.dispatchKeyEvent', { type: 'keyUp', ...behindL });
  const dead = { key: 'Dead', code: 'KeyU', windowsVirtualKeyCode: 229, modifiers: 1 };
  await browser.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...dead });
  await page.keyboard.press('Enter');
  await expect.poll(() => text(screen('one'))).toMatch(/^one @TWO$/m);

  // The program now follows the mouse, so a plain drag would be reported to it. With Option held
  // the drag has to select.
  await run('one', "printf '\\e[?1002;1006h'; echo followed");
  const word = await screen('one').getByText('followed', { exact: true }).boundingBox();
  const { x = 0, y = 0 } = word ?? {};
  await page.keyboard.down('Alt');
  await page.mouse.move(x + 2, y + 5);
  await page.mouse.down();
  await page.mouse.move(x + 50, y + 5, { steps: 3 });
  await page.mouse.up();
  await page.keyboard.up('Alt');
  await expect.poll(() => pane('one').locator('.xterm-selection div').count()).toBeGreaterThan(0);
  // The prompt is still empty; mouse reports sent to the shell would have left characters there.
  expect(await text(screen('one'))).toMatch(/> ?$/);
  await browser.detach();
});
