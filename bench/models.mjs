// The model gateway under strain: saves of keys and tiers that are killed, and how soon a stop is answered.
//   node bench/models.mjs [kills]
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { buildSync } from 'esbuild';

const KILLS = Number(process.argv[2] ?? 1000);
const AT_ONCE = 4;
/**
 * What a save has to leave alone: a comment, a quoted value that runs over two lines and the key
 * of another provider. isWhole expects this text unchanged, with the new key behind it.
 */
const BY_HAND = '# mine\nexport OTHER="two\nlines"\nXAI_API_KEY=kept\n';
const appRoot = fileURLToPath(new URL('..', import.meta.url));

// Below the application's folder, where it finds the libraries.
const bundle = join(appRoot, 'dist', `bench-models-${process.pid}.mjs`);
const contents = `
  import { ProviderManager } from './src/core/models/providerManager';
  import { SessionStore } from './src/core/settings/sessionStore';
  export * from './test/standins/modelServer';
  export const gateway = (userDataDir) =>
    new ProviderManager({ store: new SessionStore({ userDataDir }), userDataDir, appRoot: '', ambientEnv: {} });`;
buildSync({
  stdin: { contents, resolveDir: appRoot },
  outfile: bundle,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
});

/**
 * Runs in a child until it is killed. Under -e, process.argv[1] is the first argument behind the
 * script, here the data folder. Each round saves a key and a profile at the same time. The word
 * goes out only after the first round, so a kill always falls on a folder that once was complete.
 */
const saver = `
  const models = (await import(${JSON.stringify(pathToFileURL(bundle))})).gateway(process.argv[1]);
  const endpoint = { provider: 'openai-compatible', baseUrl: 'http://127.0.0.1:1/v1' };
  for (let n = 0; ; n += 1) {
    await Promise.all([models.saveApiKey('groq', 'secret-' + n), models.configureProfile({ ...endpoint, model: 'm' + n })]);
    if (n === 0) console.log('saving');
  }`;

const folder = mkdtempSync(join(tmpdir(), 'bench-'));
try {
  console.log(`load ${loadavg()[0].toFixed(1)}`);
  // Comes before the kills, whose processes would load the machine and stretch the times.
  await stops();
  // Each of the four works in a folder of its own, so two savers never write the same files.
  const harmed = await Promise.all(
    Array.from({ length: AT_ONCE }, (_, index) => killedSaves(join(folder, `${index}`))),
  );
  console.log(`${KILLS} kills during saves: ${harmed.flat().length} left a file harmed`);
  process.exitCode = harmed.flat().length > 0 ? 1 : 0;
} finally {
  for (const path of [folder, bundle]) rmSync(path, { recursive: true });
}

/**
 * Aborts 50 requests to a model that does not answer, half of them tool loops and half plain
 * texts, and keeps the longest time from the abort to the settled answer.
 */
async function stops() {
  const { gateway, ModelServer, hang } = await import(pathToFileURL(bundle));
  const server = await ModelServer.start(hang);
  server.serveAllTiers(folder);
  const models = gateway(folder);
  const times = [];
  for (let round = 0; round < 50; round += 1) {
    const stop = new AbortController();
    const request = { systemPrompt: 'Think.', userText: 'Well?', tools: [], signal: stop.signal };
    const answer = round % 2 ? models.runToolLoop(request) : models.completeText(request);
    // Round 0 waits for the first request, round 1 for the second: the stop then hits a request
    // that has reached the server.
    while (server.requests.length <= round) await wait(5);
    const stoppedAt = performance.now();
    stop.abort();
    // An abort has to resolve the answer; a rejection would end the bench.
    await answer;
    times.push(performance.now() - stoppedAt);
  }
  console.log(`a stop while the model thinks is answered within ${Math.max(...times).toFixed(1)} ms`);
  await server.close();
}

async function killedSaves(data) {
  mkdirSync(join(data, 'pi-agent'), { recursive: true });
  writeFileSync(join(data, 'provider-keys.env'), BY_HAND);
  writeFileSync(join(data, 'pi-agent/models.json'), '{"providers":{"mine":{"kept":true}}}');
  const harmed = [];
  // With 1000 kills and four at once each one goes through 250 rounds. All rounds use the same
  // folder, so a saver starts from what the last kill left.
  for (let kill = 0; kill < KILLS / AT_ONCE; kill += 1) {
    const child = spawn(process.execPath, ['--input-type=module', '-e', saver, data], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(child.stdout, 'data');
    // The random delay lets the kill hit different moments of a save.
    await wait(Math.random() * 20);
    // SIGKILL can't be caught, so the saver gets no chance to finish or tidy up.
    child.kill('SIGKILL');
    // Until the child has exited, its files could still change under the check.
    await once(child, 'exit');
    if (!isWhole(data)) harmed.push(kill);
  }
  return harmed;
}

/**
 * The number in the key differs from kill to kill, so 'secret-17' becomes 'n' before the
 * comparison; any other difference counts as harm. The key must not turn up in settings.json, and
 * no file with .invalid- in its name may have appeared. A file that is missing or not valid JSON
 * throws, which ends the run.
 */
function isWhole(data) {
  const read = (name) => readFileSync(join(data, name), 'utf8');
  const { providers } = JSON.parse(read('pi-agent/models.json'));
  return (
    read('provider-keys.env').replace(/secret-\d+/, 'n') === `${BY_HAND}GROQ_API_KEY='n'\n` &&
    providers.mine.kept &&
    JSON.parse(read('settings.json')).models.medium.model.startsWith('m') &&
    !read('settings.json').includes('secret-') &&
    !readdirSync(data, { recursive: true }).some((name) => name.includes('.invalid-'))
  );
}
