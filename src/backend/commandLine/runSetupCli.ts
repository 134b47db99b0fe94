/*
 * Parses the arguments, builds the services and hands them to the server, answering 0 when serving
 * has ended; errors go on to the caller.
 */
import { backendRoutes, createServices } from '../services';
import { parseSetupArgs } from './options';
import { serve } from './serve';

/** Runs the command line and answers the exit status. */
export async function runSetupCli(args: readonly string[]): Promise<0 | 1> {
  const options = parseSetupArgs(args);
  const services = createServices();
  if (options.serve) {
    await serve(backendRoutes(services), services.programs, options);
    return 0;
  }
  throw new Error('Only --serve can be run yet.');
}
