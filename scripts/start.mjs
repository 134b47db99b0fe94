// Sets up what is missing and opens the workbench. Arguments go to the application: npm start -- --flag
import { setUp } from './setup.mjs';

await setUp();

const { hasDisplay } = await import('../dist/core/machine.js');
if (!hasDisplay()) {
  const [, port = process.env.REMOTE_DEBUGGING_PORT] =
    /--remote-debugging-port[= ](\d+)/.exec(process.argv.join(' ')) ?? [];
  const where = port
    ? `look at them at http://127.0.0.1:${port}`
    : 'with --remote-debugging-port=9222 they can be looked at';
  console.log(`There is no display here: the windows open unseen; ${where}.`);
}
await import('../dist/core/main.js');
