/*
 * Builds the gateway that the model tests run against. A scripted server is started and entered in
 * the tiers of a fresh folder before the store is made over that folder, and the manager is
 * initialised last. What the caller passes in parts overrides the quiet defaults.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { onTestFinished } from 'vitest';
import { type ModelScript, ModelServer } from '../../../test/standins/modelServer';
import { SessionStore } from '../settings/sessionStore';
import { ProviderManager, type ProviderManagerParts } from './providerManager';

export const appRoot = fileURLToPath(new URL('../../..', import.meta.url));

/** The real gateway over files of its own, with every tier at a scripted server. All of it ends with the test. */
export async function testGateway(script?: ModelScript, parts: Partial<ProviderManagerParts> = {}) {
  const userDataDir = mkdtempSync(join(tmpdir(), 'gateway-test-'));
  const server = await ModelServer.start(script);
  server.serveAllTiers(userDataDir);
  const store = new SessionStore({ userDataDir });
  const quiet = { ambientEnv: {}, openPage: () => {}, onChanged: () => {} };
  const models = new ProviderManager({ store, userDataDir, appRoot, ...quiet, ...parts });
  // Registered before init, so that a failing start is cleaned up too. The folder goes last, once
  // the server and the store are done.
  onTestFinished(async () => {
    await Promise.all([server.close(), store.written()]);
    rmSync(userDataDir, { recursive: true, force: true });
  });
  await models.init();
  return { models, server, store, userDataDir };
}
