import { delimiter, isAbsolute } from 'node:path';

/** What lets a request through the backend's gate, or ends it: never for a program that Pelm starts. */
const OWN_SECRETS = ['SHUTDOWN_TOKEN', 'BACKEND_CLIENT_TOKEN'].flatMap((name) => [
  `KEST_${name}`,
  `VARNET_${name}`,
]);

/** The environment of every child process: the given one, or this process's own, without those tokens. */
export function childEnvironment(environment: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  const result = { ...environment };
  for (const name of OWN_SECRETS) delete result[name];
  return result;
}

/** The same with a PATH that names only absolute folders, so that a working folder can shadow no program. */
export function childEnvironmentWithSafePath(environment?: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const result = childEnvironment(environment);
  return { ...result, PATH: sanitizeExecutablePathEnv(result.PATH ?? result.Path) };
}

export function sanitizeExecutablePathEnv(searchPath: string | undefined): string {
  return searchFolders(searchPath).join(delimiter);
}

export function searchFolders(searchPath: string | undefined): string[] {
  return (searchPath ?? '').split(delimiter).filter((folder) => isAbsolute(folder));
}
