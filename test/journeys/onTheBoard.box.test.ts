import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { BoardBox } from '../board/box/boardBox.mjs';
import { askService } from '../board/box/sampleProject.mjs';
import { lendSample, readLeds, setLeds, workbenchRoot } from '../board/workbenchRoot';
import { Application } from '../shell/application';
import { installAgentTools } from '../standins/agentTools';
import { Person } from './person';

// A service for the board: it is deployed, breaks, and is mended with the agent's help.

const SERVER = `#include <netinet/in.h>
#include <stdio.h>
#include <unistd.h>
int main(void) {
  struct sockaddr_in address = { AF_INET, htons(8771) };
  int server = socket(AF_INET, SOCK_STREAM, 0);
  setsockopt(server, SOL_SOCKET, SO_REUSEADDR, &(int){ 1 }, sizeof(int));
  if (bind(server, (struct sockaddr *)&address, sizeof address) || listen(server, 8)) return 1;
  for (;;) {
    char request[1024];
    int client = accept(server, 0, 0);
    read(client, request, sizeof request);
    dprintf(client, "HTTP/1.0 200 OK\\r\\n\\r\\n21 degrees");
    close(client);
  }
}`;

/** Asked for a channel, it reads one that is not there. */
const SENSOR = `#include <stdio.h>
static int read_channel(const int *channel) { return *channel; }
int main(int count, char **words) {
  int first = 21;
  printf("%d degrees\\n", read_channel(count > 1 ? 0 : &first));
}`;

const target = (id: string, compiler: string, more: object) => ({
  id,
  lang: 'c',
  build_cmd: `mkdir -p target && ${compiler} ${id}.c -o target/${id}`,
  host_artifact: `target/${id}`,
  ...more,
});
const TARGETS = [
  target('server', 'aarch64-linux-gnu-gcc -static', {
    mode: 'service',
    health_check: { type: 'http', url: 'http://127.0.0.1:8771/' },
  }),
  // In the box, the debugger can only look into a program for this machine.
  target('sensor', 'cc -g', { mode: 'oneshot' }),
];

/** Whatever the compilers are given, they build a program for the board. */
const compile = (output: string) => `echo 'int main;' | aarch64-linux-gnu-gcc -static -x c - -o "${output}"`;
const TOOLCHAINS = {
  rustup: 'echo aarch64-unknown-linux-musl',
  // Not every Rust brings its linker along.
  'rust-lld': 'exit',
  go: `[ "$1" = version ] && { echo go version go1.22; exit; }\n${compile('$4')}`,
  zig: `[ "$1" = version ] && { echo 0.13.0; exit; }\n${compile('$8')}`,
};

test('on the board', async () => {
  const box = await BoardBox.start({ oneLogin: true });
  setLeds(box, 0, 0, 0, 255, 255);
  const { root, ...environment } = workbenchRoot(TOOLCHAINS);
  const takeSampleBack = lendSample(root);
  const application = new Application(environment);
  onTestFinished(async () => {
    await application.dispose();
    await box.dispose();
    takeSampleBack();
  });
  installAgentTools(join(application.home, '.local/bin'));
  const folder = join(application.home, 'gateway');
  mkdirSync(folder);
  writeFileSync(join(folder, 'server.c'), SERVER);
  writeFileSync(join(folder, 'sensor.c'), SENSOR);
  writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets: TARGETS }));

  // The board is found, and the project that Grace has comes into the hub.
  await application.launch();
  const grace = new Person(await application.page('kest-arm'));
  await grace.see('ONLINE');
  // A slow start leaves the hub closed.
  await grace.press('Project Hub');
  await grace.press('Import Existing Project', grace.hub);
  await grace.write('Existing Project Directory Path', '~/gateway', grace.hub);
  await grace.press('Scan', grace.hub);
  await grace.see('Safe to Import', grace.hub);
  await grace.press('Import and Add Pelm Harness', grace.hub);
  await grace.see('Start a terminal for gateway.');

  // The Hardware Doctor passes.
  await grace.press('Hardware Doctor');
  await grace.press('Run Full 3-Step Setup', grace.hub);
  await grace.see('All 3 setup steps passed.', grace.hub);
  await grace.press('Switch to Coding Workspace', grace.hub);

  // An agent comes into the project, and the service is deployed from the dock.
  await grace.press('New Terminal', grace.page.getByRole('main'));
  await grace.page.getByRole('dialog').getByText('Claude Code', { exact: true }).click();
  await grace.press('Create Agent Console');
  await grace.press('Deploy / Run');
  const server = grace.page.locator('[data-project-target="server"]');
  await grace.see('RUNNING', server);
  expect(await askService()).toBe('21 degrees');

  // An LED is switched on.
  await grace.press('board.io');
  await grace.press('rgb-green');
  await grace.see('LED rgb-green → ON');
  expect(readLeds(box)).toEqual([0, 255, 0, 255, 255]);
  await grace.press('board.io');

  // The agent writes a bad version, which is rolled back.
  await grace.terminal('#1').locator('.pane-viewport').click();
  await grace.page.keyboard.type('write server.c int main(void) { return 3; }\n');
  await grace.see('Answer to write server.c');
  await grace.press('Deploy & Verify');
  await grace.see('auto-rolled back');
  await grace.see('RUNNING', server);
  expect(await askService()).toBe('21 degrees');

  // A crash is diagnosed and goes to the agent, which finds it in the file that it is told of.
  const sensor = grace.page.locator('[data-project-target="sensor"]');
  await grace.press('Deploy', sensor);
  await grace.see('EXITED (0)', sensor);
  await grace.press('Diagnose', sensor);
  await grace.see('Exited / Running Cleanly');
  await grace.write('CLI args', '7');
  await grace.press('Run Diagnosis');
  await grace.see('Signal: SIGSEGV');
  await grace.press('Ask #1 to Fix Crash');
  await grace.see('in read_channel (channel=0x0) at sensor.c:2', grace.terminal('#1'));
});
