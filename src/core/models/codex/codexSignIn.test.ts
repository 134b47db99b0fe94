/*
 * Drives the real agent runtime through sign-in, first-run setup, a question and sign-out, while a
 * stubbed `fetch` plays the servers. The `gateway` helper builds a fresh object under test and
 * records which pages were opened and which states were told. A sign-in goes on in the background
 * after its start has answered, so the tests poll for its end. Global stubs are set before each
 * test and taken away after it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { appRoot, testGateway } from '../gateway.fixture';
import { AgentRuntime, runtimeFile } from './agentRuntime';
import { CodexSignIn } from './codexSignIn';

// The real runtime, with every request of it answered here.

const realFetch = fetch;
/** The runtime listens for the browser at a fixed port: at an address of its own it meets no other run. */
const callbackHost = `127.1.${process.pid % 256}.1`;
/**
 * The account id sits in the middle part of a token with three dot-separated parts, the shape of a
 * JWT.
 */
const claims = btoa(JSON.stringify({ 'https://api.openai.com/auth': { chatgpt_account_id: 'account' } }));
const TOKENS = { access_token: `a.${claims}.b`, refresh_token: 'renew', expires_in: 3600 };
const MESSAGE = {
  type: 'message',
  id: 'm',
  role: 'assistant',
  content: [{ type: 'output_text', text: 'Hello.' }],
};
/**
 * One reply as the model streams it: the item opens empty, comes again with its text, and then the
 * response completes.
 */
const EVENTS = [
  { type: 'response.output_item.added', output_index: 0, item: { ...MESSAGE, content: [] } },
  { type: 'response.output_item.done', output_index: 0, item: MESSAGE },
  { type: 'response.completed', response: { status: 'completed' } },
];

/**
 * What the token address answers. Each test starts with good tokens and may put others here before
 * it signs in.
 */
let tokens: object;

beforeEach(() => {
  tokens = TOKENS;
  vi.stubEnv('PI_OAUTH_CALLBACK_HOST', callbackHost);
  // Without a global `WebSocket` the runtime cannot go round the stubbed `fetch` that way.
  vi.stubGlobal('WebSocket', undefined);
  vi.stubGlobal('fetch', async (url: string | URL) => {
    // Built anew for each request, so that `tokens` is read as it stands at that moment.
    const answers: Record<string, object> = {
      '/oauth/token': tokens,
      '/api/accounts/deviceauth/usercode': { device_auth_id: 'device', user_code: 'AB-12', interval: 0 },
      '/api/accounts/deviceauth/token': { authorization_code: 'code', code_verifier: 'verifier' },
    };
    // Only the path counts, not the host. A path that is not listed gets a 404 with an empty
    // object.
    const { pathname } = new URL(url);
    if (pathname.endsWith('/responses'))
      return new Response(EVENTS.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
    return Response.json(answers[pathname] ?? {}, { status: answers[pathname] ? 200 : 404 });
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

/**
 * Another `root` makes the gateway look for the runtime's files there, which is how a broken
 * installation is played.
 */
async function gateway(root = appRoot) {
  const opened: string[] = [];
  const told: string[] = [];
  const parts = await testGateway(undefined, {
    appRoot: root,
    openPage: (url) => opened.push(url),
    onChanged: ({ codexAuth }) => told.push(codexAuth.state),
  });
  const { signIn } = parts.models;
  // The prompt's id may come later than the answer to the start, hence the poll. The `state` value
  // is copied from the login page's address because an OAuth callback has to bring it back.
  const startInBrowser = async () => {
    await signIn.startCodexLogin();
    await expect.poll(() => signIn.getCodexAuthStatus().promptId).toBeTruthy();
    const { loginId, promptId, url } = signIn.getCodexAuthStatus();
    const callback = `http://${callbackHost}:1455/auth/callback?code=c&state=${new URL(url ?? '').searchParams.get('state')}`;
    return { loginId: loginId ?? '', promptId: promptId ?? '', callback };
  };
  return { ...parts, signIn, opened, told, startInBrowser };
}

it.each(['callback', 'pasted address', 'device code'])(
  'signs in by %s, asks a model and signs out',
  async (way) => {
    const { models, signIn, opened, told, startInBrowser } = await gateway();
    if (way === 'device code') await signIn.startCodexLogin('device_code');
    else {
      // The callback needs the real `fetch`, since the stub would answer it with a 404. The pasted
      // address has spaces around it to show that they are trimmed.
      const { loginId, promptId, callback } = await startInBrowser();
      if (way === 'callback') await realFetch(callback);
      else signIn.submitCodexLoginCode(loginId, promptId, ` ${callback} `);
    }
    // Exact equality also proves that the end is told once.
    await expect.poll(() => told).toEqual(['succeeded']);
    expect(opened).toEqual([expect.stringMatching(/^https:\/\/auth\.openai\.com\//)]);
    expect(signIn.getCodexAuthStatus()).toMatchObject({
      signedIn: true,
      url: null,
      userCode: null,
      promptId: null,
    });

    const model = (await models.listModels('openai-codex')).at(-1) ?? '';
    expect(
      await models.firstRun.applyInitialProviderSetup({ provider: 'openai-codex', model }),
    ).toMatchObject({ ok: true });
    const question = { systemPrompt: 'Be brief.', userText: 'Hello?' };
    expect(await models.completeText(question)).toMatchObject({ ok: true, text: 'Hello.' });

    expect(await signIn.logoutCodex()).toMatchObject({ signedIn: false, state: 'idle', loginId: null });
    // The chosen model outlasts the sign-out, so the question fails for want of a credential and
    // not of a model.
    expect((await models.completeText(question)).error).toBe('Not signed in to OpenAI Codex subscription.');
  },
);

it('runs one sign-in at a time, which only its own ids reach', async () => {
  const { signIn, opened, told, startInBrowser } = await gateway();
  const { loginId } = await startInBrowser();
  // A second start joins the running sign-in even though it asks for another method: it gets the
  // same id, and the same page opens again.
  expect(await signIn.startCodexLogin('device_code')).toMatchObject({ loginId, state: 'waiting' });
  expect(opened).toEqual([opened[0], opened[0]]);
  expect(() => signIn.submitCodexLoginCode(loginId, 'stale', 'code')).toThrow('No matching login prompt');
  await expect(signIn.cancelCodexLogin('another')).rejects.toThrow('No matching login');

  // Not awaited on purpose: the sign-out blocks new sign-ins before its first pause, so the start
  // below is refused at once.
  const signedOut = signIn.logoutCodex();
  await expect(signIn.startCodexLogin()).rejects.toThrow('Sign-out is in progress.');
  expect([(await signedOut).state, told]).toEqual(['idle', ['cancelled']]);
});

it('tells of a failure without the tokens that came with it', async () => {
  // An answer without a refresh token or expiry is of no use to the runtime, whose error may then
  // quote it.
  tokens = { access_token: 'very-secret' };
  const { signIn, told } = await gateway();
  await signIn.startCodexLogin('device_code');
  await expect.poll(() => told).toEqual(['failed']);
  const state = signIn.getCodexAuthStatus();
  expect(state._kestMessages).toMatchObject([{ path: ['message'], key: 'provider.auth.failed' }]);
  expect(JSON.stringify(state)).not.toContain('very-secret');
});

// Each address resembles the expected one but fails one test: a longer host, plain http, and a
// host that only begins after the `@`.
it.each(['https://evil.auth.openai.com/', 'http://auth.openai.com/', 'https://auth.openai.com@evil.test/'])(
  'opens no page at %s',
  async (url) => {
    const runtime = new AgentRuntime((await testGateway()).userDataDir, appRoot);
    // The runtime is created once and shared, so the spy sits on the very object that
    // `CodexSignIn` will get.
    vi.spyOn(await runtime.getPiModelRuntime(), 'login').mockImplementation(
      async (_id, _kind, { notify }) => {
        notify({ type: 'auth_url', url });
        // Reached only if the address was accepted; the message expected below would then be a
        // different one.
        throw new Error('The page was taken');
      },
    );
    const openPage = vi.fn();
    const signIn = new CodexSignIn({ runtime, openPage, onEnded: () => {}, onSignedOut: () => {} });
    expect((await signIn.startCodexLogin()).message).toBe(
      'OpenAI Codex sign-in failed: Unexpected login URL',
    );
    expect(openPage).not.toHaveBeenCalled();
  },
);

it('signs in with the reduced runtime where the whole one does not load', async () => {
  const { userDataDir: root } = await testGateway();
  const storage = (folder: string) => runtimeFile(folder, 'core', 'auth-storage.js');
  // This root holds `auth-storage.js` alone, so loading `model-runtime` fails and `AgentRuntime`
  // turns to its reduced form.
  mkdirSync(dirname(storage(root)), { recursive: true });
  // Makes Node.js read the `.js` file beside it as an ES module, which its `export` needs.
  writeFileSync(join(storage(root), '..', 'package.json'), '{"type":"module"}');
  writeFileSync(storage(root), `export * from ${JSON.stringify(storage(appRoot))};`);
  const { signIn, told, userDataDir } = await gateway(root);
  await signIn.startCodexLogin('device_code');
  await expect.poll(() => told).toEqual(['succeeded']);
  // The refresh token in the file shows that the reduced runtime stores credentials in the same
  // place.
  expect(readFileSync(join(userDataDir, 'pi-agent', 'auth.json'), 'utf8')).toContain('renew');
});

it('does not take the questions to all providers for a leak', async () => {
  // Node.js warns of a possible memory leak when too many listeners hang on one target, and that
  // warning passes through here.
  const warn = vi.spyOn(process, 'emitWarning');
  const { models } = await testGateway();
  await models.liveLists.refreshCodexModels();
  expect(String(warn.mock.calls)).not.toContain('leak');
});

// An expiry of 1 is long past yet counts, since the token can be renewed. The string `'1'` is no
// finite number, and a blank access token is no token.
it.each([
  [{ expires: 1 }, true],
  [{ expires: '1' }, false],
  [{ expires: 1, access: ' ' }, false],
])('takes a credential with %j for a sign-in: %s', async (change, signedIn) => {
  const { models, userDataDir } = await testGateway();
  const credential = { type: 'oauth', access: 'a', refresh: 'r', ...change };
  writeFileSync(join(userDataDir, 'pi-agent', 'auth.json'), JSON.stringify({ 'openai-codex': credential }));
  expect(models.getStatus().codexAuth.signedIn).toBe(signedIn);
});
