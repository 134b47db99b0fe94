import { copyFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compileForBoard } from './boardBox.mjs';

/** Answers "<version> <second argument> <its configuration>" at the port that is its first argument. */
const SERVICE = String.raw`
#include <netinet/in.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>
int main(int count, char **words) {
  char config[64] = "", request[1024];
  FILE *file = fopen("/etc/app/app.conf", "r");
  if (file) fscanf(file, "%63s", config);
  if (count > 3) usleep(atoi(words[3]) * 1000);
  int on = 1, server = socket(AF_INET, SOCK_STREAM, 0);
  struct sockaddr_in address = { AF_INET, htons(atoi(words[1])) };
  setsockopt(server, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  if (bind(server, (struct sockaddr *)&address, sizeof address) || listen(server, 8)) return 1;
  for (;;) {
    int client = accept(server, 0, 0);
    read(client, request, sizeof request);
    dprintf(client, "HTTP/1.0 200 OK\r\n\r\nv%d %s %s", VERSION, words[2], config);
    close(client);
  }
}`;

export const SERVICE_ADDRESS = 'http://169.254.45.100:8771/';

/** The file of an ARM service of that version. A third argument makes it listen so many milliseconds late. @param {number} version */
export function sampleService(version) {
  const file = `/run/desk/programs/service-${version}`;
  if (!existsSync(file)) compileForBoard(SERVICE, file, { flags: ['-s', `-DVERSION=${version}`] });
  return file;
}

/**
 * Makes a folder the project of that version of the service, with arguments and a configuration of its own.
 * @param {string} folder @param {number} version @param {object} [changes] to its entry in the manifest
 */
export function writeServiceProject(folder, version, changes = {}) {
  mkdirSync(folder, { recursive: true });
  copyFileSync(sampleService(version), join(folder, 'program'));
  writeFileSync(join(folder, 'app.conf'), `config${version}\n`);
  const target = {
    id: 'app',
    lang: 'c',
    build_cmd: 'mkdir -p target && cp program target/app',
    host_artifact: 'target/app',
    target_bin_path: '/tmp/brenvik/app',
    mode: 'service',
    args: ['8771', `argument ${version}`],
    configs: [{ host_path: 'app.conf', target_path: '/etc/app/app.conf', policy: 'overwrite' }],
    health_check: { type: 'http', url: 'http://127.0.0.1:8771/' },
    ...changes,
  };
  writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets: [target] }));
}

/** What the service on the board says; nothing when none listens. */
export function askService() {
  return fetch(SERVICE_ADDRESS).then(
    (answer) => answer.text(),
    () => undefined,
  );
}
