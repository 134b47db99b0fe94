// Loaded into the core before all else: it writes each agent's output, keys and hook events into PELM_RECORD_TO,
// in the form that `readRecording` reads and `replay` plays through a monitor.
const fs = require('node:fs');
const { subscribe } = require('node:diagnostics_channel');
const { syncBuiltinESMExports } = require('node:module');
const { join } = require('node:path');
const library = require('@lydell/node-pty');

const folder = process.env.PELM_RECORD_TO;
// The core's children are not meant.
delete process.env.NODE_OPTIONS;
const { writeSync } = fs;
const { spawn } = library;
/** By session id, and by the number of the terminal. */
const recorders = new Map();

library.spawn = (program, args, options) => {
  const terminal = spawn(program, args, options);
  const [id, start] = [options.env.KEST_SESSION_ID, Date.now()];
  if (!id) return terminal;
  const file = fs.openSync(join(folder, `${id}.cast`), 'w');
  const add = (line) => writeSync(file, `${JSON.stringify(line)}\n`);
  const record = (kind, data) => add([(Date.now() - start) / 1000, kind, data]);
  add({ version: 2, width: options.cols, height: options.rows, timestamp: start / 1000 });
  recorders.set(id, record).set(terminal.fd, record);
  terminal.onData((data) => record('o', data));
  terminal.onExit(() => recorders.delete(terminal.fd));
  return terminal;
};

fs.writeSync = (fd, data, ...rest) => {
  const length = writeSync(fd, data, ...rest);
  recorders.get(fd)?.('i', String(data.subarray(0, length)));
  return length;
};
syncBuiltinESMExports();

subscribe('http.server.request.start', ({ request }) => {
  if (request.url !== '/hook') return;
  let text = '';
  request.on('data', (part) => {
    text += part;
  });
  request.on('end', () => {
    const { sessionId, explicitEvent, payload } = JSON.parse(text);
    const event = explicitEvent || payload.hook_event_name || payload.type || payload.event;
    recorders.get(sessionId)?.('m', `hook ${JSON.stringify({ event, payload })}`);
  });
});
