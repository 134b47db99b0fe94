import { endAllGroups } from '../../node/process/childGroup';
import { type BackendServer, startStudioBackendServer } from '../server/httpServer';
import type { RouteTable } from '../server/router';
import { type RunningPrograms, shutdownRoutes } from '../server/routes/shutdown';

export interface ServeOptions {
  port: number;
  /** End when standard input ends: the starter holds its other side for as long as it lives. */
  parentWatchdog: boolean;
}

/** Runs the HTTP service until a signal, the starter's end or a request ends it; then ends all that it started. */
export async function serve(
  routes: readonly RouteTable[],
  programs: RunningPrograms,
  { port, parentWatchdog }: ServeOptions,
): Promise<void> {
  // Whoever ends all programs called "node" does not mean this one.
  process.title = 'pelm-backend';
  let requestEnd = () => {};
  const ended = new Promise<void>((resolve) => {
    requestEnd = resolve;
  });

  const server = await startStudioBackendServer([...routes, shutdownRoutes(programs, requestEnd)], { port });

  // The programs that it runs would go on unseen without it.
  const errors = ['uncaughtException', 'unhandledRejection'] as const;
  for (const event of errors) process.on(event, tellOfError);
  const signals = ['SIGINT', 'SIGTERM'] as const;
  for (const signal of signals) process.on(signal, requestEnd);
  const stopWatching = parentWatchdog ? watchStandardInput(requestEnd) : undefined;
  // Whoever reads this may end the program at once.
  console.log(`Visual Setup Wizard running at ${server.url}/`);

  await ended;
  stopWatching?.();
  await shutDown(server, programs);
  for (const signal of signals) process.off(signal, requestEnd);
  for (const event of errors) process.off(event, tellOfError);
}

function tellOfError(error: unknown): void {
  console.error('[Backend]', error);
}

async function shutDown(server: BackendServer, programs: RunningPrograms): Promise<void> {
  await programs.stop();
  endAllGroups();
  await server.close();
}

function watchStandardInput(onEnd: () => void): () => void {
  const events = ['end', 'close', 'error'];
  for (const event of events) process.stdin.on(event, onEnd);
  process.stdin.resume();
  return () => {
    for (const event of events) process.stdin.off(event, onEnd);
    process.stdin.pause();
    process.stdin.destroy();
  };
}
